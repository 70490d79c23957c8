import { addMessages, changeMessage, withoutMessages } from '@/lib/messenger/chat-merge'
import { newDraftId } from '@/lib/messenger/ids'
import { releaseDraftMedia } from '@/lib/messenger/open-chats'
import type { MessageView } from '@/lib/messenger/records/message'
import { noteSent, UNSENT } from '@/lib/messenger/send-queue'
import { changeSent, type Room } from './room'

export type Outbox = ReturnType<typeof createOutbox>

/** What is on its way: shown at once, until the server's message takes its place or it fails. */
export function createOutbox(room: Room) {
  const keep = (message: MessageView) => UNSENT.set(message.id, { chatKey: room.key, message })
  function change(draftId: string, fields: Partial<MessageView>) {
    const unsent = UNSENT.get(draftId)
    if (unsent) keep({ ...unsent.message, ...fields })
    changeSent(room, draftId, shown => changeMessage(shown, draftId, () => fields))
  }
  function drop(draftId: string) {
    UNSENT.delete(draftId)
    changeSent(room, draftId, shown => withoutMessages(shown, [draftId]))
  }
  /** A video may have got its poster since. */
  const latest = (draft: MessageView) => room.now().messages.find(({ id }) => id === draft.id) ?? draft

  return {
    change,
    drop,

    show(fields: Partial<MessageView>): MessageView {
      const draft: MessageView = {
        id: newDraftId(),
        body: '',
        senderId: 'me',
        createdAt: new Date().toISOString(),
        mine: true,
        status: 'pending',
        replyToId: null,
        ...fields,
      }
      keep(draft)
      // Under an old message it would seem to belong to the old talk.
      if (room.now().hasNewer) room.around.leaveFocus()
      else room.change(shown => [...shown, draft])
      return draft
    },

    replace(draft: MessageView, sent: MessageView) {
      noteSent(draft.id, sent.id)
      releaseDraftMedia(latest(draft), sent)
      changeSent(room, draft.id, (shown, hasOlder) =>
        addMessages(withoutMessages(shown, [draft.id]), [sent], { hasOlder }),
      )
    },

    giveUp(draft: MessageView) {
      releaseDraftMedia(latest(draft))
      drop(draft.id)
    },

    /** It stays in the list, to be sent again or given up. */
    fail: (draft: MessageView) => change(draft.id, { status: 'failed', uploadProgress: undefined }),
  }
}
