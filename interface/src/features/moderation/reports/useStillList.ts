import { useContext, useEffect, useRef } from 'react'
import { ScrollerContext } from '@/ui/kit/ScrollColumn'

/** `at`: its place in the column, wherever that is scrolled to. */
type Held = { element: Element; at: number }

/**
 * What the pointer is on stays under it while the list above grows or shrinks: the next press must not hit the button
 * of somebody else.
 */
export function useStillList<List extends HTMLElement>() {
  const list = useRef<List>(null)
  const scroller = useContext(ScrollerContext)
  useEffect(() => {
    const box = list.current!
    const column = scroller?.current
    if (!column) return
    let pointer: { x: number; y: number } | null = null
    /** From the inside out: the button that was pressed may be gone. */
    let held: Held[] = []

    const placeOf = (element: Element) => element.getBoundingClientRect().top + column.scrollTop

    function under(point: typeof pointer) {
      const found: Held[] = []
      let element = point && document.elementFromPoint(point.x, point.y)
      while (element && element !== box && box.contains(element)) {
        found.push({ element, at: placeOf(element) })
        element = element.parentElement
      }
      return found
    }
    /** Whatever comes first after the list has grown makes up for it: new places alone would hide that it did. */
    function keepStill(next = pointer) {
      const still = held.find(({ element }) => element.isConnected)
      if (still) column!.scrollTop += placeOf(still.element) - still.at
      pointer = next
      held = under(pointer)
      // The browser's own correction would come on top.
      column!.style.overflowAnchor = pointer ? 'none' : ''
    }
    const listening = new AbortController()
    const { signal } = listening
    const move = ({ clientX: x, clientY: y }: PointerEvent) => keepStill({ x, y })
    box.addEventListener('pointermove', move, { signal })
    box.addEventListener('pointerdown', move, { signal })
    box.addEventListener('pointerleave', () => keepStill(null), { signal })
    column.addEventListener('scroll', () => keepStill(), { signal, passive: true })
    const watch = new ResizeObserver(() => keepStill())
    watch.observe(box)
    return () => {
      listening.abort()
      watch.disconnect()
      column.style.overflowAnchor = ''
    }
  }, [scroller])
  return list
}
