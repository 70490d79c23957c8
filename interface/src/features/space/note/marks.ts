/*
 * Reads the inline marks of a note's text and edits them. For reading, the tree from `markNodes`
 * is walked recursively into styled spans, plain text or the marks of chat messages. For editing,
 * a text and a selection go in, and the new text comes out with the selection to set next. Nothing
 * is kept between calls, so an offset or a link's range holds only for the very text it was taken
 * from.
 */
import { type MarkNode, markNodes, type TextRange } from './mark-nodes'

export type MarkSpan = {
  text: string
  start: number
  /** The signs of a mark, which stay in sight while one writes. */
  marker: boolean
  bold: boolean
  italic: boolean
  /** The target, on a link's label only. */
  link?: string
}

export type Mark = '**' | '_'

export type MarkedText = { text: string; selection: TextRange }

const LONGEST_URL = 2000

export const hasMarks = (text: string): boolean => markNodes(text).some(node => node.kind !== 'text')

type Style = Pick<MarkSpan, 'bold' | 'italic' | 'link'>

/**
 * Spans are pushed in reading order, the signs of a mark around its children, and `style` grows on
 * the way down: in `**a _b_**` the b arrives with both bold and italic set. Each `start` is an
 * offset in the source text.
 */
function addSpans(spans: MarkSpan[], nodes: readonly MarkNode[], style: Style): void {
  for (const node of nodes) {
    const { start } = node
    if (node.kind === 'text') {
      spans.push({ text: node.text, start, marker: false, ...style })
    } else if (node.kind === 'link') {
      // Built without `style.link`, so that the brackets and the address don't count as part of
      // the label.
      const signs = { marker: true, bold: style.bold, italic: style.italic }
      spans.push({ text: '[', start, ...signs })
      addSpans(spans, node.children, { ...style, link: node.url })
      spans.push({ text: `](${node.url})`, start: node.label.end, ...signs })
    } else {
      const inner = { ...style, [node.kind]: true }
      spans.push({ text: node.open, start, marker: true, ...inner })
      addSpans(spans, node.children, inner)
      // The closing sign has no offset of its own in the node and is counted back from its end: a
      // bold node that ends at 7 closes at 5.
      spans.push({ text: node.close, start: node.end - node.close.length, marker: true, ...inner })
    }
  }
}

/** Joined, the texts of the spans give the whole text back. */
export function spansOf(text: string): MarkSpan[] {
  const spans: MarkSpan[] = []
  addSpans(spans, markNodes(text), { bold: false, italic: false })
  return spans
}

export const plainOf = (text: string): string =>
  spansOf(text)
    .map(span => (span.marker ? '' : span.text))
    .join('')

function chatText(nodes: readonly MarkNode[], bold: boolean): string {
  const parts = nodes.map(node => {
    if (node.kind === 'text') return node.text
    const inner = chatText(node.children, bold)
    if (node.kind === 'link') return `[${inner}](${node.url})`
    // Without bold, the marks go but the marks inside them stay: `**a _b_**` becomes `a __b__`.
    if (node.kind === 'bold' && !bold) return inner
    const mark = node.kind === 'bold' ? '**' : '__'
    // White space at the end is moved behind the closing mark, so `_two _` becomes `__two__ ` and
    // no space is lost.
    const content = inner.trimEnd()
    return mark + content + mark + inner.slice(content.length)
  })
  return parts.join('')
}

/** The text with the marks of chat messages, with or without the bold ones. */
export const chatOf = (text: string, bold = true): string => chatText(markNodes(text), bold)

/**
 * Puts the ends in order and within the text: for a text of 3 characters, 5 to 1 becomes 1 to 3.
 */
function clamp(text: string, { start, end }: TextRange): TextRange {
  const within = (at: number) => Math.max(Math.min(at, text.length), 0)
  return { start: within(Math.min(start, end)), end: within(Math.max(start, end)) }
}

