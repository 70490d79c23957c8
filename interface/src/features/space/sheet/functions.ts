/*
 * Holds the table of spreadsheet functions, keyed by English name. An entry gets its arguments as
 * uncomputed nodes and asks the scope for their values, so IF can leave the other branch alone.
 * Sums, extremes and averages go through eachNumber, which skips text inside ranges but converts
 * what stands alone. Counting, logic and joining work on the flat list from valuesOf. Errors met
 * on the way are raised as exceptions, not returned.
 */
import type { FormulaNode, RangeNode } from './parse'
import {
  asNumber,
  type CellValue,
  type Comparison,
  compare,
  ERR,
  isError,
  plainText,
  raise,
  toNumber,
  toText,
  toTruth,
} from './values'

/** What a function may ask of the sheet; it alone decides which arguments are computed. */
export type Scope = {
  value(node: FormulaNode): CellValue
  /** Row by row. */
  eachCell(range: RangeNode, visit: (value: CellValue) => void): void
}

type SheetFunction = (args: readonly FormulaNode[], scope: Scope) => CellValue

const DAY = 86_400_000
/** From 30 December 1899, day 0, to the first of 1970. */
const DAYS_BEFORE_1970 = 25_569

const argument = (args: readonly FormulaNode[], index: number, scope: Scope): CellValue =>
  args[index] ? scope.value(args[index]) : ''

/**
 * Flattens ranges in argument order, and the order has to stay stable: SUMIF pairs two such lists
 * by index.
 */
function valuesOf(args: readonly FormulaNode[], scope: Scope): CellValue[] {
  const values: CellValue[] = []
  for (const node of args) {
    if (node.kind === 'range') scope.eachCell(node, value => values.push(value))
    else values.push(scope.value(node))
  }
  return values
}

/** In a range only numbers count; what stands alone must be one. */
function eachNumber(args: readonly FormulaNode[], scope: Scope, visit: (value: number) => void): void {
  for (const node of args) {
    if (node.kind === 'range')
      scope.eachCell(node, value => {
        if (typeof value === 'number') visit(value)
        else if (isError(value)) raise(value)
      })
    else visit(toNumber(scope.value(node)))
  }
}

function numbersOf(args: readonly FormulaNode[], scope: Scope): number[] {
  const numbers: number[] = []
  eachNumber(args, scope, value => numbers.push(value))
  return numbers
}

/**
 * `result` starts anew on each call of the function. With no numbers at all the start itself is
 * the answer: 0 for SUM, 1 for PRODUCT.
 */
function fold(start: number, join: (sofar: number, value: number) => number): SheetFunction {
  return (args, scope) => {
    let result = start
    eachNumber(args, scope, value => {
      result = join(result, value)
    })
    return result
  }
}

const furthest =
  (pick: (a: number, b: number) => number): SheetFunction =>
  (args, scope) => {
    const numbers = numbersOf(args, scope)
    // The wrapper drops the index and array that reduce also passes: Math.min(5, 7, 1, [5, 7])
    // would be NaN.
    return numbers.length ? numbers.reduce((a, b) => pick(a, b)) : 0
  }

/** Reads ">=5" or "apples", and tells which values fit. */
function criterion(text: string): (value: CellValue) => boolean {
  // The two-character signs come first, or ">=5" would be split into ">" and "=5".
  const sign = /^(<=|>=|<>|<|>|=)/.exec(text)?.[0] ?? ''
  const comparison = (sign || '=') as Comparison
  const operand = text.slice(sign.length)
  const number = asNumber(operand)
  const word = operand.toLowerCase()
  return value => {
    // Numbers are compared only when both sides read as numbers; otherwise both are compared as
    // text, regardless of case.
    const tested = number === null ? null : typeof value === 'number' ? value : asNumber(plainText(value))
    return number === null || tested === null
      ? compare(comparison, plainText(value).toLowerCase(), word)
      : compare(comparison, tested, number)
  }
}

function matching(args: readonly FormulaNode[], scope: Scope): { values: CellValue[]; fits: boolean[] } {
  const values = valuesOf(args.slice(0, 1), scope)
  return { values, fits: values.map(criterion(plainText(argument(args, 1, scope)))) }
}

const joined: SheetFunction = (args, scope) => valuesOf(args, scope).map(toText).join('')

export const FUNCTIONS: Record<string, SheetFunction> = {
  SUM: fold(0, (sum, value) => sum + value),
  PRODUCT: fold(1, (product, value) => product * value),
  AVERAGE(args, scope) {
    const numbers = numbersOf(args, scope)
    return numbers.length ? numbers.reduce((sum, value) => sum + value, 0) / numbers.length : raise(ERR.div)
  },
  MEDIAN(args, scope) {
    const numbers = numbersOf(args, scope).sort((a, b) => a - b)
    // Of 5 sorted numbers this is index 2, the middle; of 4 it is also index 2, averaged with
    // index 1 below. An empty list has nothing there and raises the error.
    const upper = numbers[numbers.length >> 1] ?? raise(ERR.value)
    return numbers.length % 2 ? upper : (numbers[numbers.length / 2 - 1]! + upper) / 2
  },
  MIN: furthest(Math.min),
  MAX: furthest(Math.max),
  COUNT: (args, scope) => valuesOf(args, scope).filter(value => typeof value === 'number').length,
  COUNTA: (args, scope) => valuesOf(args, scope).filter(value => value !== '').length,
  IF(args, scope) {
    // The branch doubles as the argument's index. A branch that isn't given yields the condition
    // itself, true or false.
    const branch = toTruth(argument(args, 0, scope)) ? 1 : 2
    return args[branch] ? scope.value(args[branch]) : branch === 1
  },
  // All values are gathered before the first is tested, so an early false doesn't spare the later
  // arguments.
  AND: (args, scope) => valuesOf(args, scope).every(toTruth),
  OR: (args, scope) => valuesOf(args, scope).some(toTruth),
  NOT: (args, scope) => !toTruth(argument(args, 0, scope)),
  ROUND(args, scope) {
    // A negative count rounds before the point: for 1234 and -2 the power is 0.01, 12.34 becomes
    // 12, and the result 1200.
    const power = 10 ** toNumber(argument(args, 1, scope))
    return Math.round(toNumber(argument(args, 0, scope)) * power) / power
  },
  ABS: (args, scope) => Math.abs(toNumber(argument(args, 0, scope))),
  CONCAT: joined,
  CONCATENATE: joined,
  LEN: (args, scope) => toText(argument(args, 0, scope)).length,
  UPPER: (args, scope) => toText(argument(args, 0, scope)).toUpperCase(),
  LOWER: (args, scope) => toText(argument(args, 0, scope)).toLowerCase(),
  TODAY() {
    const now = new Date()
    // The local calendar date is taken as midnight UTC, so the division leaves no fraction: 2
    // January 1970 gives 1 + 25569.
    return Date.UTC(now.getFullYear(), now.getMonth(), now.getDate()) / DAY + DAYS_BEFORE_1970
  },
  SUMIF(args, scope) {
    const { values, fits } = matching(args, scope)
    // Pairing goes by place in the list, not by address; added values beyond the tested ones have
    // no match and are left out.
    const added = args[2] ? valuesOf([args[2]], scope) : values
    return added.reduce<number>(
      (sum, value, index) => (fits[index] && typeof value === 'number' ? sum + value : sum),
      0,
    )
  },
  COUNTIF: (args, scope) => matching(args, scope).fits.filter(Boolean).length,
}
