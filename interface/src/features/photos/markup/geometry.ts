// Three spaces: the photo's own pixels ("source", in which everything drawn is kept), the same turned, and the box on
// the screen or in the result where a part of that is shown.

export type Point = { x: number; y: number }
export type Rect = Point & { w: number; h: number }
/** Clockwise, in degrees. */
export type Turn = 0 | 90 | 180 | 270

export type MarkupView = {
  /** Of the source. */
  width: number
  height: number
  rotation: Turn
  /** The part that is shown, of the turned photo. */
  crop: Rect
  /** Where. */
  box: Rect
}

/** As a canvas takes it: a, b, c, d, e, f. */
export type Matrix = readonly [number, number, number, number, number, number]

/** Exact for quarter turns, so that turned points carry no noise. */
export function unit(degrees: number): { cos: number; sin: number } {
  const angle = ((degrees % 360) + 360) % 360
  const [cos, sin] = { 0: [1, 0], 90: [0, 1], 180: [-1, 0], 270: [0, -1] }[angle] ?? [
    Math.cos((angle * Math.PI) / 180),
    Math.sin((angle * Math.PI) / 180),
  ]
  return { cos: cos!, sin: sin! }
}

export const rotatedSize = (width: number, height: number, rotation: Turn) =>
  rotation % 180 ? { width: height, height: width } : { width, height }

/** What a turn leaves outside is moved back in. */
const offsetOf = ({ width, height, rotation }: MarkupView): Point =>
  ({ 0: { x: 0, y: 0 }, 90: { x: height, y: 0 }, 180: { x: width, y: height }, 270: { x: 0, y: width } })[
    rotation
  ]

/** Pixels of the box for one of the source. */
export const scaleOf = ({ box, crop }: MarkupView) => box.w / crop.w

/** From the source into the box, from the box's own corner. */
export function viewMatrix(view: MarkupView): Matrix {
  const { crop, box, rotation } = view
  const { cos, sin } = unit(rotation)
  const offset = offsetOf(view)
  const sx = box.w / crop.w
  const sy = box.h / crop.h
  return [sx * cos, sy * sin, -sx * sin, sy * cos, sx * (offset.x - crop.x), sy * (offset.y - crop.y)]
}

export const matrixString = (matrix: Matrix) =>
  `matrix(${matrix.map(part => Number(part.toFixed(6))).join(' ')})`

/** The source's point under one of the stage, on which the box stands. */
export function toSource(view: MarkupView, { x, y }: Point): Point {
  const { crop, box, rotation } = view
  const { cos, sin } = unit(rotation)
  const offset = offsetOf(view)
  const u = crop.x + ((x - box.x) * crop.w) / box.w - offset.x
  const v = crop.y + ((y - box.y) * crop.h) / box.h - offset.y
  return { x: u * cos + v * sin, y: v * cos - u * sin }
}

/** As large as fits into the stage, in its middle. */
export function fitted(
  { width, height }: { width: number; height: number },
  stage: Size,
  margin: number,
): Rect | null {
  const scale = Math.min((stage.width - 2 * margin) / width, (stage.height - 2 * margin) / height)
  if (!(scale > 0)) return null
  const [w, h] = [width * scale, height * scale]
  return { x: (stage.width - w) / 2, y: (stage.height - h) / 2, w, h }
}

export type Size = { width: number; height: number }
