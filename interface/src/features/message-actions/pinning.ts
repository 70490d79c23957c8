/*
 * Pins and unpins messages and words the line that the bar shows. `setPinned` compares the wish
 * with the present pin and passes a message, or null to unpin, to `pinOrTell`, which tells of a
 * failure. Both find the pin by `pinKey`, so a topic and its forum don't mix.
 */
import type { UiDictionary } from '@/i18n/dictionary'
import { notice } from '@/lib/dialogs'
import { errorText } from '@/lib/errors/errors'
import { stickerEmoji } from '@/lib/media-kinds/stickers'
import { accountScope } from '@/lib/messenger/account-scope'
import type { PinnedMessage } from '@/lib/messenger/areas/pins'
import { chatKey } from '@/lib/messenger/ids'
import type { MessageView } from '@/lib/messenger/records/message'
import { pin, pinnedNow } from '@/providers/messenger/pins'
import type { ChatBody, ChatNow } from '@/ui/chat/chat-body'
import { mediaName, textWords } from '@/ui/chat-list/preview'

/** Where the pins of what is shown are kept: only the topics of a forum have their own. */
export const pinKey = (body: ChatBody, conversation: ChatNow['conversation']) =>
  conversation?.topicsOn && body.topicId ? chatKey(body.id, body.topicId) : body.id

/** What the bar shows of it. */
export function pinnedLine({ body, type }: Pick<PinnedMessage, 'body' | 'type'>, text: UiDictionary): string {
  if (type === 'sticker') return [stickerEmoji(body), text.chats.previewSticker].filter(Boolean).join(' ')
  // Trimmed before the split, or a leading blank line would count as the first. '**At
  // seven**\nBring a coat' gives 'At seven'.
  const [line = ''] = textWords({ body, mine: false }, text).trim().split('\n')
  return line.trim() || mediaName(type, text) || '…'
}

export async function pinOrTell(body: ChatBody, message: PinnedMessage | null) {
  const api = body.api()
  const stillMine = accountScope(api)
  try {
    await pin(api, pinKey(body, body.now().conversation), message)
  } catch (error) {
    // After a change of account the failure is no longer this person's concern.
    const { chat, common } = body.text()
    if (stillMine()) notice(chat.pinFailed, errorText(error, common.retry))
  }
}

/** Somebody else may have done it already. */
export function setPinned(body: ChatBody, message: MessageView, wanted: boolean) {
  const { id, body: words, sticker, attachment, createdAt } = message
  const isPinned = pinnedNow(pinKey(body, body.now().conversation))?.id === id
  // Without this, a late press would send a request for what is already so.
  if (isPinned === wanted) return
  // The sticker is asked about first; a message with neither sticker nor attachment counts as
  // text.
  const type = sticker ? 'sticker' : (attachment?.kind ?? 'text')
  void pinOrTell(body, wanted ? { id, body: words, type, createdAt, canUnpin: true } : null)
}
