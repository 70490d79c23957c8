import { useContext, useEffect, useRef } from 'react'
import { ScrollerContext } from '@/ui/kit/ScrollColumn'

type Held = { element: Element; top: number }

const placeOf = (element: Element): Held => ({ element, top: element.getBoundingClientRect().top })

/**
 * What the pointer is on stays under it while the list above grows or shrinks: the next press must not hit the button
 * of somebody else.
 */
export function useSteady<List extends HTMLElement>() {
  const list = useRef<List>(null)
  const scroller = useContext(ScrollerContext)
  useEffect(() => {
    const box = list.current!
    const column = scroller?.current
    if (!column) return
    let pointer: { x: number; y: number } | undefined
    /** From the inside out: the button that was pressed may be gone. */
    let held: Held[] = []

    function note() {
      held = []
      let element = pointer && document.elementFromPoint(pointer.x, pointer.y)
      while (element && element !== box && box.contains(element)) {
        held.push(placeOf(element))
        element = element.parentElement
      }
    }
    const listening = new AbortController()
    const { signal } = listening
    const move = ({ clientX: x, clientY: y }: PointerEvent) => {
      pointer = { x, y }
      note()
    }
    box.addEventListener('pointermove', move, { signal })
    box.addEventListener('pointerdown', move, { signal })
    box.addEventListener(
      'pointerleave',
      () => {
        pointer = undefined
        held = []
      },
      { signal },
    )
    column.addEventListener('scroll', note, { signal, passive: true })
    const watch = new ResizeObserver(() => {
      const still = held.find(({ element }) => element.isConnected)
      if (still) column.scrollTop += still.element.getBoundingClientRect().top - still.top
      note()
    })
    watch.observe(box)
    return () => {
      listening.abort()
      watch.disconnect()
    }
  }, [scroller])
  return list
}
