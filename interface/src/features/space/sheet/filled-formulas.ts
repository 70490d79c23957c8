import { addr, type CellPos, type SheetPage } from './cells'
import { evaluator } from './evaluator'
import { canCompute } from './file-formula'
import { moveFormula } from './rewrite'
import { isError } from './values'

// Of a formula that was filled down or across a workbook has the text in its first cell only.

type Filled = {
  page: SheetPage
  first: CellPos & { formula: string }
  /** The other cells, with the values that the file has for them. */
  others: (CellPos & { value: string })[]
}

/** So many cells tell whether a formula works here. */
const TRIED = 20

export function filledFormulas() {
  const all: Filled[] = []

  return {
    /** Hears of the cells of a page in their order; `number` is what those of one formula have in common. */
    onPage(page: SheetPage) {
      const numbered = new Map<string, Filled>()
      return (number: string, at: CellPos, formula: string, value: string): string => {
        const known = numbered.get(number)
        if (formula) {
          const filled = { page, first: { ...at, formula }, others: [] }
          numbered.set(number, filled)
          all.push(filled)
          return formula
        }
        if (!known) return value
        const { first, others } = known
        others.push({ ...at, value })
        return moveFormula(first.formula, at.col - first.col, at.row - first.row, 'all')
      }
    },

    /** An error in a whole column would be worse than the file's values: dates, say, are texts here. */
    keepValues(pages: readonly SheetPage[]) {
      const compute = evaluator(pages)
      const failing = all.filter(({ page, first, others }) => {
        const at = pages.indexOf(page)
        const fails = ({ col, row, value }: Filled['others'][0]) =>
          !isError(value) && isError(compute(at, col, row))
        return !canCompute(first.formula) || others.slice(0, TRIED).some(fails)
      })
      for (const { page, others } of failing)
        for (const { col, row, value } of others) {
          if (value) page.cells[addr(col, row)] = value
          else delete page.cells[addr(col, row)]
        }
    },
  }
}

export type FilledFormulas = ReturnType<typeof filledFormulas>
