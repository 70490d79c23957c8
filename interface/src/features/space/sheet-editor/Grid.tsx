/*
 * Draws the part of a sheet that is in sight, with its heads, the current cell and the marked
 * range on top. `useLayout` says which cells are seen and where columns begin; from that come the
 * lists of columns and rows to draw. The editor is linked in one effect: it gets the scroller and
 * a way to bring a cell into view, while presses on the cells are passed on to it. Columns and
 * cells are memoized, so that a change redraws little.
 */
import { memo, useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { useI18n } from '@/i18n/i18n'
import { worksWithoutFinger } from '@/lib/last-press'
import { useToday } from '@/lib/today'
import { addr, type CellPos, colName, type SheetPage } from '../sheet/cells'
import { isError, shownText } from '../sheet/values'
import type { SheetEditing } from './editor'
import css from './Grid.module.css'
import { watchPresses } from './gestures'
import { ColumnHead, Corner, RowHead } from './Heads'
import { pageOf } from './open-sheet'
import { CurrentCell, RangeFrame } from './RangeFrame'
import { HEAD_COLUMN, leftsOf, ROW, rectOf } from './sizes'
import { useLayout } from './useLayout'

/**
 * Both ends are included; a last before the first gives an empty list, as `range(3, 2)` does.
 */
const range = (first: number, last: number) =>
  Array.from({ length: Math.max(0, last - first + 1) }, (_, index) => first + index)

export function Grid({ editor }: { editor: SheetEditing }) {
  const today = useToday()
  const { text, locale, rtl } = useI18n()
  const scroller = useRef<HTMLDivElement>(null)
  const cells = useRef<HTMLDivElement>(null)
  const { page, seen, layout } = useLayout(editor, scroller)
  const { lefts, rows } = layout
  // The press handlers are set up once for an editor, and through this ref they still reach the
  // layout of the last render.
  const latest = useRef(layout)
  useLayoutEffect(() => {
    latest.current = layout
  })

  // Scrolls just as far as needed to show the whole cell. As an effect event it sees the current
  // `lefts` without being a reason to run the effect again.
  const reveal = useEffectEvent(({ col, row }: CellPos) => {
    // The column may only just have come to be.
    const widths = leftsOf(pageOf(editor.content.get()), Math.max(lefts.length - 1, col + 1))
    const { left, top, width, height } = rectOf({ c1: col, r1: row, c2: col, r2: row }, widths)
    const area = scroller.current!
    const view = latest.current.frame()
    // One rule for both directions. Scrolled to 100 with room for 300, a cell at 50 gives 50, one
    // at 380 with size 80 gives 160, and one wholly in sight leaves 100.
    const to = (at: number, start: number, size: number, room: number) =>
      start < at ? start : start + size > at + room ? start + size - room : at
    const next = {
      left: to(area.scrollLeft, left, width, view.width),
      top: to(area.scrollTop, top, height, view.height),
    }
    if (next.left !== area.scrollLeft || next.top !== area.scrollTop) area.scrollTo(next)
  })
  // Runs again only for another editor, and the cleanup from `watchPresses` is what it returns. By
  // the time the frame comes the grid may be gone, hence the check of the scroller inside it.
  useEffect(() => {
    const { views } = editor
    views.grid = scroller.current
    // What has grown is drawn first.
    views.reveal = cell => requestAnimationFrame(() => scroller.current && reveal(cell))
    // Where a finger isn't the means of input, arrow keys work at once; the focus must not scroll
    // the page.
    if (worksWithoutFinger()) scroller.current!.focus({ preventScroll: true })
    return watchPresses(cells.current!, {
      cellAt: point => latest.current.cellAt(point),
      frame: () => latest.current.frame(),
      nudge: (dx, dy) => latest.current.nudge(dx, dy),
      onTap: editor.tap,
      onRangeStart: editor.startRange,
      onRangeMove: editor.moveRange,
      onRangeEnd: editor.endRange,
    })
  }, [editor])

  // `lefts` has one entry more than there are columns, the last being the right edge. With 0, 100
  // and 180 there are columns 0 and 1, and the width is 180.
  const columns = range(seen.c1, Math.min(seen.c2, lefts.length - 2))
  const lines = range(seen.r1, Math.min(seen.r2, rows - 1))
  const width = lefts.at(-1)!
  return (
    <div
      ref={scroller}
      className={css.scroller}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: arrow keys move in it
      tabIndex={0}
      role="application"
      aria-label={text.space.sheets}
    >
      <div className={css.heads} style={{ width: width + HEAD_COLUMN }}>
        <Corner editor={editor} />
        {columns.map(col => (
          <ColumnHead key={col} editor={editor} scroller={scroller} col={col} left={lefts[col]!} />
        ))}
      </div>
      <div className={css.body} style={{ height: rows * ROW, width: width + HEAD_COLUMN }}>
        <div className={css.lines}>
          {lines.map(row => (
            <RowHead key={row} editor={editor} row={row} />
          ))}
        </div>
        <div className={css.cells} ref={cells}>
          {columns.map(col => (
            <Column
              key={col}
              page={page}
              today={today}
              valueAt={editor.valueAt}
              locale={locale}
              col={col}
              left={lefts[col]!}
              width={lefts[col + 1]! - lefts[col]!}
              r1={seen.r1}
              r2={Math.min(seen.r2, rows - 1)}
            />
          ))}
        </div>
        <div className={css.over}>
          <CurrentCell editor={editor} lefts={lefts} />
          <RangeFrame editor={editor} layout={layout} scroller={scroller} rtl={rtl} />
        </div>
      </div>
    </div>
  )
}

/**
 * `today` is passed but not read by the column: as a changed prop it makes `memo` draw the column
 * again on a new day.
 */
type ColumnProps = Pick<SheetEditing, 'valueAt'> & {
  page: SheetPage
  /** Some formulas count by it. */
  today: string
  locale: string
  col: number
  left: number
  width: number
  r1: number
  r2: number
}

/**
 * Takes the first and last row as numbers rather than as a list, since a new array on each render
 * would defeat `memo`.
 */
const Column = memo(({ page, valueAt, locale, col, left, width, r1, r2 }: ColumnProps) => {
  const letters = colName(col)
  // Cells are stored under their address, with rows counted from 1: row 4 of column B is `B5`.
  const stored = (row: number) => page.cells[letters + (row + 1)]
  return (
    <div className={css.column} data-col={col} style={{ left, width }}>
      {range(r1, r2).map(row => {
        const typed = stored(row)
        // Empty cells get no element. The others are placed by their row number, so gaps don't
        // shift them.
        if (!typed) return null
        const value = valueAt(col, row)
        return (
          <Cell
            key={row}
            row={row}
            text={shownText(typed, value, locale)}
            look={typeof value === 'number' ? css.number : isError(value) ? css.wrong : undefined}
            bold={page.bold?.[addr(col, row)]}
          />
        )
      })}
    </div>
  )
})

type CellProps = { row: number; text: string; look?: string; bold?: boolean }

/**
 * Its props are plain values, so a cell whose text and look stay the same is skipped when its
 * column is drawn again.
 */
const Cell = memo(({ row, text, look = '', bold }: CellProps) => (
  <span className={`${css.cell} ${look} ${bold ? css.bold : ''}`} style={{ top: row * ROW }}>
    {text}
  </span>
))
