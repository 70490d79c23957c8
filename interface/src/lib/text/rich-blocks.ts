/*
 * Splits a message's source into draft paragraphs, quotes, code blocks and tables whose leaves
 * know their source offsets. parseBlocks walks down the lines and tries code, then a table, then a
 * quote at each; a line that starts none of them waits in `pending` until the next block or the
 * end turns the waiting lines into paragraphs. The finders hand back a `make`, so a table can be
 * refused by its cell count before its cells are read. Link ids come from one counter per parse
 * and are drawn in source order.
 */
import { type Direction, firstStrongDir } from './direction'
import type { Align, Draft, RichBlock, RichLeaf } from './rich-doc'
import { inlineLeaves, type Line } from './rich-inline'

type Leaves = Draft<RichLeaf>[]

type CodeBlock = Draft<Extract<RichBlock, { kind: 'code' }>>

/** Its offsets into the plain text are still 0. */
export type DraftBlock =
  | { kind: 'para' | 'quote'; leaves: Leaves; dir: Direction | null }
  | { kind: 'table'; rows: Leaves[][]; align: Align[]; dir: Direction | null; at: number }
  | CodeBlock

/** A block that isn't a paragraph, the line after it, and what its last line holds besides. */
type Found = { make: (nextId: () => number) => DraftBlock; next: number; tail?: Line }

