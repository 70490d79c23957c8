import { currentLocale } from '@/i18n/i18n'
import { copyText } from '@/lib/clipboard'
import { haptics } from '@/lib/haptics'
import { isSingle, selectionOf } from '../sheet/boxes'
import { addr } from '../sheet/cells'
import { type Axis, autosum, setBold, setWidth, shift, sortRows } from '../sheet/changes'
import { clearBox, copyBox, lastClipText, pasteAt, rememberClip } from '../sheet/clip'
import { withPage } from './open-sheet'
import type { EditedSheet, Selecting } from './selecting'

/** What one does to the selected cells. */
export function createChanging(sheet: EditedSheet, cells: Selecting) {
  const { marked, views, valueAt, box, page, commit, select, begin, restyle, change, rearrange } = cells
  const now = sheet.content.get

  const acts = {
    bold() {
      const { col, row } = now().cell
      restyle(page => setBold(page, box(), !page.bold?.[addr(col, row)]))
    },

    sum() {
      commit()
      const formula = autosum(now().cell, valueAt)
      if (!formula) return begin('=SUM(')
      cells.type(formula)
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
      if (axis === 'col') acts.remove(axis, c1, c2)
      else acts.remove(axis, r1, r2)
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
      cells.type('')
      commit()
    },

    /** The text for other programs. */
    copy(locale: string, cut = false): string {
      commit()
      const clip = copyBox(page(), box(), valueAt, locale)
      rememberClip(clip)
      haptics.tap()
      if (cut) acts.clear()
      marked.set({ ...marked.get(), menu: false })
      return clip.text
    },

    /** From a button, where no event brings the clipboard along. */
    copyPressed: (locale: string, cut = false) => void copyText(acts.copy(locale, cut)),

    paste(text: string) {
      const { c1: col, r1: row } = box()
      const target = { col, row }
      commit()
      const pasted = pasteAt(page(), target, text || lastClipText(), currentLocale())
      if (!pasted) return
      haptics.tap()
      sheet.change({ ...withPage(now(), pasted.page), cell: target })
      const range = isSingle(pasted.box) ? null : selectionOf(pasted.box)
      marked.set({ range, dragging: false, menu: false })
    },

    /** `byKeys` tells that only a paste by keys is let at what was copied elsewhere. */
    async pastePressed(byKeys: () => void) {
      const before = now()
      const text = await navigator.clipboard.readText().catch(() => null)
      // The browser may have asked first, and the answer may come when another cell is current or the sheet is closed.
      if (!views.field || now().cell !== before.cell || now().at !== before.at) return
      if (text === null && !lastClipText()) byKeys()
      else acts.paste(text ?? '')
    },
  }
  return acts
}
