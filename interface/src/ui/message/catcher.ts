import type { Rect } from '@/ui/kit/measure'

/** A press there closes what is open, or does nothing. */
export type CatcherPane = Rect & { kind: 'close' | 'keep' }

/** The hole is so much larger than what stands in it. */
const HOLE_PAD = 6

function trimmed(keep: Rect, hole: Rect): Rect {
  const apart =
    keep.x >= hole.x + hole.width ||
    hole.x >= keep.x + keep.width ||
    keep.y >= hole.y + hole.height ||
    hole.y >= keep.y + keep.height
  if (apart) return keep
  const bottom = keep.y + keep.height
  if (keep.y + keep.height / 2 < hole.y + hole.height / 2) return { ...keep, height: hole.y - keep.y }
  const top = Math.max(keep.y, hole.y + hole.height)
  return { ...keep, y: top, height: bottom - top }
}

/** Around a hole that lets presses through; far beyond the frame, so that they still cover it when moved. */
export function catcherPanes(hole: Rect, keep: Rect | null, frame: Rect, pad = HOLE_PAD): CatcherPane[] {
  const { width, height } = frame
  const far = 2 * Math.max(width, height)
  const x = hole.x - pad
  const y = hole.y - pad
  const right = hole.x + hole.width + pad
  const bottom = hole.y + hole.height + pad
  const close: Rect[] = [
    { x: -far, y: -far, width: width + 2 * far, height: y + far },
    { x: -far, y: bottom, width: width + 2 * far, height: height + far - bottom },
    { x: -far, y, width: x + far, height: bottom - y },
    { x: right, y, width: width + far - right, height: bottom - y },
  ]
  const panes: CatcherPane[] = close.map(pane => ({ ...pane, kind: 'close' }))
  if (keep) panes.push({ ...trimmed(keep, { x, y, width: right - x, height: bottom - y }), kind: 'keep' })
  return panes.filter(({ width, height }) => width > 0 && height > 0)
}

/** What a press does that far down; `offset`: by so much the panes have moved. */
export function tapZone(point: { x: number; y: number }, panes: readonly CatcherPane[], offset = 0) {
  const y = point.y - offset
  const pane = panes.findLast(
    pane => point.x >= pane.x && point.x < pane.x + pane.width && y >= pane.y && y < pane.y + pane.height,
  )
  return pane?.kind ?? 'pass'
}
