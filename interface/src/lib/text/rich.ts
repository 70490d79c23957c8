import { withWebScheme } from '@/lib/links/links'
import { type Direction, firstStrongDir } from './direction'
import { type DraftBlock, parseBlocks } from './rich-blocks'
import { CODE, type Draft, type RichBlock, type RichDoc, type RichLeaf, SPOILER } from './rich-doc'
import { linkSpans } from './spans'

/** Stands for hidden words wherever a text is shown without its marks. */
export const SPOILER_MASK = '▒▒▒'

const CACHED = 600
const MARKUP = /[*_~+|`>[\u0590-\u08FF\uFB1D-\uFDFF\uFE70-\uFEFF]/

const docs = new Map<string, RichDoc>()
const plains = new Map<string, string>()

function keep<T>(cache: Map<string, T>, text: string, value: T): T {
  cache.set(text, value)
  if (cache.size > CACHED) cache.delete(cache.keys().next().value!)
  return value
}

function simpleDoc(raw: string): RichDoc {
  const dir = firstStrongDir(raw)
  const leaves = [{ text: raw, raw: 0, at: 0, marks: 0 }]
  return {
    raw,
    blocks: [{ kind: 'para', leaves, dir }],
    rich: false,
    endsInline: true,
    lastDir: dir,
    hasSpoiler: false,
    plain: raw,
    map: [],
  }
}

function leavesOf(block: RichBlock): readonly RichLeaf[] {
  if (block.kind === 'code') return []
  return block.kind === 'table' ? block.rows.flat(2) : block.leaves
}

/** Lays the blocks out as plain text, notes where each of its units comes from and which marks it met. */
function layOut(blocks: readonly DraftBlock[]) {
  const map: number[] = []
  let plain = ''
  let marks = 0
  let named = false
  const last = () => map.at(-1) ?? 0
  const add = (piece: { text: string; raw: number; at: number }) => {
    piece.at = plain.length
    plain += piece.text
    for (let unit = 0; unit < piece.text.length; unit++) map.push(piece.raw + unit)
  }
  const addLeaves = (leaves: readonly Draft<RichLeaf>[]) => {
    for (const leaf of leaves) {
      add(leaf)
      marks |= leaf.marks
      named ||= leaf.link?.named === true
    }
  }
  const separate = (text: string, raw: number) => {
    plain += text
    for (let unit = 0; unit < text.length; unit++) map.push(raw)
  }
  const addRow = (cells: readonly Draft<RichLeaf>[][]) => {
    cells.forEach((leaves, column) => {
      if (column > 0) separate(' | ', leaves[0]?.raw ?? last())
      addLeaves(leaves)
    })
  }
  for (const [index, block] of blocks.entries()) {
    if (index > 0) separate('\n', last() + 1)
    if (block.kind === 'code') add(block)
    else if (block.kind === 'table') {
      block.at = plain.length
      block.rows.forEach((row, at) => {
        if (at > 0) separate('\n', last())
        addRow(row)
      })
    } else addLeaves(block.leaves)
  }
  return { plain, map, marks, named }
}

function fullDoc(raw: string): RichDoc {
  const blocks = parseBlocks(raw)
  const { plain, map, marks, named } = layOut(blocks)
  const last = blocks.at(-1)
  return {
    raw,
    blocks,
    rich: blocks.length > 1 || last?.kind !== 'para' || marks > 0 || named,
    endsInline: !last || last.kind === 'para',
    lastDir: last && last.kind !== 'code' ? last.dir : null,
    hasSpoiler: (marks & SPOILER) > 0,
    plain,
    map,
  }
}

/** The record of a text with its markup read. */
export function parseRich(text?: string | null): RichDoc {
  const raw = text ?? ''
  const known = docs.get(raw)
  if (known) docs.delete(raw)
  return keep(docs, raw, known ?? (MARKUP.test(raw) ? fullDoc(raw) : simpleDoc(raw)))
}

/** The plain text for searching it: hidden words are blank, all others in their old places. */
export function openPlain({ plain, blocks }: RichDoc): string {
  let open = ''
  for (const { marks, at, text } of blocks.flatMap(leavesOf)) {
    if (marks & SPOILER) open += plain.slice(open.length, at) + '\0'.repeat(text.length)
  }
  return open + plain.slice(open.length)
}

/** What a stretch of the source shows, each hidden run as one mask. */
function maskedPlain(doc: RichDoc, from: number, to: number): string {
  if (!doc.rich) return doc.raw.slice(from, to)
  if (!doc.hasSpoiler && from === 0 && to === doc.raw.length) return doc.plain
  const spoilers = doc.blocks.flatMap(leavesOf).filter(leaf => leaf.marks & SPOILER)
  let out = ''
  let masked = false
  let next = 0
  for (let at = 0; at < doc.plain.length; at++) {
    while (next < spoilers.length && spoilers[next]!.at + spoilers[next]!.text.length <= at) next++
    const source = doc.map[at]!
    if (source < from || source >= to) continue
    const hidden = next < spoilers.length && spoilers[next]!.at <= at
    if (!hidden) out += doc.plain[at]
    else if (!masked) out += SPOILER_MASK
    masked = hidden
  }
  return out
}

/** The text without its markup, for rows, previews and search; hidden words stay hidden. */
export function plainText(text?: string | null): string {
  if (!text || !MARKUP.test(text)) return text ?? ''
  return plains.get(text) ?? keep(plains, text, maskedPlain(parseRich(text), 0, text.length))
}

/** The plain text of a fragment of `source`: cut out of a hidden run it stays hidden. */
export function quotePlain(quote: string, source: string): string {
  if (!quote) return ''
  const doc = parseRich(source)
  const from = source.indexOf(quote)
  return (from >= 0 && doc.rich ? maskedPlain(doc, from, from + quote.length) : plainText(quote)).trim()
}

/** The source offset of an offset into the plain text. */
export function rawAt({ map }: RichDoc, offset: number): number {
  return map.length === 0 ? offset : (map[Math.min(Math.max(offset, 0), map.length - 1)] ?? 0)
}

/** The first web link that a reader sees. */
export function firstLinkOf(text?: string | null): string | null {
  const doc = parseRich(text)
  const link = doc.rich
    ? doc.blocks
        .flatMap(block => (block.kind === 'table' ? [] : leavesOf(block)))
        .find(leaf => leaf.link?.kind === 'link' && !(leaf.marks & (CODE | SPOILER)))?.link
    : linkSpans(doc.raw).find(span => span.kind === 'link')
  return link ? withWebScheme(link.value) : null
}

/** Whether a bubble's time has room behind the last words. */
export function timeFitsInline(text: string, bubbleDir: Direction): boolean {
  const { endsInline, lastDir } = parseRich(text)
  return endsInline && (lastDir ?? bubbleDir) === bubbleDir
}
