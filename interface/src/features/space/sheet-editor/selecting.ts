import { currentLocale } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import { createStore } from '@/lib/store'
import { today } from '@/lib/today'
import { boxAt, boxName, boxOf, type CellBox, type SheetSelection, selectionOf } from '../sheet/boxes'
import { addr, type CellPos, type SheetPage } from '../sheet/cells'
import type { Axis } from '../sheet/changes'
import { type Evaluator, evaluator } from '../sheet/evaluator'
import { thousandsSign, toType } from '../sheet/typed-number'
import { type OpenedSheet, pageOf, type SheetNow, settled, storedText, withPage } from './open-sheet'
import { MOST_ROWS, sizeOf } from './sizes'

/** The rectangle that is selected; while it is dragged only its frame follows. */
export type Marked = { range: SheetSelection | null; dragging: boolean; menu: boolean }

const NOTHING: Marked = { range: null, dragging: false, menu: false }

/** Behind a finished formula the name of another cell could only break it. */
function goesOn(beforeCaret: string) {
  const count = (sign: string) => beforeCaret.split(sign).length
  return /[=(,;:!+\-*/^&<>]\s*$/.test(beforeCaret) || count('(') > count(')')
}

export type Way = 'start' | 'end'

export type EditedSheet = Pick<OpenedSheet, 'content' | 'change'>

/** Where one is in a sheet: the current cell, what is typed into it, and what is selected. */
export function createSelecting(sheet: EditedSheet) {
  const { content } = sheet
  const marked = createStore(NOTHING)
  let values: { pages: SheetNow['pages']; day: string; evaluate: Evaluator } | null = null
  /** A finger's keyboard stays open from cell to cell. */
  let byFinger = false
  /** Cells are filled one after another: Tab and Enter lead on, not out of the grid or into the cell. */
  let filling = false

  const now = content.get
  const page = () => pageOf(now())

  function valueAt(col: number, row: number) {
    const { pages, at } = now()
    const day = today()
    if (values?.pages !== pages || values.day !== day) values = { pages, day, evaluate: evaluator(pages) }
    return values.evaluate(at, col, row)
  }

  /** Where keys go: the field for the text, and the grid for everything else. */
  const views = {
    field: null as HTMLInputElement | null,
    grid: null as HTMLElement | null,
    width: 0,
    reveal: (_: CellPos) => {},
  }

  const isTyping = () => views.field !== null && document.activeElement === views.field
  const leaveField = () => views.grid?.focus({ preventScroll: true })
  /** The next character belongs to another text than the last one. */
  function endTyping() {
    if (isTyping() && !byFinger) leaveField()
  }

  function editText(how: 'goOn' | 'replace' = 'goOn') {
    const { field } = views
    if (!field) return
    field.focus()
    field.setSelectionRange(how === 'replace' ? 0 : field.value.length, field.value.length)
  }

  const size = () => sizeOf(page(), now().cell, views.width)

  function commit() {
    const next = settled(now())
    if (next.pages !== now().pages) sheet.change(next)
    else content.set(next)
  }

  /** What is being typed goes on. */
  const restyle = (make: (page: SheetPage) => SheetPage) => sheet.change(withPage(now(), make(page())))

  /** Changes the page in front; whatever was typed is in its cell before. */
  function change(make: (page: SheetPage) => SheetPage) {
    commit()
    restyle(make)
  }

  /** The same where other cells may take the place of the current one. */
  function rearrange(make: (page: SheetPage) => SheetPage) {
    change(make)
    drop()
    endTyping()
  }

  function select(cell: CellPos) {
    content.set({ ...now(), cell, draft: null })
    views.reveal(cell)
  }

  function drop() {
    filling = false
    marked.set(NOTHING)
  }

  const box = (): CellBox => {
    const { range } = marked.get()
    return range ? boxOf(range) : boxAt(now().cell)
  }

  /** Whether a press on a cell adds its name to what is being typed. */
  function takesNames() {
    const { draft } = now()
    if (!isTyping() || !draft?.startsWith('=')) return false
    return goesOn(draft.slice(0, views.field!.selectionStart ?? draft.length))
  }

  function insertName(name: string) {
    const field = views.field!
    field.setRangeText(name, field.selectionStart ?? 0, field.selectionEnd ?? 0, 'end')
    acts.type(field.value)
  }

  /** Takes the place of what is in the cell, and goes on in the field. */
  function begin(text: string) {
    acts.type(text)
    editText()
  }

  function mark(range: CellBox) {
    commit()
    if (isTyping()) leaveField()
    haptics.select()
    select({ col: range.c1, row: range.r1 })
    marked.set({ range: selectionOf(range), dragging: false, menu: true })
  }

  /** Whole rows or columns are selected, and not the whole grid. */
  function wholeLines(): Axis | null {
    const { c1, r1, c2, r2 } = box()
    const { rows, cols } = size()
    const [allRows, allCols] = [r1 === 0 && r2 >= rows - 1, c1 === 0 && c2 >= cols - 1]
    return allRows === allCols ? null : allRows ? 'col' : 'row'
  }

  const acts = {
    content,
    marked,
    views,
    valueAt,
    size,
    box,
    wholeLines,
    editText,
    leaveField,
    isTyping,
    isFilling: () => filling && !marked.get().range,
    commit,
    drop,
    endTyping,
    select,
    begin,
    page,
    restyle,
    change,
    rearrange,

    type: (draft: string) => sheet.change({ ...now(), draft }),

    /** What the field was opened with. */
    touchedBy(finger: boolean) {
      byFinger = finger
    },

    /** From a key in the field: a keyboard's next key belongs to the next cell, a finger goes on typing. */
    confirm(dc: number, dr: number) {
      acts.move(dc, dr)
      filling = true
      endTyping()
    },

    move(dc: number, dr: number) {
      commit()
      drop()
      const { col, row } = now().cell
      select({ col: Math.max(col + dc, 0), row: Math.min(Math.max(row + dr, 0), MOST_ROWS - 1) })
    },

    /** Draws the range out from the current cell. */
    extend(dc: number, dr: number) {
      commit()
      const { anchor, focus } = marked.get().range ?? { anchor: now().cell, focus: now().cell }
      const { rows, cols } = size()
      const next = {
        col: Math.min(Math.max(focus.col + dc, 0), cols - 1),
        row: Math.min(Math.max(focus.row + dr, 0), rows - 1),
      }
      marked.set({ range: { anchor, focus: next }, dragging: false, menu: true })
      views.reveal(next)
    },

    tap(cell: CellPos, finger: boolean) {
      drop()
      const isCurrent = cell.col === now().cell.col && cell.row === now().cell.row
      if (!isCurrent && takesNames()) return insertName(addr(cell.col, cell.row))
      if (isCurrent) {
        byFinger = finger
        return isTyping() ? undefined : editText()
      }
      commit()
      haptics.select()
      select(cell)
      if (!(finger && isTyping())) leaveField()
    },

    startRange(cell: CellPos) {
      if (!takesNames()) {
        commit()
        content.set({ ...now(), cell, draft: null })
        if (isTyping()) leaveField()
      }
      marked.set({ range: { anchor: cell, focus: cell }, dragging: true, menu: false })
    },
    moveRange(focus: CellPos) {
      const { range } = marked.get()
      if (!range || (range.focus.col === focus.col && range.focus.row === focus.row)) return
      marked.set({ range: { ...range, focus }, dragging: true, menu: false })
    },
    endRange() {
      const { range } = marked.get()
      if (!range) return
      if (!takesNames()) return marked.set({ range, dragging: false, menu: true })
      drop()
      insertName(boxName(boxOf(range)))
    },
    /** The corner opposite to the one that is pulled stays. */
    holdCorner(way: Way) {
      const { c1, r1, c2, r2 } = box()
      haptics.select()
      const [first, last] = [
        { col: c1, row: r1 },
        { col: c2, row: r2 },
      ]
      const range = way === 'start' ? { anchor: last, focus: first } : { anchor: first, focus: last }
      marked.set({ range, dragging: true, menu: false })
    },

    markAll() {
      const { rows, cols } = size()
      mark({ c1: 0, r1: 0, c2: cols - 1, r2: rows - 1 })
    },
    markColumn: (col: number) => mark({ c1: col, r1: 0, c2: col, r2: size().rows - 1 }),
    markRow: (row: number) => mark({ c1: 0, r1: row, c2: size().cols - 1, r2: row }),

    rename: (title: string) => sheet.change({ ...now(), title, renamed: true }),

    /** What stands in the field, which has one line. */
    fieldText: (at: SheetNow) =>
      at.draft ?? toType(storedText(at), thousandsSign(currentLocale())).replace(/[\r\n]+/g, ' '),
  }
  return acts
}

export type Selecting = ReturnType<typeof createSelecting>
