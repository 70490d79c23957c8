/** In window coordinates. */
export type Rect = { x: number; y: number; width: number; height: number }

/** Null for what has no size in the window. */
export function placedRect(x: number, y: number, width: number, height: number): Rect | null {
  const placed = [x, y, width, height].every(Number.isFinite) && width > 0 && height > 0
  return placed ? { x, y, width, height } : null
}

/** Where an element stands in the window, whatever a press or a pick scales it by just now. */
export function measureNode(element: HTMLElement | null | undefined): Rect | null {
  if (!element) return null
  const { offsetWidth: width, offsetHeight: height } = element
  const scaled = element.getBoundingClientRect()
  return placedRect(
    scaled.x + (scaled.width - width) / 2,
    scaled.y + (scaled.height - height) / 2,
    width,
    height,
  )
}
