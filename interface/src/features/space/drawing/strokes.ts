export type DrawingStroke = {
  /** x, y, x, y … in whole units of the drawing's box, which is 1000 wide; one point is a dot. */
  p: readonly number[]
  /** "ink", which turns with the theme, or "#" and six digits. */
  c: string
  w: number
}

/** What was stored, as far as it can be drawn. */
export const soundStrokes = (stored: unknown): readonly DrawingStroke[] =>
  Array.isArray(stored)
    ? stored.filter(stroke => Array.isArray(stroke?.p) && stroke.p.every(Number.isFinite))
    : []

export const BOX_WIDTH = 1000
export const DEFAULT_RATIO = 4 / 3

export const boxHeight = (ratio = DEFAULT_RATIO) => Math.round(BOX_WIDTH / ratio)

/** A smooth line through the middles between its points. */
export function strokePath(p: readonly number[]): string {
  const [x, y] = p
  if (x === undefined || y === undefined) return ''
  if (p.length < 4) return `M${x} ${y}L${x + 0.1} ${y}`
  let path = `M${x} ${y}`
  for (let at = 2; at < p.length - 2; at += 2) {
    const middle = [(p[at]! + p[at + 2]!) / 2, (p[at + 1]! + p[at + 3]!) / 2]
    path += `Q${p[at]} ${p[at + 1]} ${middle.join(' ')}`
  }
  return `${path}L${p.at(-2)} ${p.at(-1)}`
}

/** Ink is the colour of the text around the drawing. */
export const strokeColor = (color: string) => (/^#[\da-f]{6}$/i.test(color) ? color : 'currentColor')

const REACH = 28
const STEP = 14

type Spot = { x: number; y: number }

/** How far a point is from the line between two others. */
function distance({ x, y }: Spot, a: Spot, b: Spot) {
  const [dx, dy] = [b.x - a.x, b.y - a.y]
  const length = dx * dx + dy * dy
  const along = length ? Math.min(1, Math.max(0, ((x - a.x) * dx + (y - a.y) * dy) / length)) : 0
  return Math.hypot(x - a.x - along * dx, y - a.y - along * dy)
}

function isHit({ p, w }: DrawingStroke, at: Spot) {
  let from = { x: p[0]!, y: p[1]! }
  if (p.length === 2) return distance(at, from, from) < REACH + w / 2
  for (let next = 2; next < p.length; next += 2) {
    const to = { x: p[next]!, y: p[next + 1]! }
    if (distance(at, from, to) < REACH + w / 2) return true
    from = to
  }
  return false
}

/** What is left after a move of the eraser: the same list when it met nothing. */
export function erase(strokes: readonly DrawingStroke[], from: Spot, to: Spot): readonly DrawingStroke[] {
  const steps = Math.max(1, Math.ceil(Math.hypot(to.x - from.x, to.y - from.y) / STEP))
  const way = Array.from({ length: steps }, (_, step) => ({
    x: from.x + ((to.x - from.x) * (step + 1)) / steps,
    y: from.y + ((to.y - from.y) * (step + 1)) / steps,
  }))
  const left = strokes.filter(stroke => !way.some(at => isHit(stroke, at)))
  return left.length < strokes.length ? left : strokes
}