const FENCE = '```'
const LANG = /^[\w+#.-]{1,24}$/
const SEPARATOR = /^\|?\s*:?-+:?\s*(?:\|\s*:?-+:?\s*)*\|?$/

/** Rows are padded to the header's width, so a short text could ask for a million cells; many tables too. */
const CELLS = 2000

const isBlank = (line: Line) => line.text.trim() === ''
const isQuoted = ({ text }: Line) => text.startsWith('> ') || text === '>' || text === '>\r'
const endsCode = (line: Line) => line.text.trimEnd().endsWith(FENCE)

function linesOf(source: string): Line[] {
  let raw = 0
  // Only '\n' divides lines; a '\r' before it stays in the text, so `raw` still counts every
  // source character.
  return source.split('\n').map(text => {
    const line = { text, raw }
    raw += text.length + 1
    return line
  })
}

/**
 * Trims the cut piece and moves `raw` past the spaces in front: ' a |' at raw 10, cut from 0 to 3,
 * gives 'a' at raw 11.
 */
function part({ text, raw }: Line, from: number, to: number): Line {
  const piece = text.slice(from, to)
  return { text: piece.trim(), raw: raw + from + piece.length - piece.trimStart().length }
}

function joinedLeaves(lines: readonly Line[], nextId: () => number): Leaves {
  return lines.flatMap((line, index) => {
    const leaves = inlineLeaves(line, nextId)
    const before = lines[index - 1]
    // The break is an unmarked leaf of its own, at the place of the '\n' right behind the former
    // line.
    if (before) leaves.unshift({ text: '\n', raw: before.raw + before.text.length, at: 0, marks: 0 })
    return leaves
  })
}

/** Each stretch of lines in one direction is a paragraph; lines without letters stay where they are. */
function paragraphs(lines: readonly Line[], nextId: () => number): DraftBlock[] {
  const groups: { dir: Direction | null; lines: Line[] }[] = []
  for (const line of lines) {
    const dir = firstStrongDir(line.text)
    const last = groups.at(-1)
    if (last && (!dir || !last.dir || dir === last.dir)) {
      last.lines.push(line)
      last.dir ??= dir
    } else groups.push({ dir, lines: [line] })
  }
  return groups.map(group => ({ kind: 'para', leaves: joinedLeaves(group.lines, nextId), dir: group.dir }))
}

/**
 * Null for blank code makes the callers give up the find, and the fences stay in the text as
 * typed.
 */
const codeBlock = (text: string, lang: string, raw: number): CodeBlock | null =>
  text.trim() === '' ? null : { kind: 'code', text, lang, raw, at: 0 }

/** Code that opens and closes on one line; what follows it is a line of its own. */
function shortCode({ text, raw }: Line, next: number): Found | null {
  // The caller has seen a second fence, so this is never -1. In '```one``` tail' it is 6: the code
  // 'one' starts at raw + 3, the tail ' tail' at raw + 9.
  const close = text.indexOf(FENCE, FENCE.length)
  const after = close + FENCE.length
  const block = codeBlock(text.slice(FENCE.length, close), '', raw + FENCE.length)
  return block && { make: () => block, next, tail: { text: text.slice(after), raw: raw + after } }
}

function codeAt(source: string, lines: readonly Line[], at: number, lastFence: number): Found | null {
  const line = lines[at]!
  if (!line.text.startsWith(FENCE)) return null
  if (line.text.includes(FENCE, FENCE.length)) return shortCode(line, at + 1)
  // A closing line has to lie below this one; the test also keeps the loop that looks for it from
  // running off the end of `lines`.
  if (at >= lastFence) return null
  let close = at + 1
  while (!endsCode(lines[close]!)) close++
  const { text, raw } = lines[close]!
  const info = line.text.slice(FENCE.length).trim()
  const lang = LANG.test(info) ? info : ''
  // A language name, or nothing, behind the fence puts the start on the next line. Other words
  // there are part of the code: '```my code' gives lang '' and starts right behind the fence.
  const start = info === lang ? lines[at + 1]!.raw : line.raw + FENCE.length
  const end = raw + text.trimEnd().length - FENCE.length
  const block = codeBlock(source.slice(start, end).replace(/\r?\n$/, ''), lang, start)
  return block && { make: () => block, next: close + 1 }
}

/** Bars that hide words or stand in code divide no cells. */
function cellsOf(line: Line): Line[] {
  const row = part(line, 0, line.text.length)
  const { text } = row
  // A lone bar at an edge is only a frame, but a doubled one is a spoiler sign and stays in its
  // cell: '||x||' is one cell.
  const first = text.startsWith('|') && text[1] !== '|' ? 1 : 0
  const last =
    text.length > first && text.endsWith('|') && text.at(-2) !== '|' ? text.length - 1 : text.length
  const cells: Line[] = []
  let from = first
  let inCode = false
  for (let at = first; at < last; at++) {
    if (text[at] === '`') inCode = !inCode
    if (text[at] !== '|' || inCode || text[at - 1] === '|' || text[at + 1] === '|') continue
    cells.push(part(row, from, at))
    from = at + 1
  }
  cells.push(part(row, from, last))
  return cells
}

function alignOf({ text }: Line): Align {
  if (text.endsWith(':')) return text.startsWith(':') ? 'center' : 'right'
  return text.startsWith(':') ? 'left' : null
}

function tableAt(lines: readonly Line[], at: number): (Found & { cells: number }) | null {
  const rule = lines[at + 1]?.text.trim() ?? ''
  // The second line needs a bar as well, so 'a | b' above '---' stays text.
  if (!lines[at]!.text.includes('|') || !rule.includes('|') || !SEPARATOR.test(rule)) return null
  const align = cellsOf(lines[at + 1]!).map(alignOf)
  let next = at + 2
  while (lines[next]?.text.includes('|')) next++
  const make = (nextId: () => number): DraftBlock => {
    const rows = [lines[at]!, ...lines.slice(at + 2, next)].map(line => {
      const cells = cellsOf(line)
      // The separator line sets the number of columns: a missing cell becomes an empty list, and a
      // cell beyond that number isn't taken over.
      return align.map((_, column) => (cells[column] ? inlineLeaves(cells[column], nextId) : []))
    })
    const words = rows.flat(2).map(leaf => leaf.text)
    return { kind: 'table', rows, align, dir: firstStrongDir(words.join(' ')), at: 0 }
  }
  return { make, next, cells: align.length * (next - at - 1) }
}

function quoteAt(lines: readonly Line[], at: number): Found | null {
  let next = at
  while (next < lines.length && isQuoted(lines[next]!)) next++
  if (next === at) return null
  // One sign comes off each line, so '> > b' leaves '> b', and `raw` moves by as much as was cut.
  const quoted = lines.slice(at, next).map(({ text, raw }) => {
    const sign = text.startsWith('> ') ? 2 : 1
    return { text: text.slice(sign), raw: raw + sign }
  })
  const dir = firstStrongDir(quoted.map(line => line.text).join('\n'))
  return { make: nextId => ({ kind: 'quote', leaves: joinedLeaves(quoted, nextId), dir }), next }
}

export function parseBlocks(source: string): DraftBlock[] {
  const lines = linesOf(source)
  const lastFence = lines.findLastIndex(endsCode)
  const blocks: DraftBlock[] = []
  let pending: Line[] = []
  // All tables of a text share this budget. It grows with the text, to 5000 for 10,000 characters,
  // while a single table still gets no more than CELLS.
  let cellsLeft = Math.max(CELLS, source.length / 2)
  let ordinaryUntil = 0
  let links = 0
  const nextId = () => links++

  const closeParagraphs = (trailing: number) => {
    // Behind another block, leading blank lines are dropped; at the start of the text they stay.
    // If all are blank after a block, this is -1 and nothing is added.
    const from = blocks.length > 0 ? pending.findIndex(line => !isBlank(line)) : 0
    if (from >= 0) for (const block of paragraphs(pending.slice(from, trailing), nextId)) blocks.push(block)
    pending = []
  }

  const blockAt = (at: number): Found | null => {
    if (at < ordinaryUntil) return null
    const code = codeAt(source, lines, at, lastFence)
    if (code) return code
    const table = tableAt(lines, at)
    if (!table) return quoteAt(lines, at)
    if (table.cells > Math.min(CELLS, cellsLeft)) {
      // The rows of a refused table are all paragraph lines; otherwise a separator among them
      // could start a smaller table halfway down.
      ordinaryUntil = table.next
      return null
    }
    cellsLeft -= table.cells
    return table
  }

  for (let at = 0; at < lines.length; ) {
    const found = blockAt(at)
    if (!found) {
      pending.push(lines[at++]!)
      continue
    }
    // Has to come before `make`, so that blocks and link ids keep the source order.
    closeParagraphs(pending.findLastIndex(line => !isBlank(line)) + 1)
    blocks.push(found.make(nextId))
    // What follows short code waits as paragraph text and isn't tried as the start of a block.
    if (found.tail && !isBlank(found.tail)) pending.push(found.tail)
    at = found.next
  }
  closeParagraphs(pending.length)
  return blocks
}
