// What the picture tool does, in a worker as well as on the page.

type Box = { x: number; y: number; width: number; height: number }

export type PictureWork = {
  /** Clockwise, in degrees. */
  turn?: 0 | 90 | 180 | 270
  /** Of the turned picture, in its pixels. */
  crop?: Box
  /** The longest side of the result; a smaller picture keeps its size. */
  side?: number
  /** From 0 to 1. */
  quality: number
  /** JPEG unless given; a browser that can't write this one answers with a PNG. */
  type?: 'image/jpeg' | 'image/png' | 'image/webp'
}

export const typeOf = ({ type = 'image/jpeg' }: PictureWork) => type

type Size = { width: number; height: number }

/** The result's size, and what it shows of the turned picture. */
export function measureWork(
  { width, height }: Size,
  { turn = 0, crop, side = Number.POSITIVE_INFINITY }: PictureWork,
) {
  const turned = turn % 180 ? { width: height, height: width } : { width, height }
  const shown: Box = crop ?? { x: 0, y: 0, ...turned }
  const scale = Math.min(1, side / Math.max(shown.width, shown.height))
  const whole = (length: number) => Math.max(1, Math.round(length * scale))
  return { width: whole(shown.width), height: whole(shown.height), shown }
}

/** A JPEG knows no transparency, and would be black there: it is drawn on white. */
export function drawWork(
  context: CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D,
  picture: CanvasImageSource,
  size: Size,
  work: PictureWork,
) {
  const { width, height, shown } = measureWork(size, work)
  const { turn = 0 } = work
  if (typeOf(work) === 'image/jpeg') {
    context.fillStyle = '#fff'
    context.fillRect(0, 0, width, height)
  }
  context.imageSmoothingQuality = 'high'
  context.scale(width / shown.width, height / shown.height)
  context.translate(-shown.x, -shown.y)
  if (turn === 90) context.translate(size.height, 0)
  if (turn === 180) context.translate(size.width, size.height)
  if (turn === 270) context.translate(0, size.width)
  context.rotate((turn * Math.PI) / 180)
  context.drawImage(picture, 0, 0, size.width, size.height)
}
