/*
 * Draws what lies over the cells: the current cell with its draft, the frame of a marked range
 * with two handles, and the menu of that range. Places are worked out from the layout's lefts,
 * while the cell, the draft and the range come from the editor's stores. A drag of a handle runs
 * through holdCorner, moveRange and endRange of the editor, and the frame is drawn again from the
 * store.
 */
import { type PointerEvent, type RefObject, useLayoutEffect, useRef } from 'react'
import { useI18n } from '@/i18n/i18n'
import { withCommandKey } from '@/lib/command-key'
import { useStore } from '@/lib/store'
import { showToast } from '@/lib/toast'
import { Pressable } from '@/ui/kit/Pressable'
import { boxAt, boxOf } from '../sheet/boxes'
import type { SheetEditing } from './editor'
import css from './Grid.module.css'
import { nudgeAt } from './gestures'
import type { Way } from './selecting'
import { menuPlace, type Rect, rectOf } from './sizes'
import type { Layout } from './useLayout'

/** What is being typed is seen in its cell too. */
export function CurrentCell({ editor, lefts }: { editor: SheetEditing; lefts: readonly number[] }) {
  const cell = useStore(editor.content, now => now.cell)
  // Only null means that nothing is being typed: an empty draft still gets the typed style.
  const draft = useStore(editor.content, now => now.draft)
  return (
    <div
      className={`${css.here} ${draft === null ? '' : css.typed}`}
      data-col={cell.col}
      style={rectOf(boxAt(cell), lefts)}
    >
      {draft}
    </div>
  )
}

type Props = {
  editor: SheetEditing
  layout: Layout
  scroller: RefObject<HTMLElement | null>
  rtl: boolean
}

export function RangeFrame({ editor, layout, scroller, rtl }: Props) {
  const { range, menu } = useStore(editor.marked)
  if (!range) return null
  const box = boxOf(range)
  const frame = rectOf(box, layout.lefts)
  return (
    <>
      <div className={css.range} data-col={box.c1} data-last={box.c2} style={frame}>
        <Handle way="start" editor={editor} layout={layout} />
        <Handle way="end" editor={editor} layout={layout} />
      </div>
      {menu && <RangeMenu editor={editor} frame={frame} layout={layout} scroller={scroller} rtl={rtl} />}
    </>
  )
}

function Handle({ way, editor, layout }: { way: Way; editor: SheetEditing; layout: Layout }) {
  // Release and cancel both come here, and the flag keeps a pointer that isn't dragging a range
  // from ending one.
  const end = () => editor.marked.get().dragging && editor.endRange()
  return (
    <div
      className={`${css.handle} ${css[way]}`}
      onPointerDown={event => {
        if (event.button !== 0) return
        // With the pointer captured, its moves and its release still reach the handle after it has
        // left it.
        event.currentTarget.setPointerCapture(event.pointerId)
        editor.commit()
        editor.holdCorner(way)
      }}
      onPointerMove={(event: PointerEvent) => {
        if (!editor.marked.get().dragging) return
        const cell = layout.cellAt(event)
        // Off the cells there is no cell to move to: the range keeps its last corner, while the
        // nudge may still scroll.
        if (cell) editor.moveRange(cell)
        nudgeAt(event, layout)
      }}
      onPointerUp={end}
      onPointerCancel={end}
    />
  )
}

type MenuProps = Props & { frame: Rect }

function RangeMenu({ editor, frame, layout, scroller, rtl }: MenuProps) {
  const { text, locale, fill } = useI18n()
  const { space } = text
  const menu = useRef<HTMLDivElement>(null)
  const { left, top, width, height } = frame
  // The menu's width is known only once it is in the document, so it is placed after that and
  // before the browser paints. Scrolling moves it through its style alone, without a render.
  useLayoutEffect(() => {
    const area = scroller.current!
    const place = () => {
      const { scrollLeft, scrollTop } = area
      // Only the size of the layout's frame is kept: its corner is in window coordinates, and the
      // scroll offsets put it in those of the range.
      const view = { ...layout.frame(), left: scrollLeft, top: scrollTop }
      const at = menuPlace({ left, top, width, height }, view, menu.current!.offsetWidth)
      menu.current!.style.translate = `${at.left}px ${at.top}px`
    }
    place()
    area.addEventListener('scroll', place, { passive: true })
    return () => area.removeEventListener('scroll', place)
  }, [left, top, width, height, layout, scroller])

  const lines = editor.wholeLines()
  const { c1, r1, c2, r2 } = editor.box()
  const pasteHint = fill(space.pasteByKeys, { keys: withCommandKey('V') })
  const actions: [label: string, run: () => void, danger?: boolean][] = [
    [space.copy, () => editor.copyPressed(locale)],
    [space.cut, () => editor.copyPressed(locale, true)],
    [space.paste, () => void editor.pastePressed(() => showToast({ text: pasteHint }))],
  ]
  // Inserting adds one line before the first marked one, while deleting takes them all: with c1 =
  // 1 and c2 = 3 a column is added at 1, or the three columns 1 to 3 go.
  if (lines === 'col')
    actions.push(
      [space.colLeft, () => editor.insert('col', c1)],
      [c1 === c2 ? space.delCol : space.delCols, () => editor.removeMarked('col'), true],
    )
  if (lines === 'row')
    actions.push(
      [space.rowAbove, () => editor.insert('row', r1)],
      [r1 === r2 ? space.delRow : space.delRows, () => editor.removeMarked('row'), true],
    )
  actions.push([space.clear, editor.clear, true])
  return (
    <div ref={menu} className={css.menu} dir={rtl ? 'rtl' : 'ltr'}>
      {actions.map(([label, run, danger]) => (
        <Pressable key={label} className={`${css.action} ${danger ? css.danger : ''}`} onPress={run}>
          {label}
        </Pressable>
      ))}
    </div>
  )
}
