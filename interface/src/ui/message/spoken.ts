import type { UiDictionary } from '@/i18n/dictionary'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import type { MessageView } from '@/lib/messenger/records/message'
import { shownText } from '@/lib/reactions/objectionable'
import type { BubbleProps } from './bubble-props'
import { mediaLabel, quoteLine } from './quotes'

/** What a message shows and says, without whose it is. */
export function spokenWords(message: MessageView, text: UiDictionary, photos: (count: number) => string) {
  const media = mediaLabel(message, text, photos)
  // The very text that the bubble draws: it is searched and parsed once for both.
  const shown = { ...message, body: shownText(message.body, message.mine) }
  const words = quoteLine(shown, text, photos)
  return media && media !== words ? `${media}, ${words}` : words
}

/** What is read aloud of a message that arrow keys have come to: who, what and when. */
export function useSpoken({ message, translated, showOriginal }: BubbleProps): string {
  const { text } = useI18n()
  const { clock, photos } = useFormat()
  const { mine, senderName, createdAt, status } = message
  const shown = translated && !showOriginal ? { ...message, body: translated } : message
  const state = mine && { read: text.chat.wasRead, failed: text.chat.notSentTitle }[status as string]
  return [mine ? text.chats.you : senderName, spokenWords(shown, text, photos), clock(createdAt), state]
    .filter(Boolean)
    .join(', ')
}
