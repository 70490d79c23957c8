import { type RefObject, useEffect, useRef } from 'react'

function hasHoveringMouse() {
  try {
    return matchMedia('(hover: hover) and (pointer: fine)').matches
  } catch {
    return false
  }
}

/** Where a mouse can right-click, a long press opens no menu: it may be the start of a drag or a selection. */
export const LONG_PRESS_OPENS_MENU = !hasHoveringMouse()

type ElementRef = RefObject<HTMLElement | null>

/** Runs `open` on a right click in place of the page's own menu. What is a `Pressable` has `onMenu` for it. */
export function useContextMenu(element: ElementRef, open: (() => void) | undefined) {
  const latest = useRef(open)
  useEffect(() => {
    latest.current = open
  })
  useEffect(() => {
    const node = element.current
    const show = (event: Event) => {
      if (!latest.current) return
      event.preventDefault()
      latest.current()
    }
    node?.addEventListener('contextmenu', show)
    return () => node?.removeEventListener('contextmenu', show)
  }, [element])
}

/** While `on`, a double click on the element selects no word. */
export function useNoDoubleClickSelect(element: ElementRef, on: boolean) {
  useEffect(() => {
    const node = element.current
    if (!node || !on) return
    const keep = (event: MouseEvent) => {
      if (event.button === 0 && event.detail === 2) event.preventDefault()
    }
    node.addEventListener('mousedown', keep)
    return () => node.removeEventListener('mousedown', keep)
  }, [element, on])
}

export function dropWordSelection() {
  try {
    getSelection()?.removeAllRanges()
  } catch {
    // A selection that cannot be cleared only stays visible.
  }
}
