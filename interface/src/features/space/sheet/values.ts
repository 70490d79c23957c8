export const ERR = {
  div: '#DIV/0!',
  ref: '#REF!',
  name: '#NAME?',
  value: '#VALUE!',
  circ: '#CIRC!',
  na: '#N/A',
} as const

export type CellError = (typeof ERR)[keyof typeof ERR]

/** Errors are texts, whether a formula gave them or somebody typed them. */
export type CellValue = number | string | boolean

const ERRORS = new Set<unknown>(Object.values(ERR))

export const isError = (value: unknown): value is CellError =>
  typeof value === 'string' && value.startsWith('#') && ERRORS.has(value)

/** What stops a formula. No Error: one for each cell of a ring would cost its stack trace. */
export class Raised {
  constructor(readonly error: CellError) {}
}

export function raise(error: CellError): never {
  throw new Raised(error)
}

/** The digits that a number shows, without the zeros around them. */
const digits = (text: string) => text.replace(/e.*$|\D/gi, '').replace(/^0+|0+$/g, '')

/** Null for what is no number, and for an account number whose last digits a number would lose. */
export function asNumber(text: string): number | null {
  const bare = text.replace(/\s/g, '').replace(/%$/, '').replace(',', '.')
  if (!/^[+-]?(\d+(\.\d*)?|\.\d+)(e[+-]?\d+)?$/i.test(bare)) return null
  const number = Number(bare)
  if (!Number.isFinite(number)) return null
  if (Math.abs(number) > Number.MAX_SAFE_INTEGER && digits(bare) !== digits(String(number))) return null
  return /%\s*$/.test(text) ? number / 100 : number
}

/** A zero before the number, a plus before a telephone number, blanks that part no thousands, and 16 digits or more. */
const CODE = /^0\s*\d|^\+(\s*\d){6}|\d{4}\s+\d|\d\s+(?!\d{3}(?!\d))\d|^[+-]?(\s*\d){16,}$/

/** Looks like a number and must stay as it was typed: "007", "8 701 555 01 02". */
export function isCode(text: string): boolean {
  const bare = text.trim()
  return CODE.test(bare) && asNumber(bare) !== null
}

/** With a point, for formulas and files; for people there is `display`. Large sums keep their cents. */
export const formatNumber = (value: number): string =>
  String(Number.isInteger(value) ? value : Number(value.toPrecision(Math.abs(value) < 1e10 ? 12 : 15)))

const formats = new Map<string, Intl.NumberFormat | null>()

function formatFor(locale: string): Intl.NumberFormat | null {
  let format = formats.get(locale)
  if (format === undefined) {
    try {
      format = new Intl.NumberFormat(locale, { maximumFractionDigits: 10, signDisplay: 'negative' })
    } catch {
      format = null
    }
    formats.set(locale, format)
  }
  return format
}

/** As people write it. */
export function display(value: CellValue, locale = 'ru-RU'): string {
  if (typeof value === 'boolean') return value ? 'TRUE' : 'FALSE'
  if (typeof value === 'string') return value
  return formatFor(locale)?.format(value) ?? formatNumber(value)
}

/** What a cell shows a person, from what is stored in it and what comes of that. */
export const shownText = (stored: string, value: CellValue, locale: string): string =>
  isCode(stored) ? stored : display(value, locale)

export function toNumber(value: CellValue): number {
  if (typeof value === 'number') return value
  if (typeof value === 'boolean') return value ? 1 : 0
  if (value === '') return 0
  if (isError(value)) raise(value)
  return asNumber(value) ?? raise(ERR.value)
}

export function toTruth(value: CellValue): boolean {
  if (typeof value === 'boolean') return value
  if (typeof value === 'number') return value !== 0
  if (isError(value)) raise(value)
  const word = value.toUpperCase()
  if (word === 'TRUE') return true
  return word === 'FALSE' || word === '' ? false : raise(ERR.value)
}

/** As `toText`, but an error is a text like any other. */
export function plainText(value: CellValue): string {
  if (typeof value === 'boolean') return value ? 'TRUE' : 'FALSE'
  return typeof value === 'number' ? formatNumber(value) : value
}

export const toText = (value: CellValue): string => (isError(value) ? raise(value) : plainText(value))

export type Comparison = '=' | '<>' | '<' | '>' | '<=' | '>='

export function compare(comparison: Comparison, a: number | string, b: number | string): boolean {
  switch (comparison) {
    case '=':
      return a === b
    case '<>':
      return a !== b
    case '<':
      return a < b
    case '>':
      return a > b
    case '<=':
      return a <= b
    case '>=':
      return a >= b
  }
}
