/*
 * The heads of the grid: the corner marks the whole sheet, a row or column head marks its line,
 * and the edge of a column head can be pulled to change the width. During a pull the elements are
 * changed directly in the page; the editor learns the new width once, when the pointer is let go.
 */
import { memo, type PointerEvent, type RefObject, useRef } from 'react'
import { useI18n } from '@/i18n/i18n'
import { useStore } from '@/lib/store'
import { Pressable } from '@/ui/kit/Pressable'
import { colName } from '../sheet/cells'
import type { SheetEditing } from './editor'
import css from './Grid.module.css'
import { pageOf } from './open-sheet'
import { HEAD_COLUMN, ROW, widthOf } from './sizes'

const NARROWEST = 44
const WIDEST = 600
/**
 * Letting go of the edge can also count as a press on the head; within this time it doesn't mark
 * the column.
 */
const JUST_PULLED_MS = 300

const ofBox = (on: boolean, current: boolean) => `${on ? css.marked : ''} ${current ? css.current : ''}`

export function Corner({ editor }: { editor: SheetEditing }) {
  const { space } = useI18n().text
  return (
    <Pressable
      className={css.corner}
      focusable={false}
      accessibilityLabel={space.selectAll}
      onPress={editor.markAll}
    />
  )
}

export const RowHead = memo(({ editor, row }: { editor: SheetEditing; row: number }) => {
  const current = useStore(editor.content, now => now.cell.row === row)
  // The store only tells when to look again; the box itself is asked of the editor, and both its
  // ends count as marked.
  const marked = useStore(editor.marked, () => row >= editor.box().r1 && row <= editor.box().r2)
  return (
    <Pressable
      className={`${css.line} ${ofBox(marked || current, current)}`}
      style={{ top: row * ROW }}
      focusable={false}
      onPress={() => editor.markRow(row)}
    >
      {row + 1}
    </Pressable>
  )
})

type ColumnProps = {
  editor: SheetEditing
  scroller: RefObject<HTMLElement | null>
  col: number
  left: number
}

export const ColumnHead = memo(({ editor, scroller, col, left }: ColumnProps) => {
  const width = useStore(editor.content, now => widthOf(pageOf(now), col))
  const current = useStore(editor.content, now => now.cell.col === col)
  const marked = useStore(editor.marked, () => col >= editor.box().c1 && col <= editor.box().c2)
  const pulledAt = useRef(0)
  const grip = usePull(scroller, col, width, next => {
    // Set even when the width comes out the same, because the press after such a pull must be
    // ignored too.
    pulledAt.current = Date.now()
    if (next !== width) editor.setWidth(col, next)
  })
  return (
    <div
      className={`${css.head} ${ofBox(marked || current, current)}`}
      data-col={col}
      style={{ left: left + HEAD_COLUMN, width }}
    >
      <Pressable
        className={css.name}
        focusable={false}
        onPress={() => Date.now() - pulledAt.current < JUST_PULLED_MS || editor.markColumn(col)}
      >
        {colName(col)}
      </Pressable>
      <div className={css.grip} {...grip} />
    </div>
  )
})

/**
 * An element that covers the columns `first` to `last`, with its width from before the pull.
 */
type Part = { element: HTMLElement; first: number; last: number; width: number }

/** While the edge is pulled, columns only move: nothing is drawn again before it is let go. */
function usePull(
  scroller: RefObject<HTMLElement | null>,
  col: number,
  width: number,
  onPulled: (width: number) => void,
) {
  // Null when nothing is pulled; its `width` is the one shown last.
  const pull = useRef<{ x: number; width: number; parts: Part[] } | null>(null)

  // Pulling column 2 from 100 to 130 moves what begins behind it by 30 and widens what covers it:
  // a frame over columns 1 to 3 goes from 300 to 330. What ends before column 2 stays. Widths are
  // reckoned from the start of the pull, so steps don't add up.
  function show(next: number) {
    const by = next - width
    for (const { element, first, last, width } of pull.current!.parts) {
      if (first > col) element.style.translate = by ? `${by}px` : ''
      else if (last >= col) element.style.width = `${width + by}px`
    }
    pull.current!.width = next
  }

  function end(event: PointerEvent<HTMLElement>) {
    if (!pull.current) return
    const next = pull.current.width
    // Takes the direct changes back before the editor draws the new width, or they would be added
    // to it. `show` overwrites the pulled width, which is why that is read first.
    show(width)
    pull.current = null
    delete event.currentTarget.dataset.pulled
    onPulled(next)
  }

  return {
    onPointerDown(event: PointerEvent<HTMLElement>) {
      if (event.button !== 0) return
      // Moves keep coming to the edge even when the pointer leaves it.
      event.currentTarget.setPointerCapture(event.pointerId)
      event.currentTarget.dataset.pulled = ''
      const elements = [...scroller.current!.querySelectorAll<HTMLElement>('[data-col]')]
      const parts = elements.map(element => {
        // Without a `data-last` the element covers its one column.
        const { col, last = col } = element.dataset
        return {
          element,
          first: Number(col),
          last: Number(last),
          width: Number.parseFloat(element.style.width),
        }
      })
      pull.current = { x: event.clientX, width, parts }
    },
    onPointerMove(event: PointerEvent<HTMLElement>) {
      if (!pull.current) return
      // Measured from where the pull began: a column of 100 pulled 80 to the left would be 20
      // wide, and is shown with 44.
      const next = Math.round(width + event.clientX - pull.current.x)
      show(Math.min(Math.max(next, NARROWEST), WIDEST))
    },
    onPointerUp: end,
    onPointerCancel: end,
  }
}
