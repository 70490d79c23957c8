/*
 * Turns a formula's text into a tree by recursive descent over its tokens, or into the error to
 * show. A wrong token ends the work before parsing; syntax errors are raised at whatever depth
 * they occur and caught in one place. Results, errors included, are cached by exact text, so
 * callers share the same tree and must not change its nodes.
 */
import { englishName, truthOf } from './function-names'
import { type Operator, type Token, tokenize } from './tokens'
import { type CellError, ERR, Raised, raise } from './values'

export type RangeNode = {
  kind: 'range'
  /** None: the page on which the formula stands. */
  sheet?: string
  c1: number
  r1: number
  c2: number
  r2: number
}

export type FormulaNode =
  | { kind: 'num'; v: number }
  | { kind: 'str'; v: string }
  | { kind: 'bool'; v: boolean }
  | { kind: 'ref'; sheet?: string; col: number; row: number }
  | RangeNode
  | { kind: 'call'; name: string; args: FormulaNode[] }
  | { kind: 'un'; op: '+' | '-'; a: FormulaNode }
  | { kind: 'bin'; op: Operator; a: FormulaNode; b: FormulaNode }

const MOST_CACHED = 2000

/**
 * A higher level binds tighter.
 */
const LEVELS: Record<Operator, number> = {
  '=': 1,
  '<>': 1,
  '<': 1,
  '>': 1,
  '<=': 1,
  '>=': 1,
  '&': 2,
  '+': 3,
  '-': 3,
  '*': 4,
  '/': 4,
  '^': 5,
}

function parseTokens(tokens: Token[]): FormulaNode {
  let at = 0

  function take(kind: Token['kind']): boolean {
    const taken = tokens[at]?.kind === kind
    if (taken) at++
    return taken
  }

  function expression(level: number): FormulaNode {
    let left = postfix()
    for (let next = tokens[at]; next?.kind === 'operator'; next = tokens[at]) {
      const own = LEVELS[next.operator]
      if (own < level) break
      at++
      // The right side takes only tighter operators, so equal ones group from the left: in 8-3-2
      // it stops at the second minus, giving (8-3)-2, and 2^3^2 is (2^3)^2.
      left = { kind: 'bin', op: next.operator, a: left, b: expression(own + 1) }
    }
    return left
  }

  function postfix(): FormulaNode {
    let node = primary()
    // A percent sign has no node of its own: 50% becomes 50 / 100, and repeated signs divide
    // again.
    while (take('%')) node = { kind: 'bin', op: '/', a: node, b: { kind: 'num', v: 100 } }
    return node
  }

  function list(): FormulaNode[] {
    const items: FormulaNode[] = []
    // Only here may the list be empty, as in TODAY(). After a comma an expression must follow, so
    // SUM(1,) raises an error.
    if (take(')')) return items
    do items.push(expression(1))
    while (take(','))
    return take(')') ? items : raise(ERR.value)
  }

  function reference(first: Token & { kind: 'ref' }): FormulaNode {
    const { page: sheet, col, row } = first
    if (!take(':')) return { kind: 'ref', sheet, col, row }
    const second = tokens[at++]
    if (second?.kind !== 'ref') raise(ERR.ref)
    // The corners are put in order, so B5:A1 gives the same node as A1:B5; the page is that of the
    // first corner.
    return {
      kind: 'range',
      sheet,
      c1: Math.min(col, second.col),
      r1: Math.min(row, second.row),
      c2: Math.max(col, second.col),
      r2: Math.max(row, second.row),
    }
  }

  function named(name: string): FormulaNode {
    // Brackets are consumed before the truth check, so TRUE and TRUE() both become a boolean. Any
    // other name without brackets is an error.
    const args = take('(') ? list() : null
    const truth = truthOf(name)
    if (truth !== undefined) return { kind: 'bool', v: truth }
    return args ? { kind: 'call', name: englishName(name), args } : raise(ERR.name)
  }

  function primary(): FormulaNode {
    const token = tokens[at++]
    switch (token?.kind) {
      case 'number':
        return { kind: 'num', v: token.value }
      case 'text':
        return { kind: 'str', v: token.value }
      case 'ref':
        return reference(token)
      case 'name':
        return named(token.name)
      case 'operator':
        if (token.operator !== '+' && token.operator !== '-') break
        // The sign takes just the next operand, so it binds tighter than any binary operator: -2^2
        // is (-2)^2, or 4.
        return { kind: 'un', op: token.operator, a: postfix() }
      case '(': {
        const inner = expression(1)
        return take(')') ? inner : raise(ERR.value)
      }
    }
    return raise(ERR.value)
  }

  const node = expression(1)
  // Tokens left over, as in "=1 2", make the whole formula wrong.
  return at < tokens.length ? raise(ERR.value) : node
}

function parse(formula: string): FormulaNode | CellError {
  try {
    const tokens = tokenize(formula)
    const wrong = tokens.find(token => token.kind === 'wrong')
    return wrong ? wrong.error : parseTokens(tokens)
  } catch (error) {
    // Ten thousand brackets, say, exhaust the stack.
    return error instanceof Raised ? error.error : ERR.name
  }
}

const parsed = new Map<string, FormulaNode | CellError>()

/** The tree of a formula with its "=", or the error that it shows. */
export function parseFormula(formula: string): FormulaNode | CellError {
  const known = parsed.get(formula)
  if (known) return known
  const result = parse(formula)
  if (parsed.size > MOST_CACHED) parsed.clear()
  parsed.set(formula, result)
  return result
}
