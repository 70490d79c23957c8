import { drawPicture } from '@/lib/media/picture'
import { photoMaxSide } from '@/lib/media/shrink'
import { exportMarkup } from '../markup/export'
import { type Rect, rotatedSize, type Size, type Turn, viewMatrix } from '../markup/geometry'
import type { MarkupShape } from '../markup/shapes'
import { cropOf } from './crop-frame'
import type { PhotoDraft } from './photo-draft'

type Edit = {
  uri: string
  size: Size
  rotation: Turn
  /** What is left of the turned photo. */
  part: Rect
  shapes: readonly MarkupShape[]
}

/** Makes the edited photo from the given one; only one that was drawn on is made smaller. */
export async function finishPhoto({ uri, size, rotation, part, shapes }: Edit): Promise<PhotoDraft> {
  const crop = cropOf(part, rotatedSize(size.width, size.height, rotation))
  const drawsOn = shapes.length > 0
  let drawn = await drawPicture(uri, {
    turn: rotation,
    crop: { x: crop.x, y: crop.y, width: crop.w, height: crop.h },
    quality: 0.92,
    ...(drawsOn && { side: photoMaxSide() }),
  })
  if (drawsOn) {
    const box = { x: 0, y: 0, w: drawn.width, h: drawn.height }
    drawn = await exportMarkup({ base: drawn, shapes, matrix: viewMatrix({ ...size, rotation, crop, box }) })
  }
  const { blob, width, height } = drawn
  return { uri: URL.createObjectURL(blob), width, height }
}
