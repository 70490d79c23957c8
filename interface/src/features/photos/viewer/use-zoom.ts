import { type PointerEvent, type RefObject, useRef, useState } from 'react'
import { fromCentre, useWheelZoom } from '@/ui/kit/use-wheel-zoom'
import {
  afterDoubleTap,
  afterRelease,
  FITTED,
  isZoomed,
  limited,
  type Point,
  type Zoom,
  zoomTo,
} from './zoom'

/** A finger that has moved less still taps. */
const MOVED_PX = 4

const middleOf = (fingers: readonly Point[]): Point => ({
  x: fingers.reduce((sum, { x }) => sum + x, 0) / fingers.length,
  y: fingers.reduce((sum, { y }) => sum + y, 0) / fingers.length,
})
const spreadOf = ([a, b]: readonly Point[]) => (a && b ? Math.hypot(a.x - b.x, a.y - b.y) : 0)

/**
 * Zooms and moves what is inside a page by `--zoom`, `--zoom-x` and `--zoom-y`, so that nothing is drawn for it.
 * `around` has the same place, and the buttons as well: over them a wheel would zoom the whole app.
 */
export function useZoom(page: RefObject<HTMLElement | null>, around: RefObject<HTMLElement | null>) {
  const zoom = useRef(FITTED)
  const [zoomed, setZoomed] = useState(false)
  const fingers = useRef(new Map<number, Point>())
  /** What the fingers began with; anew whenever one comes or goes. */
  const hold = useRef({ zoom: FITTED, middle: { x: 0, y: 0 }, spread: 0 })
  const moved = useRef(false)

  function show(next: Zoom, glide = false) {
    const node = page.current
    if (!node) return
    zoom.current = limited(next, { width: node.clientWidth, height: node.clientHeight })
    const { scale, x, y } = zoom.current
    node.toggleAttribute('data-glides', glide)
    node.style.setProperty('--zoom', String(scale))
    node.style.setProperty('--zoom-x', `${x}px`)
    node.style.setProperty('--zoom-y', `${y}px`)
    setZoomed(isZoomed(zoom.current))
  }
  function takeHold() {
    const all = [...fingers.current.values()]
    if (all.length) hold.current = { zoom: zoom.current, middle: middleOf(all), spread: spreadOf(all) }
  }
  useWheelZoom(around, (factor, at) => {
    const next = zoomTo(zoom.current, zoom.current.scale * factor, at)
    if (isZoomed(next)) show(next)
    else show(FITTED, true)
  })

  function lift({ pointerId }: PointerEvent) {
    if (!fingers.current.delete(pointerId)) return
    takeHold()
    const after = afterRelease(zoom.current)
    if (!fingers.current.size && after !== zoom.current) show(after, true)
  }
  return {
    zoomed,
    reset: () => show(FITTED),
    doubleTap: (event: { clientX: number; clientY: number }) =>
      show(afterDoubleTap(zoom.current, fromCentre(event, page.current!)), true),
    /** Whether the click that now comes has ended a move. */
    hasMoved: () => moved.current,
    touch: {
      onPointerDown(event: PointerEvent) {
        if (event.button !== 0) return
        if (!fingers.current.size) moved.current = false
        fingers.current.set(event.pointerId, fromCentre(event, page.current!))
        takeHold()
      },
      onPointerMove(event: PointerEvent) {
        if (!fingers.current.has(event.pointerId)) return
        fingers.current.set(event.pointerId, fromCentre(event, page.current!))
        const all = [...fingers.current.values()]
        const { zoom: start, middle, spread } = hold.current
        const now = middleOf(all)
        if (all.length < 2 && !isZoomed(start)) return
        if (all.length < 2 && !moved.current && Math.hypot(now.x - middle.x, now.y - middle.y) <= MOVED_PX)
          return
        if (!moved.current) page.current!.setPointerCapture(event.pointerId)
        moved.current = true
        const scale = spread ? (start.scale * spreadOf(all)) / spread : start.scale
        show(zoomTo(start, scale, middle, now))
      },
      onPointerUp: lift,
      onPointerCancel: lift,
    },
  }
}
