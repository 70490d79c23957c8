import { type CellPos, parseAddr } from './cells'
import { truthOf } from './function-names'
import { FUNCTIONS } from './functions'
import { type FormulaNode, parseFormula } from './parse'
import { normalizeFormula, rewriteTokens } from './rewrite'
import { tokenize } from './tokens'
import { ERR } from './values'

/** Functions that other programs know only with this prefix. */
const NEW_FUNCTIONS = new Set(['CONCAT'])
const PREFIX = '_xlfn.'

/** How many arguments other programs take, where that is fewer or more than here. */
const ARGUMENTS: Record<string, [least: number, most: number]> = {
  IF: [2, 3],
  NOT: [1, 1],
  ROUND: [1, 2],
  ABS: [1, 1],
  LEN: [1, 1],
  UPPER: [1, 1],
  LOWER: [1, 1],
  TODAY: [0, 0],
  SUMIF: [2, 3],
  COUNTIF: [2, 2],
}
const ANY_NUMBER = [1, 255] as const
/** Other programs read no longer formula. */
const LONGEST = 8192

type Call = FormulaNode & { kind: 'call' }

function everyCall(node: FormulaNode, fits: (call: Call) => boolean): boolean {
  if (node.kind === 'un') return everyCall(node.a, fits)
  if (node.kind === 'bin') return everyCall(node.a, fits) && everyCall(node.b, fits)
  return node.kind !== 'call' || (fits(node) && node.args.every(argument => everyCall(argument, fits)))
}

const isKnown = ({ name }: Call) => Object.hasOwn(FUNCTIONS, name)

function countFits(call: Call): boolean {
  const [least, most] = ARGUMENTS[call.name] ?? (isKnown(call) ? ANY_NUMBER : [0, 255])
  return call.args.length >= least && call.args.length <= most
}

/** Whether all of it is known here; otherwise it would only show an error. */
export function canCompute(formula: string): boolean {
  const tree = formula.length > LONGEST ? ERR.name : parseFormula(formula)
  return typeof tree !== 'string' && everyCall(tree, isKnown)
}

const needsQuotes = (name: string) =>
  !/^[\p{L}_][\p{L}\d_]*$/u.test(name) || parseAddr(name) !== null || /^(r\d*)?(c\d*)?$/i.test(name)

/** Other programs have no cells beyond XFD1048576. */
export const fitsFile = ({ col, row }: CellPos): boolean => col < 16_384 && row >= 0 && row < 1_048_576

const inFile = (name: string) => (needsQuotes(name) ? `'${name.replaceAll("'", "''")}'` : name)

/** The formula after pages have got new names, given by the old ones in lower case. */
export const renamePages = (formula: string, names: ReadonlyMap<string, string>): string =>
  rewriteTokens(formula, ({ token, source, gap }) => {
    const name = token.kind === 'ref' && token.page !== undefined && names.get(token.page.toLowerCase())
    return gap + (name && name !== token.page ? `'${name}'!${source.slice(token.at - token.start)}` : source)
  })

/**
 * As workbook files hold a formula, without "=". Null for one that other programs can't read or would call
 * damaged; `pages` are the names of all pages in lower case.
 */
export function toFileFormula(formula: string, pages: ReadonlySet<string>): string | null {
  const stored = normalizeFormula(formula)
  if (stored.length > LONGEST) return null
  const tree = parseFormula(stored)
  if (typeof tree === 'string' || !everyCall(tree, countFits)) return null
  const readable = tokenize(stored).every(token => {
    if (token.kind === 'text') return token.closed
    return token.kind !== 'ref' || (fitsFile(token) && (!token.page || pages.has(token.page.toLowerCase())))
  })
  if (!readable) return null
  /** Of each bracket that is open: whether it holds the one argument of a ROUND. Others want the second one too. */
  const rounding: boolean[] = []
  const written = rewriteTokens(stored, ({ token, source, gap, last, next }) => {
    if (token.kind === '(') rounding.push(last?.kind === 'name' && last.name === 'ROUND')
    if (token.kind === ',') rounding[rounding.length - 1] = false
    if (token.kind === ')' && rounding.pop()) return `${gap},0)`
    if (token.kind === 'name') {
      const truth = truthOf(token.name)
      if (truth !== undefined) return gap + String(truth).toUpperCase()
      const prefix = next?.kind === '(' && NEW_FUNCTIONS.has(token.name) ? PREFIX : ''
      return gap + prefix + source.replace(/^_XLFN\./, PREFIX)
    }
    if (token.kind !== 'ref' || token.page === undefined) return gap + source
    const address = source.slice(token.at - token.start)
    return gap + (last?.kind === ':' ? address : `${inFile(token.page)}!${address}`)
  })
  return written.slice(1)
}

export function fromFileFormula(text: string): string {
  let quoteEnd = -1
  const formula = text.replace(/"[^"]*"?|'[^']*'?|_xlfn\.(?=CONCAT\()/g, (piece, start: number) => {
    if (piece === PREFIX) return ''
    if (!piece.startsWith("'")) return piece
    const doubled = start === quoteEnd
    quoteEnd = start + piece.length
    return doubled ? piece.slice(1) : piece
  })
  return `=${formula}`
}
