import type { VirtualizerHandle } from 'virtua'
import { later } from '@/lib/timers'
import { reduceMotion } from '@/theme/motion'
import { largestRest } from './list-stages'

/** Up to here from the newest end the distance to it is kept, further up the place. */
const KEEP_POSITION_AFTER = 160
/** So long a row that was jumped to stands where it was wanted, whatever loads around it and in it. */
const SETTLES_MS = 650
const TRAVEL_MS = 300
/** What was last in view stays as the first line of the next page. */
const PAGE = 0.9

type Tops = ReadonlyMap<string, number>

/** What stays where it is while other rows come, go and grow. */
type Hold =
  | { distance: number }
  /** Where the rows in view stand: the first one that is left counts. */
  | { tops: Tops }
  /** As it was asked for: from 0, above the composer, to 1, under the header. */
  | { key: string; position: number }

/** What lies over the ends of the list. */
export type Room = { top: number; bottom: number }

export type Drawn = {
  box: HTMLElement
  list: VirtualizerHandle
  /** Of the rows, oldest first. */
  keys: readonly string[]
  /** Where in the box the first row begins. */
  start: number
  room: Room
  /** Newer rows are still to come in at the end. */
  goesOn: boolean
}

/** Keeps the reader's place in a list. `drawn` and `keep` are called before each picture that may differ. */
export function createPlace() {
  let view: Drawn | null = null
  let hold: Hold = { distance: 0 }
  /** Where the box was left: when it stands elsewhere, the person has scrolled it. */
  let left = 0
  let frame = 0
  let arrived = false
  let stopSettling = () => {}

  /** A row that hasn't been measured may reach beyond the end: there the list would take all rows away again. */
  function farthest({ box }: Drawn) {
    const end = box.lastElementChild as HTMLElement
    return Math.min(box.scrollHeight, end.offsetTop + end.offsetHeight) - box.clientHeight
  }
  const offset = (view: Drawn) => farthest(view) - view.box.scrollTop
  const firstVisible = ({ box, list, room }: Drawn) => list.findItemIndex(box.scrollTop + room.top)

  const topOf = ({ list, start }: Drawn, index: number) => start + list.getItemOffset(index)

  /**
   * The rows in view, with the box at `scrollTop`. Those of `known` stay in front, in its order, and the nearest to them
   * follow: a row that has only just come into view may not have been measured.
   */
  function topsOf(view: Drawn, scrollTop: number, known: Tops = new Map()): Tops {
    const { box, keys } = view
    const tops: [key: string, top: number][] = []
    for (let index = firstVisible(view); index < keys.length; index++) {
      const top = topOf(view, index) - scrollTop
      if (top > box.clientHeight) break
      tops.push([keys[index]!, top])
    }
    const inView = new Map(tops)
    const old = [...known.keys()].filter(key => inView.has(key))
    const above = tops.findIndex(([key]) => known.has(key))
    return new Map([
      ...old.map(key => [key, inView.get(key)!] as const),
      ...tops.slice(0, Math.max(0, above)).reverse(),
      ...tops,
    ])
  }

  function take(view: Drawn): Hold {
    const distance = offset(view)
    if (distance <= KEEP_POSITION_AFTER && !view.goesOn) return { distance }
    return { tops: topsOf(view, view.box.scrollTop, 'tops' in hold ? hold.tops : undefined) }
  }

  /** Where the box has to stand; undefined when nothing of what was held is left. */
  function wanted(view: Drawn): number | undefined {
    const { box, list, keys, room } = view
    if ('distance' in hold) return farthest(view) - hold.distance
    if ('tops' in hold) {
      for (const [key, top] of hold.tops) {
        const index = keys.indexOf(key)
        if (index >= 0) return topOf(view, index) - top
      }
      return undefined
    }
    const index = keys.indexOf(hold.key)
    if (index < 0) return undefined
    const free = box.clientHeight - room.top - room.bottom - list.getItemSize(index)
    // A row higher than the view is shown from its beginning.
    return topOf(view, index) - room.top - Math.max(0, free * (1 - hold.position))
  }

  /** Answers whether everything stood as it should. */
  function keep(): boolean {
    if (!view) return false
    const { box } = view
    const to = Math.min(Math.max(0, wanted(view) ?? box.scrollTop), farthest(view))
    const by = to - box.scrollTop
    const stood = Math.abs(by) < 1
    if (!stood) {
      // Relative, so that a wheel or finger that moves the box right now isn't overruled.
      box.scrollBy({ top: by, behavior: 'instant' })
      // Else the rows there would be drawn a picture later.
      queueMicrotask(() => box.dispatchEvent(new Event('scroll')))
    }
    left = box.scrollTop
    // More of them may have been measured by now. Not from where the box stands: whole pixels would add up.
    if ('tops' in hold) hold = { tops: topsOf(view, to, hold.tops) }
    return stood
  }

  function stop() {
    cancelAnimationFrame(frame)
    frame = 0
  }

  /** From then on the row that was jumped to is one of many. */
  function settleSoon() {
    stopSettling()
    const asked = hold
    if (arrived && 'position' in hold)
      stopSettling = later(SETTLES_MS, () => {
        if (view && hold === asked) hold = take(view)
      })
  }

  function go(next: Hold) {
    stop()
    hold = next
    keep()
    settleSoon()
  }

  return {
    keep,
    drawn(next: Drawn) {
      view = next
      keep()
    },
    /** Call it before other rows are drawn. Answers which of the present ones they are to be held by. */
    expect(keys: readonly string[]): number {
      if (!view) return 0
      const { box, room } = view
      const rest = 'tops' in hold && largestRest(hold.tops, keys, room.top, box.clientHeight - room.bottom)
      if (!rest) return firstVisible(view)
      const { tops } = hold as { tops: Tops }
      hold = { tops: new Map([...rest.map(key => [key, tops.get(key)!] as const), ...tops]) }
      return view.keys.indexOf(rest[0]!)
    },
    /** Call it on each scroll event: what wasn't done here was the person. */
    scrolled() {
      if (!view || Math.abs(view.box.scrollTop - left) < 1) return
      stop()
      left = view.box.scrollTop
      hold = take(view)
    },
    /** The scrolling has ended, so all in view has been measured: from now on the topmost row stays. */
    rested() {
      if (view && 'tops' in hold) hold = { tops: topsOf(view, view.box.scrollTop) }
    },
    offset: () => (view ? offset(view) : 0),
    /** Whether the list has found its place and can be seen. */
    arrive(yes: boolean) {
      arrived = yes
      settleSoon()
    },
    toRow: (key: string, position: number) => go({ key, position }),
    toNewest(smooth: boolean) {
      // Of a long way only the last stretch is seen.
      const way = view ? Math.min(offset(view), 2 * view.box.clientHeight) : 0
      const moves = smooth && way >= 1 && !reduceMotion.get() && !document.hidden
      go({ distance: moves ? way : 0 })
      if (!moves) return
      const began = performance.now()
      const step = (now: number) => {
        const rest = Math.max(0, 1 - (now - began) / TRAVEL_MS)
        hold = { distance: way * rest ** 3 }
        frame = rest > 0 ? requestAnimationFrame(step) : 0
        keep()
      }
      frame = requestAnimationFrame(step)
    },
    stay(key: string) {
      const index = view ? view.keys.indexOf(key) : -1
      if (!view || index < 0) return
      stop()
      const { scrollTop } = view.box
      hold = { tops: new Map([[key, topOf(view, index) - scrollTop], ...topsOf(view, scrollTop)]) }
    },
    page(step: number) {
      if (view) this.by(step * PAGE * (view.box.clientHeight - view.room.top - view.room.bottom))
    },
    by(px: number) {
      view?.box.scrollBy({ top: -px, behavior: 'instant' })
      this.scrolled()
    },
  }
}

export type Place = ReturnType<typeof createPlace>
