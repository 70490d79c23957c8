/*
 * Describes what can be drawn on a photo and finds which of it a finger touches. A stroke is kept
 * as a path string, and the hit test reads the corners back out of that string, so it depends on
 * the format that `paths` writes. A text is kept as its middle, size and turn; lines, baselines
 * and matrix are derived from these, and its hit test undoes the turn.
 */
import { type Matrix, type Point, unit } from './geometry'

export const MARKUP_COLORS = [
  '#FF3B30',
  '#FF9500',
  '#FFCC00',
  '#34C759',
  '#0A84FF',
  '#AF52DE',
  '#FFFFFF',
  '#000000',
] as const

/** In pixels of the screen, for the thin, the medium and the thick line. */
export const PEN_WIDTHS = [3, 6, 12] as const
export const MARKER_WIDTHS = [12, 22, 34] as const
export const TEXT_SIZES = [20, 30, 44] as const
/**
 * Each of the three lists above has an entry for every one of these indices.
 */
export type Step = 0 | 1 | 2

export const MARKER_ALPHA = 0.42
export const TEXT_OUTLINE = 0.18
/**
 * Line height as a share of the text size; layout and hit test share it, so that the touched area
 * matches the lines.
 */
const TEXT_LINE = 1.2
export const WEB_FONT = 'system-ui, -apple-system, "Segoe UI", Roboto, Arial, sans-serif'

export type DragTool = 'arrow' | 'rect' | 'ellipse'
type StrokeKind = 'pen' | 'marker' | DragTool
export type Tool = StrokeKind | 'text' | 'eraser'

/** All measures are the photo's own pixels. */
export type StrokeShape = { id: number; kind: StrokeKind; color: string; width: number; d: string }
export type TextShape = {
  id: number
  kind: 'text'
  color: string
  size: number
  /** The middle of the text. */
  at: Point
  /** How far the photo was turned when the text stood upright, in degrees. */
  turn: number
  text: string
}
export type MarkupShape = StrokeShape | TextShape

/** Without blank lines around what is written. */
export function textLines(text: string): string[] {
  // The pattern runs up to the last line break before the first letter, so the indent of the first
  // written line stays. Blank lines in between stay too.
  const rest = text.trimEnd().replace(/^\s*\n/, '')
  return rest ? rest.split('\n') : []
}

/** Each line's baseline, from the text's middle. */
export function textLayout({ text, size }: TextShape) {
  const lines = textLines(text)
  // Two lines of size 20 get -12 + 7 = -5 and 12 + 7 = 19. The 0.35 puts the baseline below the
  // line's middle, since letters stand on it.
  return lines.map((line, i) => ({
    line: line || ' ',
    y: (i - (lines.length - 1) / 2) * size * TEXT_LINE + 0.35 * size,
  }))
}

export function textMatrix({ at, turn }: TextShape): Matrix {
  // Turned back by as much as the photo was turned, so that both together leave the text upright
  // in that view.
  const { cos, sin } = unit(-turn)
  return [cos, sin, -sin, cos, at.x, at.y]
}

export function isDark(color: string) {
  // Anything but six hex digits counts as light and so gets a black outline.
  const [, hex] = /^#([\da-f]{6})$/i.exec(color) ?? []
  if (!hex) return false
  const [r, g, b] = [0, 2, 4].map(at => Number.parseInt(hex.slice(at, at + 2), 16) / 255)
  // Green weighs most, as the eye sees it. Of `MARKUP_COLORS` only black falls below the limit.
  return 0.2126 * r! + 0.7152 * g! + 0.0722 * b! < 0.35
}

export const outlineOf = (color: string) => (isDark(color) ? '#FFFFFF' : '#000000')