/** The range without the white space at its ends; `seen` is how the range reads. */
function trimmed({ start, end }: TextRange, seen: string): TextRange {
  // Counts on `seen` being as long as the range and not blank; a blank one would give a start
  // behind the end. With 2 to 8 and one space before and three after `ab`, 3 to 5 is left.
  return {
    start: start + seen.length - seen.trimStart().length,
    end: end - seen.length + seen.trimEnd().length,
  }
}

const replace = (text: string, { start, end }: TextRange, by: string) =>
  text.slice(0, start) + by + text.slice(end)

/**
 * Takes the marks away when they stand just outside the selection or are its own first and last
 * signs, and puts them around it otherwise.
 */
export function toggleMark(text: string, selected: TextRange, mark: Mark): MarkedText {
  const selection = clamp(text, selected)
  const { start, end } = selection
  const size = mark.length
  const inside = text.slice(start, end)
  const around = { start: start - size, end: end + size }
  // `startsWith` reads a negative position as 0, hence the check of `start` first. In `a **b** c`
  // with b selected, 4 to 5, the range 2 to 7 is replaced and b is then selected at 2 to 3.
  if (inside && start >= size && text.startsWith(mark, around.start) && text.startsWith(mark, end))
    return { text: replace(text, around, inside), selection: { start: around.start, end: end - size } }
  // Must be longer than both signs together: `****` alone has nothing between them to keep.
  if (inside.length > 2 * size && inside.startsWith(mark) && inside.endsWith(mark))
    return {
      text: replace(text, selection, inside.slice(size, -size)),
      selection: { start, end: end - 2 * size },
    }
  // Blank text is left as it is. An empty selection goes on, and gets a pair of marks with the
  // caret between them.
  if (inside && !inside.trim()) return { text, selection }
  const content = trimmed(selection, inside)
  return {
    text: replace(text, content, mark + text.slice(content.start, content.end) + mark),
    selection: { start: content.start + size, end: content.end + size },
  }
}

/** The link that the selection touches; a caret just behind a link doesn't. */
export function linkAt(text: string, selected: TextRange): TextRange | null {
  const { start, end } = clamp(text, selected)
  const search = (nodes: readonly MarkNode[]): TextRange | null => {
    for (const node of nodes) {
      if (node.kind === 'text') continue
      if (node.kind !== 'link') {
        const found = search(node.children)
        // Both ends count as touching, so a caret just before the link finds it, as does a
        // selection that begins right at its end.
        if (found) return found
      } else if (start <= node.end && end >= node.start && !(start === end && start === node.end))
        return { start: node.start, end: node.end }
    }
    return null
  }
  return search(markNodes(text))
}

/** Leaves a link's label in its place. */
export function unlink(text: string, link: TextRange): MarkedText {
  // `link` has to start at the opening bracket, as the ranges of `linkAt` do.
  const label = text.slice(link.start + 1, text.indexOf('](', link.start))
  return {
    text: replace(text, link, label),
    selection: { start: link.start, end: link.start + label.length },
  }
}

/** A target that `setLink` takes, or null for what is no address. */
export function normalizeUrl(raw: string): string | null {
  // Parentheses would clash with those that `setLink` writes around the target.
  const url = raw.replace(/[()\s]/g, '')
  if (!url || url.length > LONGEST_URL) return null
  if (/^(https?:\/\/|mailto:|tel:)/i.test(url)) return url
  if (/^[a-z][a-z\d+.-]*:/i.test(url)) return null
  return url.includes('.') ? `https://${url}` : null
}

/** What can stand in a link's label. */
const labelText = (text: string) => text.replace(/[[\]\n]/g, ' ')

export function setLink(text: string, selected: TextRange, target: string): MarkedText {
  const selection = clamp(text, selected)
  const seen = labelText(text.slice(selection.start, selection.end))
  const label =
    seen.trim() || labelText(target.replace(/^https?:\/\//i, '')).trim() || labelText(target).trim()
  const place = seen.trim() ? trimmed(selection, seen) : selection
  const link = `[${label}](${target})`
  const caret = place.start + link.length
  return { text: replace(text, place, link), selection: { start: caret, end: caret } }
}

/** Blocks of these types have no text. */
export const isPicture = (type: string): boolean => type === 'image' || type === 'drawing'
