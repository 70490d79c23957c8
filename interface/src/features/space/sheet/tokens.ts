/*
 * Cuts a formula into tokens from left to right, skipping white space but keeping each token's
 * place, so that the text can be put together again around changes. The sign at the current place
 * picks the reader: quotes first, then punctuation, numbers, operators and words. A word turns
 * into a reference when it reads as an address or a "!" follows it.
 */
import { type CellPos, parseAddr } from './cells'
import { closingQuote, textInQuotes } from './quotes'
import { type CellError, ERR } from './values'

export type Operator = '=' | '<>' | '<' | '>' | '<=' | '>=' | '&' | '+' | '-' | '*' | '/' | '^'

/** A piece of a formula; `start` and `end` are its place there. */
export type Token = { start: number; end: number } & (
  | { kind: 'number'; value: number }
  | { kind: 'text'; value: string; closed: boolean }
  /** `page` is the name before the "!"; the address begins at `at`. */
  | (CellPos & { kind: 'ref'; page?: string; at: number })
  | { kind: 'name'; name: string }
  | { kind: 'operator'; operator: Operator }
  | { kind: '%' | '(' | ')' | ',' | ':' }
  | { kind: 'wrong'; error: CellError }
)

/**
 * The patterns are sticky: they match exactly at `lastIndex` or not at all, which `match` sets
 * before each use.
 */
const SPACE = /\s*/y
const NUMBER = /\d*\.?\d+(?:[eE][+-]?\d+)?/y
const WORD = /[\p{L}_$][\p{L}\p{M}\d_$.]*/uy
const ADDRESS = /\$?[A-Za-z]{1,3}\$?\d+/y
/**
 * Longer operators come first, or "<=" would become two tokens.
 */
const OPERATOR = /<=|>=|<>|[-+*/^&=<>]/y

function match(pattern: RegExp, text: string, at: number): string {
  pattern.lastIndex = at
  return pattern.exec(text)?.[0] ?? ''
}

/** Reads any text to its end: what fits nowhere becomes a wrong token. */
export function tokenize(formula: string): Token[] {
  const tokens: Token[] = []
  // Looked up once: a single quote at or after this place can't end a page name, so it is rejected
  // without another search through the rest.
  const lastPageEnd = formula.lastIndexOf("'!")

  const wrong = (start: number, end: number, error: CellError): Token => ({
    kind: 'wrong',
    start,
    end,
    error,
  })

  function textAt(start: number): Token {
    const quote = closingQuote(formula, start)
    const closed = quote >= 0
    const value = textInQuotes(formula, start, quote)
    return { kind: 'text', start, end: closed ? quote + 1 : formula.length, value, closed }
  }

  function refAt(start: number, page: string | undefined, at: number): Token {
    const address = match(ADDRESS, formula, at)
    const position = parseAddr(address)
    // Without a valid address only the page part is wrong; reading goes on right after the "!".
    return position
      ? { kind: 'ref', start, end: at + address.length, page, at, ...position }
      : wrong(start, at, ERR.ref)
  }

  function wordAt(start: number, word: string): Token {
    const end = start + word.length
    if (formula[end] === '!') return refAt(start, word, end + 1)
    const position = parseAddr(word)
    return position
      ? { kind: 'ref', start, end, at: start, ...position }
      : { kind: 'name', start, end, name: word.toUpperCase() }
  }

  function tokenAt(start: number): Token {
    const sign = formula[start]!
    if (sign === '"') return textAt(start)
    if (sign === "'") {
      if (start >= lastPageEnd) return wrong(start, start + 1, ERR.name)
      const end = formula.indexOf("'!", start + 1)
      return refAt(start, formula.slice(start + 1, end), end + 2)
    }
    // Semicolons separate arguments just as commas do, so the parser knows one kind.
    if (sign === ';') return { kind: ',', start, end: start + 1 }
    if (sign === '%' || sign === '(' || sign === ')' || sign === ',' || sign === ':')
      return { kind: sign, start, end: start + 1 }
    // Numbers go before words, so 1E5 is a number and not 1 followed by a cell E5.
    const number = match(NUMBER, formula, start)
    if (number) return { kind: 'number', start, end: start + number.length, value: Number(number) }
    const operator = match(OPERATOR, formula, start) as Operator
    if (operator) return { kind: 'operator', start, end: start + operator.length, operator }
    const word = match(WORD, formula, start)
    return word ? wordAt(start, word) : wrong(start, start + 1, ERR.name)
  }

  for (let at = formula.startsWith('=') ? 1 : 0; ; ) {
    at += match(SPACE, formula, at).length
    if (at >= formula.length) return tokens
    const token = tokenAt(at)
    tokens.push(token)
    // Every token has to end beyond its start, or this loop would never finish; a sign that fits
    // nowhere therefore takes one place.
    at = token.end
  }
}
