import { newId } from '../docs/new-id'
import { type Blocks, type BlockType, emptyNote, isList, NEXT_TYPE, type NoteBlock } from './blocks'
import type { TextRange } from './mark-nodes'
import { isPicture } from './marks'

// What changes more than the text of one line. Each gives a new list in which unchanged blocks are the same objects.

/** A place in a note. A picture counts as one letter: 0 is before it, 1 behind. */
export type Point = { line: number; offset: number }

export type Stretch = { from: Point; to: Point }

export const isSame = (a: Point, b: Point) => a.line === b.line && a.offset === b.offset
export const isBefore = (a: Point, b: Point) => a.line < b.line || (a.line === b.line && a.offset < b.offset)
export const isCaret = ({ from, to }: Stretch) => isSame(from, to)

export type Edit = {
  blocks: Blocks
  caret: Point /** Of a selection that begins at the caret. */
  end?: Point
}

const newLine = (type: BlockType, text: string): NoteBlock => ({ id: newId(), type, text })

const plain = (block: NoteBlock): NoteBlock => ({ ...block, type: 'text', done: false })

const put = (blocks: Blocks, line: number, removed: number, ...added: NoteBlock[]): Blocks =>
  blocks.toSpliced(line, removed, ...added)

/** Puts texts, a line each, in the place of what lies between two points. */
export function replaceBetween(blocks: Blocks, { from, to }: Stretch, texts: readonly string[] = ['']): Edit {
  const first = blocks[from.line]!
  const last = blocks[to.line]!
  const [head, tail] = [first.text.slice(0, from.offset), last.text.slice(to.offset)]
  // Pictures at the edges that aren't part of it.
  const above = isPicture(first.type) && from.offset > 0 ? [first] : []
  const below = isPicture(last.type) && to.offset === 0 ? [last] : []
  const found = blocks.slice(from.line, to.line + 1).find(({ type }) => !isPicture(type))
  const host = found ?? newLine('text', '')
  const written = [...texts]
  const start = from.line + above.length
  const caret = {
    line: start + written.length - 1,
    offset: written.at(-1)!.length + (written.length === 1 ? head.length : 0),
  }
  written[0] = head + written[0]
  written[written.length - 1] += tail
  const lines = written.map((line, at) =>
    at ? newLine(NEXT_TYPE[host.type], line) : host.text === line ? host : { ...host, text: line },
  )
  const next = put(blocks, from.line, to.line - from.line + 1, ...above, ...lines, ...below)
  const isNothing = !found && next.length === 1 && !texts.join('')
  return { blocks: isNothing ? emptyNote() : next, caret }
}

/** Enter. On an empty line of a list it ends the list. */
export function breakLine(blocks: Blocks, { line, offset }: Point): Edit {
  const block = blocks[line]!
  if (isPicture(block.type)) return replaceBetween(blocks, { from: { line, offset }, to: { line, offset } })
  const [before, after] = [block.text.slice(0, offset), block.text.slice(offset)]
  if (isList(block.type) && !before.trim() && !after)
    return { blocks: put(blocks, line, 1, plain(block)), caret: { line, offset: 0 } }
  const kept = after ? { ...block, text: before } : block
  return {
    blocks: put(blocks, line, 1, kept, newLine(NEXT_TYPE[block.type], after)),
    caret: { line: line + 1, offset: 0 },
  }
}

function join(blocks: Blocks, line: number): Edit {
  const [above, below] = [blocks[line]!, blocks[line + 1]!]
  const joined = below.text ? { ...above, text: above.text + below.text } : above
  return { blocks: put(blocks, line, 2, joined), caret: { line, offset: above.text.length } }
}

/** Backspace at the start of a line. Null: there is nothing before it. */
export function joinAbove(blocks: Blocks, line: number): Edit | null {
  const block = blocks[line]!
  const above = blocks[line - 1]
  if (isList(block.type)) return { blocks: put(blocks, line, 1, plain(block)), caret: { line, offset: 0 } }
  if (!above) return null
  if (isPicture(above.type)) return { blocks: put(blocks, line - 1, 1), caret: { line: line - 1, offset: 0 } }
  return join(blocks, line - 1)
}

/** Delete at the end of a line. Null: there is nothing behind it. */
export function joinBelow(blocks: Blocks, line: number): Edit | null {
  const below = blocks[line + 1]
  if (!below) return null
  if (!isPicture(below.type)) return join(blocks, line)
  return { blocks: put(blocks, line + 1, 1), caret: { line, offset: blocks[line]!.text.length } }
}

export const tick = (blocks: Blocks, line: number): Edit => {
  const block = blocks[line]!
  return {
    blocks: put(blocks, line, 1, { ...block, done: !block.done }),
    caret: { line, offset: block.text.length },
  }
}

/** `done` says whether a check is ticked, and stays with no other line. */
const retyped = (block: NoteBlock, type: BlockType): NoteBlock => ({ ...block, type, done: false })

/**
 * Gives a line another type. With a part of it selected only that part gets it, as a line of its own. `toggles`: the
 * type that a line has already is taken away.
 */
export function changeType(
  blocks: Blocks,
  line: number,
  selected: TextRange | null,
  type: BlockType,
  toggles: boolean,
): Edit {
  const block = blocks[line]!
  const { text } = block
  const caret = { line, offset: text.length }
  if (isPicture(block.type)) return { blocks, caret }
  const inside = text.slice(selected?.start, selected?.end).trim()
  const before = text.slice(0, selected?.start).trimEnd()
  const after = text.slice(selected?.end).trimStart()
  if (!selected || !inside || !(before || after)) {
    const next = toggles && block.type === type ? 'text' : type
    return { blocks: put(blocks, line, 1, retyped(block, next)), caret }
  }
  const rest = (text: string) => ({
    ...newLine(block.type, text),
    ...(block.type === 'check' && { done: false }),
  })
  const lines = [
    ...(before ? [{ ...block, text: before }] : []),
    { ...newLine(type, inside), ...(type === 'check' && { done: false }) },
    ...(after ? [rest(after)] : []),
  ]
  return {
    blocks: put(blocks, line, 1, ...lines),
    caret: { line: line + (before ? 1 : 0), offset: inside.length },
  }
}

/** Puts a picture at a place in a line; null: at the end of the note. */
export function insertPicture(blocks: Blocks, at: Point | null, picture: NoteBlock): Edit {
  const line = at?.line ?? blocks.length - 1
  const block = blocks[line]!
  const next = { line: line + 2, offset: 0 }
  if (!at || isPicture(block.type))
    return { blocks: put(blocks, line + 1, 0, picture, newLine('text', '')), caret: next }
  const [before, after] = [block.text.slice(0, at.offset), block.text.slice(at.offset)]
  if (!before && after) return { blocks: put(blocks, line, 0, picture), caret: { line: line + 1, offset: 0 } }
  const rest = newLine(after ? NEXT_TYPE[block.type] : 'text', after)
  if (after && rest.type === 'check') rest.done = block.done
  return { blocks: put(blocks, line, 1, { ...block, text: before }, picture, rest), caret: next }
}

/** The caret goes to what stood below it. */
export function removeBlock(blocks: Blocks, line: number): Edit {
  const rest = put(blocks, line, 1)
  if (!rest.length) return { blocks: emptyNote(), caret: { line: 0, offset: 0 } }
  return { blocks: rest, caret: { line: Math.min(line, rest.length - 1), offset: 0 } }
}
