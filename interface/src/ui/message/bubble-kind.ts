import { parseGameLink } from '@/lib/links/game-link'
import { parseLocation } from '@/lib/location'
import { isGif, isMusicFile, isPlayableVideoFile, isVideoNote } from '@/lib/media-kinds/media-kinds'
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
  if (bare && !poll && parseLocation(body)) return 'location'
  if (poll) return 'poll'
  if (bare && parseGameLink(body)) return 'game'
  return body ? 'text' : undefined
}

export const bubbleKind = (message: MessageView, plays = false): BubbleKind => ({
  media: mediaKind(message, plays),
  body: bodyKind(message),
})

/** Of a place or a game one sees a card, and not the link that it was sent as. */
export const isCard = ({ body }: BubbleKind) => body === 'location' || body === 'game'

/** Stickers and video notes stand on the wall itself. */
export const isBare = ({ media, body }: BubbleKind) => media === 'videoNote' || body === 'sticker'
