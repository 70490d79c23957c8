import type { UiDictionary } from '@/i18n/dictionary'
import type { FeedPost, FeedVideo } from '@/lib/messenger/areas/channels'
import { plainText } from '@/lib/text/rich'
import { cardWords } from '@/ui/chat-list/preview'

const KINDS = {
  sticker: 'previewSticker',
  audio: 'previewVoice',
  video: 'previewVideo',
  file: 'previewFile',
  image: 'previewPhoto',
} as const

const isKind = (kind: string): kind is keyof typeof KINDS => Object.hasOwn(KINDS, kind)

/** What its author wrote, in the reader's language if somebody has translated it. A sticker's body is its id. */
export const markedText = ({ kind, translation, body }: FeedPost, text: UiDictionary) =>
  kind === 'sticker' ? '' : (cardWords(body, text) ?? (translation || body))

/** What stands for a post where only a text has room. */
export function shownText(post: FeedPost, text: UiDictionary): string {
  const kind = post.stickers && post.kind === 'text' ? 'sticker' : post.kind
  return plainText(markedText(post, text)) || (isKind(kind) ? text.chats[KINDS[kind]] : '')
}

const NO_DETAILS: FeedVideo = {}

export const videoOf = ({ video, kind }: FeedPost): FeedVideo | undefined =>
  video ?? (kind === 'video' ? NO_DETAILS : undefined)

export const hasMedia = (post: FeedPost) => post.photos.length > 0 || videoOf(post) !== undefined

/** Whether it has anything to show but words. */
export const hasPictures = (post: FeedPost) =>
  hasMedia(post) || post.kind === 'sticker' || post.stickers !== undefined

/** Whether a text has more than a block shows of it. */
export const isLong = (text: string, letters: number, lines: number) =>
  text.length > letters || text.split('\n').length > lines

/** What an avatar without a picture shows of a title. */
export const firstLetter = (title: string, otherwise = '·') =>
  [...title.trim()][0]?.toUpperCase() ?? otherwise
