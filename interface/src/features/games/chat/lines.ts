import type { UiDictionary } from '@/i18n/dictionary'
import { config } from '@/lib/config'
import { gameTitle } from '@/lib/games/title'
import { parseGameLink } from '@/lib/links/game-link'
import type { MessageView } from '@/lib/messenger/records/message'
import { quoteLine } from '@/ui/message/quotes'

const GAME_LINKS = new RegExp(`(?:https?://)?${config.appHost.replaceAll('.', '\\.')}/g/\\S*`, 'gi')

/** A message as one line of text; of an invitation its words, without the link. */
export function gameChatLine(
  message: MessageView,
  text: UiDictionary,
  photos: (count: number) => string,
): string {
  const link = parseGameLink(message.body)
  if (!link) return quoteLine(message, text, photos)
  return message.body.replace(GAME_LINKS, '').trim() || gameTitle(text, link.game)
}

/** The newest of the others' words since `seen`; undefined when there are none. */
export function newestIncoming(messages: readonly MessageView[], seen: string): MessageView | undefined {
  const at = messages.findIndex(({ id }) => id === seen)
  const fresh = at < 0 ? messages.slice(-1) : messages.slice(at + 1)
  return fresh.findLast(({ mine, system }) => !mine && !system)
}
