import type { Blocks, NoteBlock } from '../note/blocks'
import { isList } from '../note/blocks'
import type { Edit, Point, Stretch } from '../note/edits'
import { createHistory } from '../note/history'
import type { TextRange } from '../note/mark-nodes'
import { isPicture } from '../note/marks'
import { createLines, type PictureWords, textIn } from './lines'
import { createSelection } from './selection'

/** The line with the caret, and what of its text is selected; null when the selection goes beyond it. */
export type Held = { block: NoteBlock; range: TextRange | null }

export type Format = 'bold' | 'italic' | 'link'

export type Options = {
  blocks: Blocks
  words: () => PictureWords
  onBlocks: (blocks: Blocks) => void
  onHold: (held: Held | null) => void
  onFormat: (format: Format) => void
  onPicture: (block: NoteBlock) => void
}

/** The note as it is now, in the page and in blocks, with all its steps. */
export function createEditor(root: HTMLElement, options: Options) {
  let blocks = options.blocks
  const lines = createLines(root, options.words)
  const history = createHistory()
  const shown = () => ({ root, lines, blocks })
  const selection = createSelection(root, shown)

  function markEmpty() {
    const empty = !isList(blocks[0]!.type) && blocks.every(({ type, text }) => !text && !isPicture(type))
    if (empty !== root.hasAttribute('data-empty')) root.toggleAttribute('data-empty', empty)
  }

  function show(next: Blocks) {
    blocks = next
    selection.forgetWhole()
    lines.draw(next)
    markEmpty()
  }

  function report() {
    const stretch = selection.read()
    const block = stretch && blocks[stretch.from.line]
    if (!block) return options.onHold(null)
    const { from, to } = stretch
    const inText = from.line === to.line && !isPicture(block.type)
    options.onHold({ block, range: inText ? { start: from.offset, end: to.offset } : null })
  }

  /** Shows what was changed elsewhere; for undoing it belongs to the step before. */
  function put({ blocks: next, caret, end }: Edit) {
    show(next)
    selection.set(caret, end)
    lines.elementOf(next[caret.line]!)?.scrollIntoView({ block: 'nearest' })
    report()
  }

  /** The same place in other blocks, if its line is still there. */
  function placeIn(next: Blocks, { line, offset }: Point): Point | null {
    const at = next.findIndex(({ id }) => id === blocks[line]?.id)
    return at < 0
      ? null
      : { line: at, offset: Math.min(offset, isPicture(next[at]!.type) ? 1 : next[at]!.text.length) }
  }

  const isInLine = ({ from, to }: Stretch) => from.line === to.line && !isPicture(blocks[from.line]!.type)

  return {
    root,
    lines,
    selection,
    shown,
    show,
    report,
    put,
    blocks: () => blocks,

    /** Whether the browser can change it without touching another line. */
    isInLine,
    /** Whether it changes nothing but the text, either: a selection may begin before the circle of a check. */
    isInText(stretch: Stretch) {
      const { anchorNode, focusNode } = document.getSelection()!
      const place = isInLine(stretch) ? textIn(lines.elementOf(blocks[stretch.from.line]!)!) : null
      return Boolean(place?.contains(anchorNode) && place.contains(focusNode))
    },

    /** Asks for what is selected at this moment, of which the page tells only later. */
    format(format: Format) {
      report()
      options.onFormat(format)
    },
    /** A step of its own, unless it goes on with what is being typed. */
    change(edit: Edit | null, typing = false) {
      if (!edit) return
      history.record(blocks, typing)
      put(edit)
      options.onBlocks(blocks)
    },
    /** What the browser has written; the page has it already. */
    wrote(next: Blocks) {
      history.record(blocks, true)
      blocks = next
      markEmpty()
      options.onBlocks(next)
    },
    /** Shows what was written elsewhere; to undo from here would take that away. The caret stays where it is. */
    follow(next: Blocks) {
      const held = root.contains(document.activeElement) ? selection.read() : null
      const from = held && placeIn(next, held.from)
      const to = held && placeIn(next, held.to)
      history.forget()
      show(next)
      if (from && to) selection.set(from, to)
      report()
    },
    /** The caret goes to what has changed. */
    travel(step: 'undo' | 'redo') {
      const found = history.go(step, blocks)
      if (!found) return
      const changed = found.findIndex((block, at) => block !== blocks[at])
      const line = changed < 0 ? found.length - 1 : changed
      const { type, text } = found[line]!
      put({ blocks: found, caret: { line, offset: isPicture(type) ? 1 : text.length } })
      options.onBlocks(found)
    },
  }
}

export type Editor = ReturnType<typeof createEditor>
