import { type RefObject, useEffectEvent, useLayoutEffect, useMemo, useState } from 'react'
import { useStore } from '@/lib/store'
import type { CellPos } from '../sheet/cells'
import type { SheetEditing } from './editor'
import type { Point } from './gestures'
import { pageOf } from './open-sheet'
import { colAt, HEAD_COLUMN, HEAD_ROW, leftsOf, type Rect, ROW } from './sizes'

/** Rows come and go by so many, not one at a time. */
const BATCH = 8

type Seen = { r1: number; r2: number; c1: number; c2: number; width: number }

/** The cells near what is seen; the rest has no elements. */
function seenIn(scroller: HTMLElement, lefts: readonly number[]): Seen {
  const { scrollTop, scrollLeft, clientWidth, clientHeight } = scroller
  const first = Math.floor(scrollTop / ROW / BATCH) * BATCH
  return {
    r1: Math.max(0, first - BATCH),
    r2: first + Math.ceil(clientHeight / ROW) + 2 * BATCH,
    c1: colAt(lefts, scrollLeft),
    c2: colAt(lefts, scrollLeft + clientWidth),
    width: clientWidth,
  }
}

const same = (a: Seen, b: Seen) => (Object.keys(a) as (keyof Seen)[]).every(key => a[key] === b[key])

/** What the grid looks like to those who press on it or lie over it. */
export type Layout = {
  lefts: readonly number[]
  rows: number
  cellAt: (point: Point) => CellPos | null
  /** What is seen of the cells, in the window. */
  frame: () => Rect
  nudge: (dx: number, dy: number) => void
}

export function useLayout(editor: SheetEditing, scroller: RefObject<HTMLDivElement | null>) {
  const page = useStore(editor.content, pageOf)
  const [seen, see] = useState<Seen>({ r1: 0, r2: 30, c1: 0, c2: 0, width: 0 })
  const rows = useStore(editor.content, () => editor.size().rows)
  const cols = useStore(editor.content, () => editor.size().cols)
  // biome-ignore lint/correctness/useExhaustiveDependencies: only the widths of the page matter
  const lefts = useMemo(() => leftsOf(page, cols), [page.widths, cols])

  const measure = useEffectEvent(() => {
    const next = seenIn(scroller.current!, lefts)
    editor.views.width = next.width
    if (!same(next, seen)) see(next)
  })
  useLayoutEffect(() => {
    const area = scroller.current!
    let height = area.clientHeight
    const watch = new ResizeObserver(() => {
      const isLower = area.clientHeight < height
      height = area.clientHeight
      measure()
      // A keyboard on the screen may have come over the cell that it writes in.
      if (isLower && editor.isTyping()) editor.views.reveal(editor.content.get().cell)
    })
    const onScroll = () => measure()
    watch.observe(area)
    area.addEventListener('scroll', onScroll, { passive: true })
    return () => {
      watch.disconnect()
      area.removeEventListener('scroll', onScroll)
    }
  }, [editor, scroller])
  // biome-ignore lint/correctness/useExhaustiveDependencies: other columns are seen when their places change
  useLayoutEffect(() => measure(), [lefts])

  const layout = useMemo<Layout>(() => {
    const origin = () => {
      const { left, top } = scroller.current!.getBoundingClientRect()
      return { left: left + HEAD_COLUMN, top: top + HEAD_ROW }
    }
    return {
      lefts,
      rows,
      frame: () => ({
        ...origin(),
        width: scroller.current!.clientWidth - HEAD_COLUMN,
        height: scroller.current!.clientHeight - HEAD_ROW,
      }),
      nudge: (left, top) => scroller.current!.scrollBy({ left, top, behavior: 'instant' }),
      cellAt({ clientX, clientY }) {
        const { left, top } = origin()
        const x = clientX - left + scroller.current!.scrollLeft
        const y = clientY - top + scroller.current!.scrollTop
        if (x < 0 || y < 0) return null
        return { col: colAt(lefts, x), row: Math.min(Math.floor(y / ROW), rows - 1) }
      },
    }
  }, [lefts, rows, scroller])
  return { page, seen, layout }
}
