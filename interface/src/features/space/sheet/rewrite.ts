import { addr, type CellPos } from './cells'
import { englishName } from './function-names'
import { type Token, tokenize } from './tokens'

/** A token where it stands: its text, the white space before it and its neighbours. */
type Place = { token: Token; source: string; gap: string; last?: Token; lastButOne?: Token; next?: Token }

/** Puts a formula together anew from what `change` makes of each token and the white space before it. */
export function rewriteTokens(formula: string, change: (place: Place) => string): string {
  if (!formula.startsWith('=')) return formula
  const tokens = tokenize(formula)
  const parts = ['=']
  let end = 1
  for (const [index, token] of tokens.entries()) {
    const source = formula.slice(token.start, token.end)
    const gap = formula.slice(end, token.start)
    const [lastButOne, last, next] = [tokens[index - 2], tokens[index - 1], tokens[index + 1]]
    parts.push(change({ token, source, gap, lastButOne, last, next }))
    end = token.end
  }
  return parts.join('') + formula.slice(end)
}

/** A function may have a name like "LOG10", which reads as a cell. */
const isFunction = (token: Token | undefined, next: Token | undefined) =>
  next?.kind === '(' && (token?.kind === 'name' || (token?.kind === 'ref' && token.page === undefined))

/** The form in which formulas are kept: commas, English functions and cells in capitals. */
export const normalizeFormula = (text: string): string =>
  rewriteTokens(text, ({ token, source, gap, last, next }) => {
    if (token.kind === ',') return `${gap},`
    if (isFunction(last, token)) return '('
    if (isFunction(token, next)) return gap + englishName(source.toUpperCase())
    if (token.kind !== 'ref') return gap + source
    const address = source.slice(token.at - token.start)
    return (
      gap +
      source.slice(0, -address.length) +
      (/^\$?[a-z]+\d+$/.test(address) ? address.toUpperCase() : address)
    )
  })

/** Where a reference leads from now on; null when its cell is gone. */
type Remap = (col: number, row: number, colFixed: boolean, rowFixed: boolean) => CellPos | null

/** Moves the references to the formula's own page, or to all; both corners of another page's range stay or go. */
export const remapRefs = (text: string, remap: Remap, pages: 'own' | 'all' = 'own'): string =>
  rewriteTokens(text, ({ token, source, gap, last, lastButOne, next }) => {
    if (token.kind !== 'ref' || next?.kind === '(') return gap + source
    const corner = last?.kind === ':' && lastButOne?.kind === 'ref' ? lastButOne : token
    if (pages === 'own' && (token.page ?? corner.page) !== undefined) return gap + source
    const address = source.slice(token.at - token.start)
    const [colFixed, rowFixed] = [address.startsWith('$'), address.includes('$', 1)]
    const moved = remap(token.col, token.row, colFixed, rowFixed)
    if (!moved) return `${gap}#REF!`
    if (moved.col === token.col && moved.row === token.row) return gap + source
    const cell = addr(moved.col, moved.row).replace(/\d/, digit => (rowFixed ? `$${digit}` : digit))
    return gap + source.slice(0, -address.length) + (colFixed ? '$' : '') + cell
  })

/** The formula as it reads so many columns and rows further on. */
export const moveFormula = (text: string, cols: number, rows: number, pages?: 'own' | 'all'): string =>
  remapRefs(
    text,
    (col, row, colFixed, rowFixed) => {
      const place = { col: colFixed ? col : col + cols, row: rowFixed ? row : row + rows }
      return place.col < 0 || place.row < 0 ? null : place
    },
    pages,
  )

/** What becomes of a formula when rows or columns are put in at `at`, or with a delta below 0 so many go from there. */
export const shiftFormula = (text: string, axis: 'row' | 'col', at: number, delta: number): string =>
  remapRefs(text, (col, row) => {
    const place = { col, row }
    if (place[axis] < at) return place
    return place[axis] < at - delta ? null : { ...place, [axis]: place[axis] + delta }
  })
