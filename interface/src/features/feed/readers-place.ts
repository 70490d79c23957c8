import { type RefObject, useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { useAppActive } from '@/lib/app-active'
import { later } from '@/lib/timers'
import { useFocused } from '@/router/router'
import { rowsInView } from '@/ui/kit/rows-in-view'

const RESTS_MS = 150

type Place = { row: Element; top: number }

function rowsOf(box: HTMLElement): (Place & { height: number })[] {
  const { top: start } = box.getBoundingClientRect()
  return [...box.querySelectorAll('[data-post]')].map(row => {
    const { top, height } = row.getBoundingClientRect()
    return { row, top: top - start, height }
  })
}

const newestIn = (box: HTMLElement) => box.querySelector('[data-post]')

/**
 * What one reads stays where it is, whatever comes and goes above it, and when all posts get another width. At the top
 * of the list the newest post shows, also once newer ones have taken the place of all that was left to read. `onSeen`
 * gets the ids of the posts that can be read, when scrolling rests, when they may be others and when somebody comes back
 * to them.
 */
export function useReadersPlace(
  box: RefObject<HTMLElement | null>,
  posts: unknown,
  onSeen: (ids: string[]) => void,
) {
  const focused = useFocused()
  const awake = useAppActive() && focused
  /** The posts in view, from the top: the first one that is left counts. */
  const held = useRef<Place[]>([])
  const newest = useRef<Element>(null)

  const look = useEffectEvent(() => {
    const rows = rowsOf(box.current!)
    const list = {
      findItemIndex: () => 0,
      getItemOffset: (at: number) => rows[at]!.top,
      getItemSize: (at: number) => rows[at]!.height,
    }
    const seen = rowsInView(list, rows.length, 0, 0, box.current!.clientHeight)
    onSeen(seen.map(at => rows[at]!.row.getAttribute('data-post')!))
  })
  function keep() {
    const area = box.current!
    const place = held.current.find(({ row }) => area.contains(row))
    if (place) {
      const { top } = place.row.getBoundingClientRect()
      area.scrollTop += top - area.getBoundingClientRect().top - place.top
    } else if (held.current.length && newestIn(area) !== newest.current) area.scrollTop = 0
    look()
  }
  const keepNow = useEffectEvent(keep)

  useLayoutEffect(() => {
    const area = box.current!
    let stopWaiting = () => {}
    const scrolled = () => {
      const isDown = area.scrollTop >= 1
      newest.current = newestIn(area)
      held.current = isDown ? rowsOf(area).filter(({ top, height }) => top + height > 0) : []
      stopWaiting()
      stopWaiting = later(RESTS_MS, look)
    }
    const resized = new ResizeObserver(() => keepNow())
    resized.observe(area)
    area.addEventListener('scroll', scrolled, { passive: true })
    return () => {
      stopWaiting()
      resized.disconnect()
      area.removeEventListener('scroll', scrolled)
    }
  }, [box])
  useEffect(() => {
    if (awake) look()
  }, [awake])
  // biome-ignore lint/correctness/useExhaustiveDependencies: they are what changes
  useLayoutEffect(() => keepNow(), [posts])
}
