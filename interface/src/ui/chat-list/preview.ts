/*
 * Turns a chat's last message into the short line that stands for it. `previewOf` sends system
 * messages to `noticeWords` and the rest to `wordsOf`, which tries sticker, then media, then text,
 * where a place or a game link wins over the written words. Written words lose their markup first
 * and then go through `shownText`, with a flag that tells whether they are one's own. Nothing here
 * keeps state.
 */
import { fill } from '@/i18n/fill'
import type { StartTexts } from '@/i18n/start-texts'
import { gameTitle } from '@/lib/games/title'
import { parseGameLink } from '@/lib/links/game-link'
import { parseLocation } from '@/lib/location'
import { stickerEmoji } from '@/lib/media-kinds/stickers'
import { isSavedChat } from '@/lib/messenger/chat-title'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import { noticePreview } from '@/lib/messenger/service-notices'
import { shownText } from '@/lib/reactions/objectionable'
import { plainText } from '@/lib/text/rich'

const MEDIA = {
  image: 'previewPhoto',
  video: 'previewVideo',
  audio: 'previewVoice',
  file: 'previewFile',
} as const

/** "Photo", "Voice message": nothing for what has only words. */
export const mediaName = (type: string, { chats }: StartTexts) =>
  Object.hasOwn(MEDIA, type) ? chats[MEDIA[type as keyof typeof MEDIA]] : undefined

type Words = { body: string; mine: boolean; senderName?: string }

/** What a system message says. */
export function noticeWords({ body, mine, senderName }: Words, { chat, vanish }: StartTexts) {
  const notice = noticePreview(body)
  if (notice) return vanish[notice]
  if (mine) return chat.joinedGroupMine
  return senderName ? fill(chat.joinedGroup, { name: senderName }) : chat.joinedGroupSomeone
}

/** What a place or a game says instead of its link; undefined for any other text. */
export function cardWords(body: string, text: StartTexts): string | undefined {
  if (parseLocation(body)) return text.location.preview
  const game = parseGameLink(body)
  if (!game) return undefined
  const title = gameTitle(text, game.game)
  // Compared with undefined, so a score of 0 is shown as a score too.
  return game.score === undefined ? fill(text.games.previewGame, { game: title }) : `${title}: ${game.score}`
}

/** A message without media, in a few words. */
export const textWords = ({ body, mine }: Words, text: StartTexts) =>
  cardWords(body, text) ?? shownText(plainText(body), mine)

function wordsOf(row: ConversationRow, text: StartTexts) {
  const { preview, previewType = 'text', previewMine } = row
  if (previewType === 'sticker') return stickerEmoji(preview) ?? text.chats.previewSticker
  const media = mediaName(previewType, text)
  // `filter` drops an empty part, so a photo without words is "Photo" and one with them "Photo ·
  // Sea".
  if (media) return [media, shownText(plainText(preview), previewMine)].filter(Boolean).join(' · ')
  const words = textWords({ body: preview, mine: previewMine }, text)
  // `||` and not `??`: a message without text gives an empty string, which has to fall through as
  // well.
  return words || (isSavedChat(row) ? text.chat.savedCopy : text.chats.noMessages)
}

/** A chat's last message in a few words, and whose they are where that isn't clear. */
export function previewOf(row: ConversationRow, text: StartTexts): { author?: string; words: string } {
  const { preview, previewType, previewMine, previewAuthor, kind } = row
  if (previewType === 'system')
    return { words: noticeWords({ body: preview, mine: previewMine, senderName: previewAuthor }, text) }
  // One's own words get the "You" text in a group and false elsewhere, which the return turns into
  // undefined.
  const author = previewMine ? kind === 'group' && text.chats.you : previewAuthor
  // An empty preview drops the author: a photo without words in a group is "Photo", not "Ann:
  // Photo".
  return { author: (preview && author) || undefined, words: wordsOf(row, text) }
}
