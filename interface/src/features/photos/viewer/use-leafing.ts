import { type RefObject, useLayoutEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { reduceMotion } from '@/theme/motion'
import type { ViewerAlbum } from './album'
import { within } from './zoom'

/** So long a glide to a page counts as under way. */
const GLIDE_MS = 800

/** The page in front, of a strip that scrolls from page to page. Only that one and its neighbours exist. */
export function useLeafing(strip: RefObject<HTMLElement | null>, album: ViewerAlbum) {
  const { index: start, photos, turn } = album
  const last = photos.length - 1
  const [page, setPage] = useState(start)
  const front = useRef(start)
  /** Of one page; another than the strip has while the window changes its size. */
  const width = useRef(0)
  /** Where no page is drawn yet, the strip can't stay. */
  const jumps = useRef(false)
  const glide = useRef<{ to: number; until: number } | null>(null)

  function turnTo(next: number) {
    front.current = next
    setPage(next)
  }
  function place() {
    const node = strip.current!
    width.current = node.clientWidth
    node.scrollLeft = front.current * width.current
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: another album begins where it says
  useLayoutEffect(() => {
    glide.current = null
    jumps.current = front.current !== start
    turnTo(start)
    place()
    const observer = new ResizeObserver(place)
    observer.observe(strip.current!)
    return () => observer.disconnect()
  }, [start, last, turn])

  // biome-ignore lint/correctness/useExhaustiveDependencies: once the page is drawn
  useLayoutEffect(() => {
    if (jumps.current) place()
    jumps.current = false
  }, [page])

  function follow() {
    const { clientWidth, scrollLeft } = strip.current!
    if (clientWidth !== width.current || !clientWidth) return
    const { to, until } = glide.current ?? { to: 0, until: 0 }
    if (Math.abs(scrollLeft - to * clientWidth) > 2 && Date.now() < until) return
    glide.current = null
    turnTo(within(Math.round(scrollLeft / clientWidth), 0, last))
  }
  const letGo = () => {
    glide.current = null
  }
  return {
    page: Math.min(page, last),
    /** Counts from where an earlier step leads to. */
    step(by: 1 | -1) {
      const next = within(front.current + by, 0, last)
      if (next === front.current) return
      glide.current = { to: next, until: Date.now() + GLIDE_MS }
      flushSync(() => turnTo(next))
      const node = strip.current!
      // From the neighbour: the pages before that aren't there any more.
      const from = (next - by) * width.current
      if ((from - node.scrollLeft) * by > 0) node.scrollLeft = from
      node.scrollTo({ left: next * width.current, behavior: reduceMotion.get() ? 'instant' : 'smooth' })
    },
    scrolling: {
      onScroll: follow,
      onScrollEnd: follow,
      // Whoever takes hold of the strip ends the glide.
      onPointerDownCapture: letGo,
      onWheelCapture: letGo,
    },
  }
}
