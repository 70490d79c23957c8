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

/** What its author wrote, in the reader's language if somebody has translated it. */
export const writtenText = ({ translation, body }: FeedPost, text: UiDictionary) =>
  cardWords(body, text) ?? plainText(translation || body)

/** What stands for a post where only a text has room. */
export function shownText(post: FeedPost, text: UiDictionary): string {
  const kind = isKind(post.kind) ? text.chats[KINDS[post.kind]] : ''
  return post.kind === 'sticker' ? kind : writtenText(post, text) || kind
}

const NO_DETAILS: FeedVideo = {}

export const videoOf = ({ video, kind }: FeedPost): FeedVideo | undefined =>
  video ?? (kind === 'video' ? NO_DETAILS : undefined)

export const hasMedia = (post: FeedPost) => post.photos.length > 0 || videoOf(post) !== undefined

/** Whether a text has more than a block shows of it. */
export const isLong = (text: string, letters: number, lines: number) =>
  text.length > letters || text.split('\n').length > lines

/** What an avatar without a picture shows of a title. */
export const firstLetter = (title: string, otherwise = '·') =>
  [...title.trim()][0]?.toUpperCase() ?? otherwise
