import type { Rect } from './bubble-props'

/** Null for what has no size in the window. */
export function placedRect(x: number, y: number, width: number, height: number): Rect | null {
  const placed = [x, y, width, height].every(Number.isFinite) && width > 0 && height > 0
  return placed ? { x, y, width, height } : null
}

/** Where an element stands in the window; null when it stands nowhere. */
export function measureNode(element: Element | null | undefined): Rect | null {
  if (!element) return null
  const { x, y, width, height } = element.getBoundingClientRect()
  return placedRect(x, y, width, height)
}
