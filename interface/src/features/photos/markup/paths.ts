import type { Point } from './geometry'
import type { DragTool } from './shapes'

const WING = (28 * Math.PI) / 180

/** Tenths of a pixel, so that paths stay short. */
const tenth = (value: number) => Math.round(value * 10) / 10 + 0
const pair = (x: number, y: number) => `${tenth(x)} ${tenth(y)}`

/** A line while it is drawn: rounded between its points. */
export class StrokeTrace {
  private built = ''
  private last: Point | null = null
  private points = 0

  /** Leaves out what lies closer than `least` to the point before. */
  add({ x, y }: Point, least: number): boolean {
    const { last } = this
    if (last && Math.hypot(x - last.x, y - last.y) < least) return false
    const next = { x: tenth(x), y: tenth(y) }
    if (!last) this.built = `M${pair(next.x, next.y)}`
    else if (this.points > 1)
      this.built += `Q${pair(last.x, last.y)} ${pair((last.x + next.x) / 2, (last.y + next.y) / 2)}`
    this.last = next
    this.points += 1
    return true
  }

  /** A single point has a length, or its round ends wouldn't be drawn. */
  get d(): string {
    const { last } = this
    return last ? `${this.built}L${pair(last.x + (this.points > 1 ? 0 : 0.1), last.y)}` : ''
  }
}

function arrowPath(from: Point, to: Point, width: number) {
  const length = Math.hypot(to.x - from.x, to.y - from.y)
  if (length < 0.01) return ''
  const head = Math.min(length / 2, 4.2 * width)
  const angle = Math.atan2(to.y - from.y, to.x - from.x)
  const [one, other] = [angle - WING, angle + WING].map(wing =>
    pair(to.x - head * Math.cos(wing), to.y - head * Math.sin(wing)),
  )
  const end = pair(to.x, to.y)
  return `M${pair(from.x, from.y)}L${end}M${one}L${end}L${other}`
}

function rectPath(a: Point, b: Point) {
  const [left, right] = [Math.min(a.x, b.x), Math.max(a.x, b.x)]
  const [top, bottom] = [Math.min(a.y, b.y), Math.max(a.y, b.y)]
  return `M${pair(left, top)}H${tenth(right)}V${tenth(bottom)}H${tenth(left)}Z`
}

function ellipsePath(a: Point, b: Point) {
  const [rx, ry] = [tenth(Math.abs(a.x - b.x) / 2), tenth(Math.abs(a.y - b.y) / 2)]
  if (rx < 0.05 || ry < 0.05) return ''
  const [cx, cy] = [tenth((a.x + b.x) / 2), tenth((a.y + b.y) / 2)]
  const [left, right] = [pair(cx - rx, cy), pair(cx + rx, cy)]
  return `M${left}A${rx} ${ry} 0 1 0 ${right}A${rx} ${ry} 0 1 0 ${left}Z`
}

const PATHS = { arrow: arrowPath, rect: rectPath, ellipse: ellipsePath }

/** Empty when there is nothing to see. */
export const dragPath = (tool: DragTool, from: Point, to: Point, width: number): string =>
  PATHS[tool](from, to, width)
