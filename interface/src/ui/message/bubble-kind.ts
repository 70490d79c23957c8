import { parseGameLink } from '@/lib/links/game-link'
import { parseLocation } from '@/lib/location'
import { isGif, isMusicFile, isPlayableVideoFile, isPoll, isVideoNote } from '@/lib/media-kinds/media-kinds'
import { attachmentsOf, photoCount } from '@/lib/media-kinds/photos'
import type { MessageView } from '@/lib/messenger/records/message'

export type MediaKind =
  'viewOnce' | 'album' | 'photo' | 'videoNote' | 'gif' | 'video' | 'music' | 'videoFile' | 'file' | 'voice'

export type BodyKind = 'sticker' | 'location' | 'poll' | 'game' | 'text'

/** What a bubble shows: at most one thing made of its attachments, and below it one made of its words. */
export type BubbleKind = { media?: MediaKind; body?: BodyKind }

/** `plays`: the chat has a player for music. */
function mediaKind(message: MessageView, plays: boolean): MediaKind | undefined {
  const [first] = attachmentsOf(message)
  if (!first) return undefined
  const { kind, name = '', mime } = first
  if (message.viewOnce && (kind === 'image' || kind === 'video')) return 'viewOnce'
  if (photoCount(message) > 1) return 'album'
  if (kind === 'image') return 'photo'
  if (kind === 'audio') return 'voice'
  if (kind === 'video') return isVideoNote(first) ? 'videoNote' : isGif(first) ? 'gif' : 'video'
  if (plays && isMusicFile(name, mime)) return 'music'
  return isPlayableVideoFile(name, mime) ? 'videoFile' : 'file'
}

function bodyKind(message: MessageView): BodyKind | undefined {
  const { body, sticker, poll } = message
  if (sticker) return 'sticker'
  const bare = attachmentsOf(message).length === 0
  // Of one that isn't read yet there is only the question.
  if (isPoll(message)) return poll ? 'poll' : 'text'
  if (bare && parseLocation(body)) return 'location'
  if (bare && parseGameLink(body)) return 'game'
  return body ? 'text' : undefined
}

export const bubbleKind = (message: MessageView, plays = false): BubbleKind => ({
  media: mediaKind(message, plays),
  body: bodyKind(message),
})

/** Of a place or a game one sees a card, and not the link that it was sent as. */
export const isCard = ({ body }: BubbleKind) => body === 'location' || body === 'game'

/** Whether it has words of its own to quote: a sticker's body is its id, and a poll's its question. */
export const hasWords = (message: MessageView) =>
  bodyKind(message) === 'text' && Boolean(message.body.trim()) && !isPoll(message)

/** Stickers and video notes stand on the wall itself. */
export const isBare = ({ media, body }: BubbleKind) => media === 'videoNote' || body === 'sticker'
