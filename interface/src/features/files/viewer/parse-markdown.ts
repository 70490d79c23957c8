export type MarkdownBlock =
  | { kind: 'heading'; level: number; text: string }
  | { kind: 'paragraph'; text: string }
  | { kind: 'item'; marker: string; text: string; depth: number }
  | { kind: 'quote'; text: string }
  | { kind: 'code'; text: string }
  | { kind: 'rule' }

const DEEPEST = 4
const ITEM = /^(\s*)([-*+]|\d+[.)])\s+(.*)$/s
const TASK = /^\[([ xX])\]\s+(.*)$/s
const QUOTE = /^\s*>\s?(.*)$/s

/** Without the `#` that may close it. Patterns for its end would try anew at each blank. */
function headingText(rest: string): string {
  const text = rest.trimEnd()
  let end = text.length
  while (text[end - 1] === '#') end--
  return text.slice(0, end).trim()
}

function heading(line: string): MarkdownBlock | null {
  const signs = /^#{1,6}(?=\s)/.exec(line)?.[0]
  return signs ? { kind: 'heading', level: signs.length, text: headingText(line.slice(signs.length)) } : null
}

const rule = (line: string): MarkdownBlock | null =>
  /^(-{3,}|\*{3,}|_{3,})$/.test(line.replace(/\s/g, '')) ? { kind: 'rule' } : null

function item(line: string): MarkdownBlock | null {
  const [, indent = '', sign, rest = ''] = ITEM.exec(line) ?? []
  if (!sign) return null
  const depth = Math.min(Math.floor(indent.replaceAll('\t', '  ').length / 2), DEEPEST)
  const [, box, task = ''] = TASK.exec(rest) ?? []
  if (box) return { kind: 'item', marker: box === ' ' ? '☐' : '☑', text: task, depth }
  return { kind: 'item', marker: /\d/.test(sign) ? sign.replace(')', '.') : '•', text: rest, depth }
}

function quote(line: string): MarkdownBlock | null {
  const text = QUOTE.exec(line)?.[1]
  return text === undefined ? null : { kind: 'quote', text }
}

/** Tables keep their signs, in letters of one width. */
function tableRow(line: string): MarkdownBlock | null {
  const text = line.trim()
  return text.startsWith('|') && text.endsWith('|') ? { kind: 'code', text } : null
}

const isOneWith = (last: MarkdownBlock | undefined, { kind }: MarkdownBlock) =>
  last?.kind === kind && (last.kind === 'quote' || (last.kind === 'code' && last.text.startsWith('|')))

/** The blocks of a text, one after the other; any text has some. */
export function parseMarkdown(source: string): MarkdownBlock[] {
  const lines = source.replace(/\r\n?/g, '\n').split('\n')
  const blocks: MarkdownBlock[] = []
  let paragraph: string[] = []
  const flush = () => {
    if (paragraph.length) blocks.push({ kind: 'paragraph', text: paragraph.join(' ') })
    paragraph = []
  }
  for (let at = 0; at < lines.length; at++) {
    const line = lines[at]!
    const text = line.trim()
    const fence = /^(```|~~~)/.exec(text)?.[0]
    if (fence) {
      flush()
      const from = ++at
      while (at < lines.length && !lines[at]!.trim().startsWith(fence)) at++
      blocks.push({ kind: 'code', text: lines.slice(from, at).join('\n') })
      continue
    }
    const block = text ? (heading(line) ?? rule(line) ?? item(line) ?? quote(line) ?? tableRow(line)) : null
    if (text && !block) {
      paragraph.push(text)
      continue
    }
    flush()
    const last = blocks.at(-1)
    if (block && isOneWith(last, block))
      (last as { text: string }).text += `\n${(block as { text: string }).text}`
    else if (block) blocks.push(block)
  }
  flush()
  return blocks
}

export type Mark = { kind: 'plain' | 'bold' | 'italic' | 'code'; text: string } | Link
type Link = { kind: 'link'; text: string; target: string }

/** The first place at or after `from`. The places asked for only grow, so that the text is read once. */
function finder(text: string, sign: RegExp) {
  let known = -1
  return (from: number): number => {
    if (known >= from) return known
    sign.lastIndex = from
    known = sign.exec(text)?.index ?? Number.POSITIVE_INFINITY
    return known
  }
}

/** In one pass: a text full of openings without ends would otherwise be read anew at each. */
const signsIn = (text: string) => ({
  opening: finder(text, /[*_`[]/g),
  blank: finder(text, /\s/g),
  lineEnd: finder(text, /\n/g),
  ']': finder(text, /\]/g),
  ')': finder(text, /\)/g),
  '`': finder(text, /`/g),
  '*': finder(text, /\*/g),
  _: finder(text, /_/g),
  '**': finder(text, /\*\*/g),
  __: finder(text, /__/g),
})

/**
 * The mark that begins at a place and ends in its line, and where it ends; null: the sign there is one like any other.
 */
function markAt(text: string, at: number, next: ReturnType<typeof signsIn>): [Mark, number] | null {
  const sign = text[at] as '*' | '_' | '`' | '['
  const lineEnd = next.lineEnd(at)
  if (sign === '[') {
    const middle = next[']'](at + 1)
    if (middle === at + 1 || text[middle + 1] !== '(') return null
    const end = next[')'](middle + 3)
    if (end >= lineEnd || next.blank(middle + 2) < end) return null
    const target = text.slice(middle + 2, end)
    return [{ kind: 'link', text: text.slice(at + 1, middle), target }, end + 1]
  }
  if (sign === '`') {
    const end = next[sign](at + 1)
    const isCode = end > at + 1 && end < lineEnd
    return isCode ? [{ kind: 'code', text: text.slice(at + 1, end) }, end + 1] : null
  }
  if (text[at + 1] === sign) {
    const end = next[sign === '*' ? '**' : '__'](at + 3)
    if (end < lineEnd) return [{ kind: 'bold', text: text.slice(at + 2, end) }, end + 2]
  }
  const end = next[sign](at + 2)
  const isItalic = end < lineEnd && /\S/.test(text[at + 1]!)
  return isItalic ? [{ kind: 'italic', text: text.slice(at + 1, end) }, end + 1] : null
}

/** Nobody writes more in one block, and each costs an element. */
const MOST_MARKS = 5000

/** Bold, italic, code and links of a block's text. */
export function inlineMarks(text: string): Mark[] {
  const next = signsIn(text)
  const marks: Mark[] = []
  let done = 0
  const plainTo = (end: number) => {
    if (end > done) marks.push({ kind: 'plain', text: text.slice(done, end) })
  }
  let at = next.opening(0)
  while (at < text.length && marks.length < MOST_MARKS) {
    const [mark, end] = markAt(text, at, next) ?? []
    if (mark && end) {
      plainTo(at)
      marks.push(mark)
      done = end
    }
    at = next.opening(end ?? at + 1)
  }
  plainTo(text.length)
  return marks
}

const MOST_BLOCKS = 500
const MOST_LETTERS = 20_000

/** A long document in pieces that are drawn in no time each. */
export function piecesOf(blocks: readonly MarkdownBlock[]): MarkdownBlock[][] {
  const pieces: MarkdownBlock[][] = []
  let letters = 0
  for (const block of blocks) {
    const last = pieces.at(-1)
    if (last && last.length < MOST_BLOCKS && letters < MOST_LETTERS) last.push(block)
    else {
      pieces.push([block])
      letters = 0
    }
    letters += 'text' in block ? block.text.length : 0
  }
  return pieces
}
