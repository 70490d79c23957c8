import { currentText } from '@/i18n/i18n'
import { copyText } from '@/lib/clipboard'
import { haptics } from '@/lib/haptics'
import { createStore } from '@/lib/store'
import { sheetPageName } from '../docs/kinds'
import {
  boxAt,
  boxName,
  boxOf,
  type CellBox,
  isSingle,
  type SheetSelection,
  selectionOf,
} from '../sheet/boxes'
import { addr, type CellPos, type SheetPage } from '../sheet/cells'
import { type Axis, autosum, setBold, setWidth, shift, sortRows } from '../sheet/changes'
import { clearBox, copyBox, lastClipText, pasteAt, rememberClip } from '../sheet/clip'
import { type Evaluator, evaluator } from '../sheet/evaluator'
import { A1, type OpenedSheet, pageOf, type SheetNow, settled, storedText, withPage } from './open-sheet'
import { MOST_ROWS, sizeOf } from './sizes'

/** The rectangle that is selected; while it is dragged only its frame follows. */
export type Marked = { range: SheetSelection | null; dragging: boolean; menu: boolean }

const NOTHING: Marked = { range: null, dragging: false, menu: false }

const LONGEST_NAME = 31

/** Behind a finished formula the name of another cell could only break it. */
function goesOn(beforeCaret: string) {
  const count = (sign: string) => beforeCaret.split(sign).length
  return /[=(,;:!+\-*/^&<>]\s*$/.test(beforeCaret) || count('(') > count(')')
}

export type Way = 'start' | 'end'

/** What can be done with a sheet that is on the screen. */
export function createEditor(sheet: Pick<OpenedSheet, 'content' | 'change'>) {
  const { content } = sheet
  const marked = createStore(NOTHING)
  let values: { pages: SheetNow['pages']; evaluate: Evaluator } | null = null
  /** A finger's keyboard stays open from cell to cell. */
  let byFinger = false
  /** Cells are filled one after another, so that Tab leads on and not out of the grid. */
  let filling = false

  const now = content.get
  const page = () => pageOf(now())

  function valueAt(col: number, row: number) {
    const { pages, at } = now()
    if (values?.pages !== pages) values = { pages, evaluate: evaluator(pages) }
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
    editor.type(field.value)
  }

  /** Takes the place of what is in the cell, and goes on in the field. */
  function begin(text: string) {
    editor.type(text)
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

  function pickPage(at: number) {
    commit()
    drop()
    endTyping()
    content.set({ ...now(), at, cell: A1, draft: null })
    views.reveal(A1)
  }

  const editor = {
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
    isFilling: () => filling,
    commit,
    drop,
    pickPage,

    type: (draft: string) => sheet.change({ ...now(), draft }),

    /** What the field was opened with. */
    touchedBy(finger: boolean) {
      byFinger = finger
    },

    /** From a key in the field: a keyboard's next key belongs to the next cell, a finger goes on typing. */
    confirm(dc: number, dr: number) {
      editor.move(dc, dr)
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

    bold() {
      const { col, row } = now().cell
      restyle(page => setBold(page, box(), !page.bold?.[addr(col, row)]))
    },

    sum() {
      commit()
      const formula = autosum(now().cell, valueAt)
      if (!formula) return begin('=SUM(')
      editor.type(formula)
      commit()
    },

    insert(axis: Axis, at: number) {
      rearrange(page => shift(page, axis, at, 1))
    },

    remove(axis: Axis, first: number, last = first) {
      rearrange(page => shift(page, axis, first, first - last - 1))
    },

    removeMarked(axis: Axis) {
      const { c1, r1, c2, r2 } = box()
      if (axis === 'col') editor.remove(axis, c1, c2)
      else editor.remove(axis, r1, r2)
      select(axis === 'col' ? { col: c1, row: 0 } : { col: 0, row: r1 })
    },

    sort(way: 1 | -1, locale: string) {
      commit()
      rearrange(page => sortRows(page, now().cell.col, way, valueAt, locale))
    },

    setWidth: (col: number, width: number) => restyle(page => setWidth(page, col, width)),

    clear() {
      change(page => clearBox(page, box()))
      marked.set({ ...marked.get(), menu: false })
    },

    /** Only the text; a mark stays. */
    clearCell() {
      editor.type('')
      commit()
    },

    /** The text for other programs. */
    copy(locale: string, cut = false): string {
      commit()
      const clip = copyBox(page(), box(), valueAt, locale)
      rememberClip(clip)
      haptics.tap()
      if (cut) editor.clear()
      marked.set({ ...marked.get(), menu: false })
      return clip.text
    },

    /** From a button, where no event brings the clipboard along. */
    copyPressed: (locale: string, cut = false) => void copyText(editor.copy(locale, cut)),

    paste(text: string) {
      const { c1: col, r1: row } = box()
      const target = { col, row }
      commit()
      const pasted = pasteAt(page(), target, text || lastClipText())
      if (!pasted) return
      haptics.tap()
      sheet.change({ ...withPage(now(), pasted.page), cell: target })
      const range = isSingle(pasted.box) ? null : selectionOf(pasted.box)
      marked.set({ range, dragging: false, menu: false })
    },

    async pastePressed() {
      const before = now()
      const text = await navigator.clipboard.readText().catch(() => '')
      // The browser may have asked first, and the answer may come when another cell is current or the sheet is closed.
      if (views.field && now().cell === before.cell && now().at === before.at) editor.paste(text)
    },

    addPage() {
      commit()
      const { pages } = now()
      const nameOf = (n: number) => sheetPageName(currentText(), n)
      let n = pages.length + 1
      while (pages.some(({ name }) => name === nameOf(n))) n++
      sheet.change({ ...now(), pages: [...pages, { name: nameOf(n), cells: {} }] })
      pickPage(pages.length)
    },

    renamePage: (name: string) => change(page => ({ ...page, name: name.slice(0, LONGEST_NAME) })),

    removePage(at: number) {
      drop()
      endTyping()
      const pages = now().pages.filter((_, index) => index !== at)
      if (pages.length) sheet.change({ ...now(), pages, at: 0, cell: A1, draft: null })
    },

    rename: (title: string) => sheet.change({ ...now(), title, renamed: true }),

    /** What stands in the field, which has one line. */
    fieldText: (at: SheetNow) => at.draft ?? storedText(at).replace(/[\r\n]+/g, ' '),
  }
  return editor
}

export type SheetEditing = ReturnType<typeof createEditor>
