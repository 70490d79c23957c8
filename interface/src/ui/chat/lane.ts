import { createContext, use } from 'react'

/** The width of the open chat's message lane in pixels; 0 before it is measured and outside a chat. */
export const LaneWidth = createContext(0)

export const useLaneWidth = () => use(LaneWidth)

export const WIDE_LANE = 480
/** In a wide window a channel's posts stand in a column of this width. */
export const FEED_LANE_MAX = 600

export const isWideLane = (lane: number) => lane >= WIDE_LANE

const CHAT_BOX = { share: 0.78, max: 440, height: 460 }
const FEED_BOX = { share: 1, max: Number.POSITIVE_INFINITY, height: 560 }
const NARROWEST = 220

export type MediaBox = {
  /** The most that photos and videos may take of the lane. */
  box: number
  /** The width of a picture whose width is `aspect` of its height; its height then follows. */
  fit(aspect: number, lowest?: number, highest?: number): number
}

/** Sizes of photos and videos where they have room: all about as high, unless the lane is too narrow for it. */
export function wideMedia(lane: number, feed: boolean, cap = Number.POSITIVE_INFINITY): MediaBox {
  const { share, max, height } = feed ? FEED_BOX : CHAT_BOX
  const box = Math.floor(Math.min(max, share * lane))
  const high = Math.min(height, cap)
  return {
    box,
    fit(aspect, lowest = 0.5, highest = 1.9) {
      const width = Math.round(high * Math.min(Math.max(aspect, lowest), highest))
      return Math.max(Math.min(box, NARROWEST), Math.min(box, width))
    },
  }
}
