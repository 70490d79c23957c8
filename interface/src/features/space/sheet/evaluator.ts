import { eachCell, type SheetPage } from './cells'
import { FUNCTIONS, type Scope } from './functions'
import { type FormulaNode, parseFormula } from './parse'
import type { Operator } from './tokens'
import {
  asNumber,
  type CellValue,
  compare,
  ERR,
  isError,
  plainText,
  Raised,
  raise,
  toNumber,
  toText,
} from './values'

export type Evaluator = (page: number, col: number, row: number) => CellValue

/** What the cells of a column hold and what is known of their values, by row. */
type Column = { texts: string[]; values: (CellValue | typeof UNDER_WAY | undefined)[] }

type Page = { columns: Column[]; scope: Scope }

type Waiting = { page: number; column: Column; row: number; tree: FormulaNode }

const LARGEST_RANGE = 100_000
const UNDER_WAY = Symbol('under way')
/** Terms within terms, over all cells that wait for one another; a browser's stack takes eight times as many. */
const DEEPEST = 200
/** Stands for any value while a computation is broken off: no function stumbles over it. */
const NOTHING = 1

function columnsOf(cells: SheetPage['cells']): Column[] {
  const columns: Column[] = []
  eachCell(cells, (col, row, text) => {
    if (!text) return
    columns[col] ??= { texts: [], values: [] }
    columns[col].texts[row] = text
  })
  return columns
}

function calculate(op: Operator, a: CellValue, b: CellValue): CellValue {
  if (isError(a)) raise(a)
  if (isError(b)) raise(b)
  switch (op) {
    case '&':
      return toText(a) + toText(b)
    case '+':
      return toNumber(a) + toNumber(b)
    case '-':
      return toNumber(a) - toNumber(b)
    case '*':
      return toNumber(a) * toNumber(b)
    case '^':
      return toNumber(a) ** toNumber(b)
    case '/': {
      const [dividend, divisor] = [toNumber(a), toNumber(b)]
      return divisor === 0 ? raise(ERR.div) : dividend / divisor
    }
    default:
      return typeof a === 'number' && typeof b === 'number'
        ? compare(op, a, b)
        : compare(op, plainText(a).toLowerCase(), plainText(b).toLowerCase())
  }
}

/** Computes a cell when it is asked for, and keeps its value: make a new one whenever a page has changed. */
export function evaluator(sheets: readonly Pick<SheetPage, 'name' | 'cells'>[]): Evaluator {
  const pages: Page[] = []
  const named = new Map<string, number>()
  /** The cells that wait for one another, the first asked for first. */
  const waiting: Waiting[] = []
  let depth = 0
  /** A cell lay too deep: nothing that is computed now will be kept. An exception would cost far more. */
  let brokenOff = false

  function pageAt(page: number): Page {
    pages[page] ??= {
      columns: columnsOf(sheets[page]?.cells ?? {}),
      scope: {
        value: node => nodeValue(node, page),
        eachCell({ sheet, c1, r1, c2, r2 }, visit) {
          if ((c2 - c1 + 1) * (r2 - r1 + 1) > LARGEST_RANGE) raise(ERR.ref)
          const target = pageNamed(sheet, page)
          const columns: (Column | undefined)[] = []
          for (let col = c1; col <= c2; col++) columns.push(pageAt(target).columns[col])
          for (let row = r1; row <= r2 && !brokenOff; row++)
            for (const column of columns) visit(column ? cellValue(target, column, row) : '')
        },
      },
    }
    return pages[page]
  }

  function pageNamed(name: string | undefined, current: number): number {
    if (name === undefined) return current
    let page = named.get(name)
    if (page === undefined) {
      const wanted = name.toLowerCase()
      page = sheets.findIndex(sheet => sheet.name.toLowerCase() === wanted)
      named.set(name, page)
    }
    return page < 0 ? raise(ERR.ref) : page
  }

  function valueAt(page: number, col: number, row: number): CellValue {
    const column = pageAt(page).columns[col]
    return column ? cellValue(page, column, row) : ''
  }

  function cellValue(page: number, column: Column, row: number): CellValue {
    const known = column.values[row]
    if (known === UNDER_WAY) return ERR.circ
    if (known !== undefined) return known
    const text = column.texts[row]
    if (text === undefined) return ''
    if (!text.startsWith('=')) {
      const value = asNumber(text) ?? text
      column.values[row] = value
      return value
    }
    const tree = parseFormula(text)
    if (typeof tree === 'string') {
      column.values[row] = tree
      return tree
    }
    if (brokenOff) return NOTHING
    column.values[row] = UNDER_WAY
    waiting.push({ page, column, row, tree })
    brokenOff = depth > DEEPEST
    return brokenOff ? NOTHING : computeLast()
  }

  function computeLast(): CellValue {
    const { page, column, row, tree } = waiting.at(-1)!
    const value = formulaValue(tree, page)
    if (brokenOff) return NOTHING
    column.values[row] = value
    waiting.pop()
    return value
  }

  function formulaValue(tree: FormulaNode, page: number): CellValue {
    const before = depth
    try {
      const value = nodeValue(tree, page)
      return typeof value === 'number' && !Number.isFinite(value) ? ERR.div : value
    } catch (reason) {
      depth = before
      return reason instanceof Raised ? reason.error : ERR.value
    }
  }

  function nodeValue(node: FormulaNode, page: number): CellValue {
    if (brokenOff) return NOTHING
    depth++
    const value = termValue(node, page)
    depth--
    return value
  }

  function termValue(node: FormulaNode, page: number): CellValue {
    switch (node.kind) {
      case 'ref':
        return valueAt(pageNamed(node.sheet, page), node.col, node.row)
      case 'range':
        return valueAt(pageNamed(node.sheet, page), node.c1, node.r1)
      case 'un': {
        const number = toNumber(nodeValue(node.a, page))
        return node.op === '-' ? -number : number
      }
      case 'bin':
        return calculate(node.op, nodeValue(node.a, page), nodeValue(node.b, page))
      case 'call':
        return Object.hasOwn(FUNCTIONS, node.name)
          ? FUNCTIONS[node.name]!(node.args, pageAt(page).scope)
          : raise(ERR.name)
      default:
        return node.v
    }
  }

  return (page, col, row) => {
    const value = valueAt(page, col, row)
    if (!brokenOff) return value
    // The deepest cell first, on an empty stack; those that wait for it then begin anew.
    while (waiting.length) {
      brokenOff = false
      computeLast()
    }
    return valueAt(page, col, row)
  }
}
