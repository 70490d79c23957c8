import { type ReactElement, use, useLayoutEffect, useRef, useState } from 'react'
import { ListSeparator } from './ListGroup'
import css from './LongGroup.module.css'
import { LongList } from './LongList'
import { ScrollerContext } from './ScrollColumn'
import { TabStop } from './TabStop'

/** Drawn at once, before the list knows how high it is. */
const FIRST_ROWS = 14

type Props<Row> = {
  rows: readonly Row[]
  /** Draws a row. */
  children: (row: Row) => ReactElement
  /** Where the separators begin. */
  inset?: number
  /** Rows without a block and separators. */
  bare?: boolean
}

/** How far below the start of what scrolls the list begins; other blocks above it come, go and grow. */
function useStart() {
  const box = useRef<HTMLDivElement>(null)
  const scroller = use(ScrollerContext)
  const [start, setStart] = useState(0)
  const [, lookAgain] = useState(false)
  useLayoutEffect(() => {
    const area = scroller?.current
    // What scrolls gets its ref only after the first layout of what it holds.
    if (!area) return lookAgain(scroller !== null)
    const measure = () => {
      const way = box.current!.getBoundingClientRect().top - area.getBoundingClientRect().top
      setStart(Math.round(way + area.scrollTop))
    }
    const watch = new ResizeObserver(measure)
    for (const block of area.children) if (!block.contains(box.current)) watch.observe(block)
    measure()
    return () => watch.disconnect()
  })
  return { box, scroller, start }
}

/** A `ListGroup` for rows by the thousand. It stands in a `Screen` or in the form of a sheet. */
export function LongGroup<Row extends { id: string }>({ rows, children, inset, bare }: Props<Row>) {
  const { box, scroller, start } = useStart()
  const last = rows.length - 1
  return (
    <TabStop ref={box} data-long>
      <LongList
        data={rows}
        keyOf={row => row.id}
        ssrCount={FIRST_ROWS}
        scrollRef={scroller ?? undefined}
        startMargin={start}
      >
        {(row, i) => (
          <div
            key={row.id}
            className={bare ? undefined : css.row}
            data-first={i === 0 || undefined}
            data-last={i === last || undefined}
          >
            {i > 0 && !bare && <ListSeparator inset={inset} />}
            {children(row)}
          </div>
        )}
      </LongList>
    </TabStop>
  )
}
