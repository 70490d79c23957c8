/*
 * Paints the shapes into a picture's own pixels and gives it back as a new JPEG of the same size.
 * The base is drawn first, then the shapes in their order, so later ones cover earlier ones as on
 * the screen. Widths, outlines and marker strength come from the same helpers and constants as the
 * SVG layers, so a change of look belongs there.
 */
import { type Drawn, openImage } from '@/lib/media/picture'
import type { Matrix } from './geometry'
import {
  MARKER_ALPHA,
  type MarkupShape,
  outlineOf,
  TEXT_OUTLINE,
  type TextShape,
  textLayout,
  textMatrix,
  WEB_FONT,
} from './shapes'

type MarkupJob = {
  base: Drawn
  shapes: readonly MarkupShape[]
  /** From the shapes' space into the picture's pixels. */
  matrix: Matrix
}

function write(context: CanvasRenderingContext2D, shape: TextShape) {
  const { color, size } = shape
  const lines = textLayout(shape)
  // Multiplies onto the matrix that the caller has set; setting it anew would lose the way from
  // the photo to the picture.
  context.transform(...textMatrix(shape))
  Object.assign(context, {
    font: `bold ${size}px ${WEB_FONT}`,
    textAlign: 'center',
    textBaseline: 'alphabetic',
  })
  Object.assign(context, { strokeStyle: outlineOf(color), lineWidth: size * TEXT_OUTLINE, fillStyle: color })
  // Outlines of all lines come first, so that none covers the letters of its neighbour.
  for (const { line, y } of lines) context.strokeText(line, 0, y)
  for (const { line, y } of lines) context.fillText(line, 0, y)
}

/** Draws what was drawn over a picture into it. */
export async function exportMarkup({ base, shapes, matrix }: MarkupJob): Promise<Drawn> {
  const { width, height } = base
  const address = URL.createObjectURL(base.blob)
  try {
    const picture = await openImage(address)
    const canvas = Object.assign(document.createElement('canvas'), { width, height })
    const context = canvas.getContext('2d')
    if (!picture || !context) throw new Error('picture_unreadable')
    context.drawImage(picture, 0, 0, width, height)
    for (const shape of shapes) {
      // Saved and restored around each shape, so a marker's transparency doesn't pass on to a text
      // after it, which sets none itself.
      context.save()
      context.setTransform(...matrix)
      Object.assign(context, { lineCap: 'round', lineJoin: 'round' })
      if (shape.kind === 'text') write(context, shape)
      else {
        context.globalAlpha = shape.kind === 'marker' ? MARKER_ALPHA : 1
        Object.assign(context, { strokeStyle: shape.color, lineWidth: shape.width })
        context.stroke(new Path2D(shape.d))
      }
      context.restore()
    }
    const blob = await new Promise<Blob | null>(done => canvas.toBlob(done, 'image/jpeg', 0.92))
    // toBlob answers null instead of throwing when it can't encode the canvas.
    if (!blob) throw new Error('picture_unreadable')
    return { blob, width, height }
  } finally {
    // Runs after a failure too, so the address doesn't keep the picture in memory.
    URL.revokeObjectURL(address)
  }
}
