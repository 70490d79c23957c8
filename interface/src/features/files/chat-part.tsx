import { attempt } from '@/lib/attempt'
import type { MessageView } from '@/lib/messenger/records/message'
import { useStore } from '@/lib/store'
import { passedSince } from '@/lib/timers'
import type { ChatBody } from '@/ui/chat/chat-body'
import { messageNow } from '@/ui/chat/message-now'
import { chatPart } from '@/ui/chat/parts'
import { fetchingIn, openAttachment, saveAttachment, saveMedia } from './attachments'

const AGAIN_AFTER_MS = 1500

/** Acts on the message as it is by then, and once for a double click. */
function on(body: ChatBody, act: (body: ChatBody, message: MessageView) => void) {
  let last = { id: '', at: 0 }
  return (id: string) => {
    if (id === last.id && passedSince(last.at) < AGAIN_AFTER_MS) return
    last = { id, at: Date.now() }
    const run = () => {
      const message = messageNow(body, id)
      // Its film may still be open.
      if (!message) throw new Error('no_subject')
      act(body, message)
    }
    void attempt(run, { title: '', otherwise: body.text().common.retry })
  }
}

export const part = chatPart({
  actions: body => ({ onOpenFile: on(body, openAttachment), onSaveFile: on(body, saveAttachment) }),
  // What could be carried out of a protected chat stays in it.
  allowed: { onSaveFile: (_, { guarded }) => !guarded },
  useBubble({ id }, body) {
    const fetching = useStore(fetchingIn(body), fetched => fetched === id)
    return fetching ? { downloading: 0 } : {}
  },
  messageRows: (_, body) => ({
    onSave: message => saveAttachment(body, message),
    onSaveMedia: message => saveMedia(body, message),
  }),
})
