/*
 * Translates between places in the page, a node and an offset, and points in the note, a line and
 * an offset in its text. Reading goes from the page's selection or a pointer position to points;
 * selecting goes the other way. A picture has two places, 0 before it and 1 after it.
 */
import type { Blocks } from '../note/blocks'
import { isBefore, type Point, type Stretch } from '../note/edits'
import { isPicture } from '../note/marks'
import { type Lines, textIn, withoutUnseen } from './lines'

// Places in the page, and the same places in the note.

export type Shown = { root: HTMLElement; lines: Lines; blocks: Blocks }

function numberOf({ root, lines, blocks }: Shown, line: Node): number {
  // A line that belongs to no block gives -1, and its position among the children of the root is
  // used instead.
  const at = blocks.indexOf(lines.blockOf(line)!)
  return at < 0 ? [...root.childNodes].indexOf(line as ChildNode) : at
}

const lengthOf = (line: Node | undefined) =>
  withoutUnseen((line instanceof Element ? (textIn(line) ?? line) : line)?.textContent ?? '').length

/**
 * Measures the text of a range, so marks nested within the line don't matter.
 */
function lengthBefore(start: Node, node: Node, offset: number) {
  const range = document.createRange()
  range.setStart(start, 0)
  range.setEnd(node, offset)
  return withoutUnseen(range.toString()).length
}

function pointAt(shown: Shown, node: Node, offset: number): Point {
  const { root, lines } = shown
  const last = root.childNodes.length - 1
  // An offset in the root counts children. With three lines, 2 is the start of the last line,
  // while 3 lies behind it and becomes its end below.
  if (node === root && offset <= last) return { line: offset, offset: 0 }
  let line = node === root ? root.lastChild! : node
  // Climbs to the direct child of the root; the node must lie within the root, or the climb runs
  // out of parents.
  while (line.parentNode !== root) line = line.parentNode!
  const at = numberOf(shown, line)
  const picture = isPicture(lines.blockOf(line)?.type ?? '')
  if (node === root) return { line: at, offset: picture ? 1 : lengthOf(line) }
  if (picture) return { line: at, offset: offset ? 1 : 0 }
  const text = line instanceof Element ? textIn(line) : null
  if (!text) return { line: at, offset: lengthBefore(line, node, offset) }
  if (text.contains(node)) return { line: at, offset: lengthBefore(text, node, offset) }
  // The circle of a check stands before its text.
  return { line: at, offset: node === line && offset > 1 ? lengthOf(line) : 0 }
}

type Ends = { startContainer: Node; startOffset: number; endContainer: Node; endOffset: number }

export function stretchOf(shown: Shown, ends: Ends): Stretch {
  const start = pointAt(shown, ends.startContainer, ends.startOffset)
  const end = pointAt(shown, ends.endContainer, ends.endOffset)
  // A selection made backwards is turned round, so from is never after to.
  return isBefore(end, start) ? { from: end, to: start } : { from: start, to: end }
}

/** What is selected in the note; null when the page's selection is elsewhere. */
export function selectedIn(shown: Shown): Stretch | null {
  const { anchorNode, anchorOffset, focusNode, focusOffset } = document.getSelection()!
  const { root } = shown
  if (!anchorNode || !focusNode || !root.contains(anchorNode) || !root.contains(focusNode)) return null
  const ends = {
    startContainer: anchorNode,
    startOffset: anchorOffset,
    endContainer: focusNode,
    endOffset: focusOffset,
  }
  return stretchOf(shown, ends)
}

function placeOf({ root, lines, blocks }: Shown, { line, offset }: Point): [node: Node, offset: number] {
  const text = textIn(lines.elementOf(blocks[line]!)!)
  if (!text) return [root, line + offset]
  const walk = document.createTreeWalker(text, NodeFilter.SHOW_TEXT)
  let rest = offset
  let last: Text | null = null
  for (let node = walk.nextNode() as Text | null; node; node = walk.nextNode() as Text | null) {
    // With the text nodes "ab" and "cde", offset 4 leaves 2 and lands after "d". Offset 2 stays at
    // the end of "ab", because an equal length is accepted.
    if (rest <= node.length) return [node, rest]
    rest -= node.length
    last = node
  }
  // An offset beyond the text ends up at its end, and a line with no text nodes takes the caret in
  // its element.
  return last ? [last, last.length] : [text, 0]
}

export function select(shown: Shown, from: Point, to = from) {
  const start = placeOf(shown, from)
  const end = to === from ? start : placeOf(shown, to)
  shown.root.focus({ preventScroll: true })
  document.getSelection()!.setBaseAndExtent(...start, ...end)
}

/** Where in the note something is let go; null outside of it. */
export function pointUnder(shown: Shown, x: number, y: number): Point | null {
  // Browsers differ in which of the two calls they have; where neither exists there is no node,
  // and the answer is null.
  const place = document.caretPositionFromPoint?.(x, y)
  const range = place ? null : document.caretRangeFromPoint?.(x, y)
  const node = place?.offsetNode ?? range?.startContainer
  if (!node || !shown.root.contains(node)) return null
  return pointAt(shown, node, place?.offset ?? range!.startOffset)
}
