import { type RefObject, useEffect } from 'react'
import { later } from '@/lib/timers'

const RETRY_MS = 50
const RETRIES = 20

/** An element, or a list component that knows its own. */
type Scroller = HTMLElement | { getScrollableNode(): HTMLElement | null }

function elementOf(scroller: Scroller | null): HTMLElement | null {
  if (scroller && 'getScrollableNode' in scroller) return scroller.getScrollableNode()
  return scroller instanceof HTMLElement ? scroller : null
}

const px = (inset: number) => `${Math.max(0, Math.round(inset))}px`

/** Keeps a scroller's vertical bar clear of what lies over its ends. */
export function useScrollbarInset(
  scroller: RefObject<Scroller | null>,
  { top, bottom, inverted = false }: { top: number; bottom: number; inverted?: boolean },
  enabled = true,
) {
  useEffect(() => {
    if (!enabled) return
    let stopRetry = () => {}
    const mark = (retries: number) => {
      const element = elementOf(scroller.current)
      if (element) {
        element.dataset.velmoBarInset = ''
        // An inverted list is drawn upside down, its scrollbar too.
        element.style.setProperty('--velmo-bar-top', px(inverted ? bottom : top))
        element.style.setProperty('--velmo-bar-bottom', px(inverted ? top : bottom))
      } else if (retries > 0) stopRetry = later(RETRY_MS, () => mark(retries - 1))
    }
    mark(RETRIES)
    return () => stopRetry()
  }, [scroller, top, bottom, inverted, enabled])
}
