/*
 * Gives a message the `onSaveGif` action when its film may be kept, and leaves the keeping itself
 * to code that is imported separately.
 */
import { savableFromChat } from '@/lib/gifs/mine'
import { lateAct } from '@/lib/late-code'
import { isGif, isVideoNote } from '@/lib/media-kinds/media-kinds'
import { attachmentsOf } from '@/lib/media-kinds/photos'
import type { MessageView } from '@/lib/messenger/records/message'
import type { ChatBody } from '@/ui/chat/chat-body'
import { chatPart } from '@/ui/chat/parts'

const keeping = lateAct(() => import('./keep-from-chat'))

/**
 * Only the first attachment counts. An empty object adds no action, as for video notes and
 * messages that may be viewed once.
 */
function keepRow(message: MessageView, body: ChatBody) {
  const [film] = attachmentsOf(message)
  if (film?.kind !== 'video' || isVideoNote(film) || message.viewOnce) return {}
  if (!savableFromChat({ ...film, gif: isGif(film) })) return {}
  return {
    onSaveGif: () => void keeping(({ keepFromChat }) => keepFromChat(body, film)),
  }
}

export const part = chatPart({ messageRows: keepRow })
