import { currentLocale, currentText } from '@/i18n/i18n'
import { sheetPageName } from '../docs/kinds'
import { keeperOf, type Opened } from '../keeping'
import { addr, type CellPos, type SheetPage } from '../sheet/cells'
import { setCell } from '../sheet/changes'
import { readTyped, thousandsSign } from '../sheet/typed-number'

export type SheetNow = {
  title: string
  /** Without it the name stays as the list has it: another tab may have changed it. */
  renamed?: boolean
  pages: readonly SheetPage[]
  /** The page in front, and its current cell. */
  at: number
  cell: CellPos
  /** What was typed into the field for that cell and isn't in it yet. */
  draft: string | null
}

export const A1: CellPos = { col: 0, row: 0 }

export const pageOf = ({ pages, at }: SheetNow): SheetPage => pages[at]!

export const storedText = (now: SheetNow) => pageOf(now).cells[addr(now.cell.col, now.cell.row)] ?? ''

export const withPage = (now: SheetNow, page: SheetPage): SheetNow =>
  page === pageOf(now) ? now : { ...now, pages: now.pages.with(now.at, page) }

/** With the draft in its cell. */
export function settled(now: SheetNow): SheetNow {
  if (now.draft === null) return now
  const typed = readTyped(now.draft, thousandsSign(currentLocale()))
  return { ...withPage(now, setCell(pageOf(now), now.cell, typed)), draft: null }
}

export const openSheet = keeperOf<SheetNow, object>({
  read(doc, title) {
    const name = sheetPageName(currentText(), 1)
    const pages = doc?.kind === 'sheet' && doc.pages.length ? doc.pages : [{ name, cells: {} }]
    return { title, pages, at: 0, cell: A1, draft: null }
  },
  follow(now, doc) {
    if (doc.kind !== 'sheet' || !doc.pages.length) return now
    const { pages } = doc
    if (now.at >= pages.length) return { ...now, pages, at: 0, cell: A1, draft: null }
    const next = { ...now, pages }
    // What was typed here is saved already; whatever else the cell has now came later.
    return settled(next).pages === pages ? next : { ...next, draft: null }
  },
  // Typing that nobody has confirmed counts.
  write: now => ({
    doc: { kind: 'sheet', pages: settled(now).pages },
    ...(now.renamed && { title: now.title }),
  }),
})

export type OpenedSheet = Opened<SheetNow, object>
