/** 1: as large as fits; the offset is that of the picture's centre from the page's. */
export type Zoom = { scale: number; x: number; y: number }
export type Point = { x: number; y: number }

export const FITTED: Zoom = { scale: 1, x: 0, y: 0 }
export const MAX_ZOOM = 4
const TAP_ZOOM = 2.5
/** Below it, a pinch that ends falls back. */
const HELD_ZOOM = 1.05

export const isZoomed = ({ scale }: Zoom) => scale > 1.01

export const within = (value: number, least: number, most: number) => Math.min(Math.max(value, least), most)

/** Keeps the picture's point under `from` there, or moves it to `to`. Points are measured from the page's centre. */
export function zoomTo(zoom: Zoom, scale: number, from: Point, to = from): Zoom {
  const next = within(scale, 1, MAX_ZOOM)
  const k = next / zoom.scale
  return { scale: next, x: to.x - (from.x - zoom.x) * k, y: to.y - (from.y - zoom.y) * k }
}

/** Never further than the page's edge. */
export function limited({ scale, x, y }: Zoom, page: { width: number; height: number }): Zoom {
  const right = (page.width * (scale - 1)) / 2
  const down = (page.height * (scale - 1)) / 2
  return { scale, x: within(x, -right, right), y: within(y, -down, down) }
}

export const afterDoubleTap = (zoom: Zoom, at: Point) =>
  isZoomed(zoom) ? FITTED : zoomTo(FITTED, TAP_ZOOM, at)

export const afterRelease = (zoom: Zoom) => (zoom.scale < HELD_ZOOM ? FITTED : zoom)
