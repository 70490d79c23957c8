import type { Point, Rect, Size } from '../markup/geometry'

/** Width by height; null: any. */
export type Ratio = number | null

export const CROP_RATIOS = { free: null, '1:1': 1, '4:3': 4 / 3, '16:9': 16 / 9 } as const
export type RatioKey = keyof typeof CROP_RATIOS

/** What of the frame is held: the sides that move with the finger, or all of it. */
export type CropGrip = 'tl' | 'tr' | 'bl' | 'br' | 'l' | 'r' | 't' | 'b' | 'move'

const LEAST_SIDE = 64
const CORNER_REACH = 30
const EDGE_REACH = 22

const within = (value: number, least: number, most: number) => Math.min(Math.max(value, least), most)

/** Upright photos have upright frames. */
export function orientedRatio(key: RatioKey, { w, h }: Rect): Ratio {
  const ratio = CROP_RATIOS[key]
  return ratio && h > w ? 1 / ratio : ratio
}

/** As large as the photo allows, in its middle. */
export function firstFrame(bounds: Rect, ratio: Ratio): Rect {
  if (!ratio) return bounds
  const w = Math.min(bounds.w, bounds.h * ratio)
  const h = w / ratio
  return { x: bounds.x + (bounds.w - w) / 2, y: bounds.y + (bounds.h - h) / 2, w, h }
}

/** The frame as parts of the photo, so that it stays on it whatever room that has. */
export const partOf = (frame: Rect, bounds: Rect): Rect => ({
  x: (frame.x - bounds.x) / bounds.w,
  y: (frame.y - bounds.y) / bounds.h,
  w: frame.w / bounds.w,
  h: frame.h / bounds.h,
})

export const frameOf = (part: Rect, bounds: Rect): Rect => ({
  x: bounds.x + part.x * bounds.w,
  y: bounds.y + part.y * bounds.h,
  w: part.w * bounds.w,
  h: part.h * bounds.h,
})

export function gripAt({ x, y }: Point, { x: left, y: top, w, h }: Rect, ratio: Ratio): CropGrip | null {
  const [right, bottom] = [left + w, top + h]
  const reach = Math.min(CORNER_REACH, w / 3, h / 3)
  const corners: [CropGrip, number, number][] = [
    ['tl', left, top],
    ['tr', right, top],
    ['bl', left, bottom],
    ['br', right, bottom],
  ]
  const corner = corners.find(([, cx, cy]) => Math.hypot(x - cx, y - cy) <= reach)
  if (corner) return corner[0]
  const isBeside = y >= top && y <= bottom
  const isAbove = x >= left && x <= right
  if (!ratio && isBeside && Math.abs(x - left) <= EDGE_REACH) return 'l'
  if (!ratio && isBeside && Math.abs(x - right) <= EDGE_REACH) return 'r'
  if (!ratio && isAbove && Math.abs(y - top) <= EDGE_REACH) return 't'
  if (!ratio && isAbove && Math.abs(y - bottom) <= EDGE_REACH) return 'b'
  return isBeside && isAbove ? 'move' : null
}

/** One side's start and length after its first or its last edge has moved. */
function stretched(
  start: number,
  length: number,
  by: number,
  edge: 'first' | 'last' | null,
  from: number,
  to: number,
) {
  if (edge === 'first') {
    const next = Math.max(from, Math.min(start + by, start + length - LEAST_SIDE))
    return [next, start + length - next] as const
  }
  if (edge === 'last') return [start, Math.min(to - start, Math.max(LEAST_SIDE, length + by))] as const
  return [start, length] as const
}

/** The frame after the finger has gone from where it took hold; `frame` is as it was then. */
export function draggedFrame(grip: CropGrip, frame: Rect, by: Point, bounds: Rect, ratio: Ratio): Rect {
  const { x, y, w, h } = frame
  const [right, bottom] = [bounds.x + bounds.w, bounds.y + bounds.h]
  if (grip === 'move')
    return { ...frame, x: within(x + by.x, bounds.x, right - w), y: within(y + by.y, bounds.y, bottom - h) }
  const isLeft = grip.includes('l')
  const isTop = grip.includes('t')
  if (!ratio) {
    const side = isLeft ? 'first' : grip.includes('r') ? 'last' : null
    const end = isTop ? 'first' : grip.includes('b') ? 'last' : null
    const [nextX, nextW] = stretched(x, w, by.x, side, bounds.x, right)
    const [nextY, nextH] = stretched(y, h, by.y, end, bounds.y, bottom)
    return { x: nextX, y: nextY, w: nextW, h: nextH }
  }
  const wide = w + (isLeft ? -by.x : by.x)
  const high = h + (isTop ? -by.y : by.y)
  const room = { w: isLeft ? x + w - bounds.x : right - x, h: isTop ? y + h - bounds.y : bottom - y }
  const most = Math.min(room.w, room.h * ratio)
  const least = Math.min(most, LEAST_SIDE * Math.max(1, ratio))
  const nextW = within(Math.max(wide, high * ratio), least, most)
  const nextH = nextW / ratio
  return { x: isLeft ? x + w - nextW : x, y: isTop ? y + h - nextH : y, w: nextW, h: nextH }
}

/** That part in the photo's pixels, never empty and never beyond its edge. */
export function cropOf(part: Rect, { width, height }: Size) {
  const x = within(Math.round(part.x * width), 0, width - 1)
  const y = within(Math.round(part.y * height), 0, height - 1)
  const w = within(Math.round(part.w * width), 1, width - x)
  const h = within(Math.round(part.h * height), 1, height - y)
  return { x, y, w, h }
}

/** Whether the frame stands at the photo's edge, as far as one can see. */
export const isWhole = (frame: Rect, bounds: Rect) =>
  (['x', 'y', 'w', 'h'] as const).every(side => Math.abs(frame[side] - bounds[side]) < 0.5)
