import type { Attachment } from '@/lib/messenger/records/message'
import { isWideLane, type MediaBox, wideMedia } from '@/ui/chat/lane'
import type { MediaKind } from './bubble-kind'

/** What the list leaves free beside the lane. */
const LANE_MARGIN = 32
/** From this length on a caption needs a photo that isn't too narrow. */
const LONG_CAPTION = 140
const NO_SIZE_ASPECT = 0.75
const MEDIA_PADDING = 24

export type BubbleSizes = {
  /** The chat's width, or the window's before the lane is measured. */
  chat: number
  /** For files, polls and whatever else has no size of its own. */
  content: number
  /** Where photos and videos have more room than that. */
  media?: MediaBox
}

export function bubbleSizes(lane: number, feed: boolean): BubbleSizes {
  const chat = lane > 0 ? lane + LANE_MARGIN : window.innerWidth
  const content = Math.max(180, Math.min(300, Math.floor(0.78 * (chat - LANE_MARGIN))))
  if (isWideLane(lane)) return { chat, content, media: wideMedia(lane, feed) }
  if (!feed || lane <= 0) return { chat, content }
  return { chat, content, media: wideMedia(lane, true, Math.round(0.62 * window.innerHeight)) }
}

const aspectOf = ({ width, height }: Attachment, fallback: number) =>
  width && height ? width / height : fallback

export function photoSize(photo: Attachment, caption: string, { chat, media }: BubbleSizes) {
  const known = aspectOf(photo, NO_SIZE_ASPECT)
  const aspect = caption.length >= LONG_CAPTION ? Math.max(known, NO_SIZE_ASPECT) : known
  const width = media?.fit(aspect) ?? Math.min(260, 0.62 * chat)
  return { width, height: width / Math.max(aspect, 0.5) }
}

export function videoSize(video: Attachment, gif: boolean, { content, media }: BubbleSizes) {
  const aspect = aspectOf(video, gif ? 1 : 16 / 9)
  const width = media ? Math.min(media.fit(aspect, 0.6), media.box - MEDIA_PADDING) : content
  return { width, height: Math.round(width / Math.min(Math.max(aspect, 0.6), 1.9)) }
}

export const noteSide = ({ chat }: BubbleSizes) => Math.min(236, Math.round(0.6 * chat))

/** The most a bubble may take; text below a photo wraps with it. */
export function bubbleLimit(
  kind: MediaKind | undefined,
  first: Attachment | undefined,
  caption: string,
  sizes: BubbleSizes,
): number | undefined {
  if (!first) return undefined
  if (kind === 'album') return sizes.media?.box ?? sizes.content
  if (kind === 'photo') return photoSize(first, caption, sizes).width
  const isVideo = kind === 'video' || kind === 'gif'
  return isVideo && sizes.media ? videoSize(first, kind === 'gif', sizes).width + MEDIA_PADDING : undefined
}