function hitsText(shape: TextShape, point: Point, tolerance: number) {
  const lines = textLines(shape.text)
  if (!lines.length) return false
  const { size, at, turn } = shape
  // The opposite of the turn in `textMatrix`: the finger is brought into the text's own upright
  // axes, where a plain box can be compared.
  const { cos, sin } = unit(turn)
  const [dx, dy] = [point.x - at.x, point.y - at.y]
  // Nothing is measured here: a letter is taken as 0.6 of the size wide, counted on the longest
  // line.
  const longest = Math.max(...lines.map(({ length }) => length))
  return (
    Math.abs(dx * cos - dy * sin) <= (longest * size * 0.6) / 2 + tolerance &&
    Math.abs(dx * sin + dy * cos) <= (lines.length * size * TEXT_LINE) / 2 + tolerance
  )
}

function distanceTo(point: Point, from: Point, to: Point) {
  const [dx, dy] = [to.x - from.x, to.y - from.y]
  // This is the length squared, which spares a root. It is zero when both ends coincide, and then
  // the distance to `from` counts.
  const length = dx * dx + dy * dy
  const along = length ? ((point.x - from.x) * dx + (point.y - from.y) * dy) / length : 0
  // Keeps to the piece between the ends: from 0 0 to 10 0, the point 14 3 gives 1.4, is held at 1,
  // and lies 5 away.
  const t = Math.min(Math.max(along, 0), 1)
  return Math.hypot(point.x - from.x - t * dx, point.y - from.y - t * dy)
}

/** The corners of a path that `paths` has written; curves count by their control points. */
function corners(d: string): Point[][] {
  const lines: Point[][] = []
  for (const [, command, rest] of d.matchAll(/([MLHVQZ])([^A-Z]*)/g)) {
    const line = lines.at(-1)
    const last = line?.at(-1)
    // H and V carry a single number, which lands in `x` for both; a Q has four, its control point
    // and its end.
    const [x = 0, y = 0, ...more] = rest!.split(' ').map(Number)
    if (command === 'M') lines.push([{ x, y }])
    else if (!line || !last) continue
    else if (command === 'H') line.push({ x, y: last.y })
    else if (command === 'V') line.push({ x: last.x, y: x })
    else if (command === 'Z') line.push(line[0]!)
    else line.push({ x, y }, ...(more.length ? [{ x: more[0]!, y: more[1]! }] : []))
  }
  return lines
}

function hitsOval(d: string, { x, y }: Point, reach: number) {
  // The path begins at the left end, followed by the radii: 'M0 30A50 30 …' gives 0, 30, 50, 30.
  // An empty path has no radii and is never hit.
  const [left, cy, rx, ry] = (d.match(/-?[\d.]+/g) ?? []).map(Number)
  if (!rx || !ry) return false
  const cx = left! + rx
  // Dividing by the radii makes the oval a circle, so the angle leads to the edge point on the ray
  // from the middle through the finger.
  const angle = Math.atan2((y - cy!) / ry, (x - cx) / rx)
  return Math.hypot(cx + rx * Math.cos(angle) - x, cy! + ry * Math.sin(angle) - y) <= reach
}

/** Whether a finger that reaches so far touches it; inside an oval or a frame there is nothing. */
export function shapeHit(shape: MarkupShape, point: Point, tolerance: number): boolean {
  if (shape.kind === 'text') return hitsText(shape, point, tolerance)
  const reach = tolerance + shape.width / 2
  if (shape.kind === 'ellipse') return hitsOval(shape.d, point, reach)
  // The first corner is paired with itself, a piece without length; an empty path has no corners
  // and gives false.
  return corners(shape.d).some(line =>
    line.some((to, i) => distanceTo(point, line[Math.max(0, i - 1)]!, to) <= reach),
  )
}

/**
 * Searched from the end, so of overlapping texts the later one in the list wins.
 */
export const textAt = (shapes: readonly MarkupShape[], point: Point, tolerance: number) =>
  shapes.findLast((shape): shape is TextShape => shape.kind === 'text' && hitsText(shape, point, tolerance))
