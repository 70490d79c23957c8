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

const mediaOf = (type: string) => (Object.hasOwn(MEDIA, type) ? MEDIA[type as keyof typeof MEDIA] : undefined)

function noticeOf({ preview, previewMine, previewAuthor }: ConversationRow, { chat, vanish }: StartTexts) {
  const notice = noticePreview(preview)
  if (notice) return vanish[notice]
  if (previewMine) return chat.joinedGroupMine
  return previewAuthor ? fill(chat.joinedGroup, { name: previewAuthor }) : chat.joinedGroupSomeone
}

function wordsOf(row: ConversationRow, text: StartTexts) {
  const { preview, previewType = 'text', previewMine } = row
  if (previewType === 'sticker') return stickerEmoji(preview) ?? text.chats.previewSticker
  if (previewType === 'text' && parseLocation(preview)) return text.location.preview
  const game = previewType === 'text' && parseGameLink(preview)
  if (game) {
    const title = gameTitle(text, game.game)
    return game.score === undefined
      ? fill(text.games.previewGame, { game: title })
      : `${title}: ${game.score}`
  }
  const words = shownText(plainText(preview), previewMine)
  const media = mediaOf(previewType)
  if (media) return [text.chats[media], words].filter(Boolean).join(' · ')
  return words || (isSavedChat(row) ? text.chat.savedCopy : text.chats.noMessages)
}

/** A chat's last message in a few words, and whose they are where that isn't clear. */
export function previewOf(row: ConversationRow, text: StartTexts): { author?: string; words: string } {
  const { preview, previewType, previewMine, previewAuthor, kind } = row
  if (previewType === 'system') return { words: noticeOf(row, text) }
  const author = previewMine ? kind === 'group' && text.chats.you : previewAuthor
  return { author: (preview && author) || undefined, words: wordsOf(row, text) }
}
