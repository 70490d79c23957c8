import { addr, type CellPos, type SheetPage } from './cells'
import { evaluator } from './evaluator'
import { canCompute } from './file-formula'
import { moveFormula } from './rewrite'
import { asNumber, type CellValue, isError } from './values'

// Of a formula that was filled down or across a workbook has the text in its first cell only, and of the others the
// values.

type Filled = { page: SheetPage; formula: string; first: CellPos; others: CellPos[] }

const formulaAt = ({ formula, first }: Filled, { col, row }: CellPos) =>
  moveFormula(formula, col - first.col, row - first.row, 'all')

/** So many cells tell whether a formula works here, in a column that no file uses. */
const TRIED = 20
const FREE_COLUMN = 18_277
/** A small file could ask for gigabytes. */
const MOST_LETTERS = 50_000_000

/** Dates are texts here, so what counts with them gives an error or a bare number. */
function isWorse(value: CellValue, inFile: string | undefined): boolean {
  // Some programs write formulas without their values: then there is nothing to keep.
  if (!inFile || isError(inFile)) return false
  return isError(value) || (typeof value === 'number' && asNumber(inFile) === null)
}

/** The formulas that don't give here what the file has. */
function failing(all: readonly Filled[], pages: readonly SheetPage[]): Set<Filled> {
  const copies = pages.map(page => ({ ...page, cells: { ...page.cells } }))
  const trials = all.flatMap(filled =>
    filled.others.slice(0, TRIED).map(at => ({ filled, at, page: pages.indexOf(filled.page) })),
  )
  for (const [row, { filled, at, page }] of trials.entries())
    copies[page]!.cells[addr(FREE_COLUMN, row)] = formulaAt(filled, at)
  const compute = evaluator(copies)
  const failed = trials.filter(({ filled, at, page }, row) =>
    isWorse(compute(page, FREE_COLUMN, row), filled.page.cells[addr(at.col, at.row)]),
  )
  return new Set(failed.map(({ filled }) => filled))
}

export function filledFormulas() {
  const all: Filled[] = []

  return {
    /** Hears of such cells in their order; `number` is what those of one formula have in common. */
    onPage(page: SheetPage) {
      const numbered = new Map<string, Filled>()
      return (number: string, { col, row }: CellPos, formula: string) => {
        if (!formula) return void numbered.get(number)?.others.push({ col, row })
        const filled = { page, formula, first: { col, row }, others: [] }
        numbered.set(number, filled)
        all.push(filled)
      }
    },

    /** Gives the other cells their own formula. Where it can't be computed here, the file's values stay. */
    fillIn(pages: readonly SheetPage[]) {
      const known = all.filter(({ formula, others }) => others.length && canCompute(formula))
      if (!known.length) return
      const failed = failing(known, pages)
      let letters = 0
      for (const filled of known) {
        letters += filled.formula.length * filled.others.length
        if (failed.has(filled) || letters > MOST_LETTERS) continue
        for (const at of filled.others) filled.page.cells[addr(at.col, at.row)] = formulaAt(filled, at)
      }
    },
  }
}

export type FilledFormulas = ReturnType<typeof filledFormulas>
