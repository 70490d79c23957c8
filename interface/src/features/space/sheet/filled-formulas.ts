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

/** So many cells of a formula are tried, in a column that no file uses. */
const TRIED = 1000
const FREE_COLUMN = 18_277
/** A small file could ask for gigabytes. */
const MOST_LETTERS = 50_000_000

/** Dates are texts here, so what counts with them gives an error or a bare number. */
function isWorse(value: CellValue, inFile = ''): boolean {
  if (isError(inFile)) return false
  return isError(value) || (typeof value === 'number' && asNumber(inFile) === null)
}

/** The cells whose formula doesn't give here what the file has: all of a formula where that is so for most. */
function failing(all: readonly Filled[], pages: readonly SheetPage[]): Set<CellPos> {
  const copies = pages.map(page => ({ ...page, cells: { ...page.cells } }))
  const trials = all.map(filled => {
    const inFile = ({ col, row }: CellPos) => filled.page.cells[addr(col, row)]
    const tried = filled.others.filter(inFile).slice(0, TRIED)
    return { filled, inFile, tried, page: pages.indexOf(filled.page) }
  })
  let row = 0
  for (const { filled, tried, page } of trials)
    for (const at of tried) copies[page]!.cells[addr(FREE_COLUMN, row++)] = formulaAt(filled, at)
  const compute = evaluator(copies)
  row = 0
  const failed = trials.flatMap(({ filled, inFile, tried, page }) => {
    const worse = tried.filter(at => isWorse(compute(page, FREE_COLUMN, row++), inFile(at)))
    return worse.length * 2 > tried.length ? filled.others : worse
  })
  return new Set(failed)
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
        if (letters > MOST_LETTERS) continue
        for (const at of filled.others)
          if (!failed.has(at)) filled.page.cells[addr(at.col, at.row)] = formulaAt(filled, at)
      }
    },
  }
}

export type FilledFormulas = ReturnType<typeof filledFormulas>
