/*
 * Adds, renames, removes and picks the pages of a sheet. Edits of the pages go through a change of
 * the sheet, while picking one only sets the content store, as the page in front is not part of
 * what is written to the document.
 */
import { currentText } from '@/i18n/i18n'
import { cutText } from '@/lib/text/cut'
import { sheetPageName } from '../docs/kinds'
import { A1 } from './open-sheet'
import type { EditedSheet, Selecting } from './selecting'

const LONGEST_NAME = 31

/** The pages of a sheet, as its tabs change them. */
export function createPages(sheet: EditedSheet, cells: Selecting) {
  const { views, commit, drop, endTyping, change } = cells
  const { content } = sheet
  const now = content.get

  function pickPage(at: number) {
    // Must come before `at` changes, or the draft would miss the page it was typed on.
    commit()
    drop()
    endTyping()
    content.set({ ...now(), at, cell: A1, draft: null })
    views.reveal(A1)
  }

  return {
    pickPage,

    addPage() {
      commit()
      const { pages } = now()
      const nameOf = (n: number) => sheetPageName(currentText(), n)
      // Counts up until the name is free: with two pages named for 1 and 3 it starts at 3, finds
      // that taken and uses 4.
      let n = pages.length + 1
      while (pages.some(({ name }) => name === nameOf(n))) n++
      sheet.change({ ...now(), pages: [...pages, { name: nameOf(n), cells: {} }] })
      // This is the list from before the addition, so its length is the index of the new page.
      pickPage(pages.length)
    },

    renamePage: (name: string) => change(page => ({ ...page, name: cutText(name, 0, LONGEST_NAME) })),

    removePage(at: number) {
      drop()
      endTyping()
      const pages = now().pages.filter((_, index) => index !== at)
      // The only page of a sheet stays, though its range and typing have been ended by then.
      if (pages.length) sheet.change({ ...now(), pages, at: 0, cell: A1, draft: null })
    },
  }
}
