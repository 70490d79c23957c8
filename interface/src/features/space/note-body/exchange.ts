import type { Blocks } from '../note/blocks'
import { type Edit, isBefore, isCaret, type Point, replaceBetween, type Stretch } from '../note/edits'
import { isPicture } from '../note/marks'
import { pointUnder } from './caret'
import type { Editor } from './editor'
import { withoutUnseen } from './lines'

// Only plain text comes into a note and goes out of it.

export const linesOf = (text: string) => withoutUnseen(text).split(/\r\n?|\n/)

/** Without the pictures. */
function textBetween(blocks: Blocks, { from, to }: Stretch): string {
  const texts = blocks.slice(from.line, to.line + 1).map(({ text }, at, all) => {
    const end = at === all.length - 1 ? to.offset : undefined
    return text.slice(at ? 0 : from.offset, end)
  })
  return texts.filter((_, at) => !isPicture(blocks[from.line + at]!.type)).join('\n')
}

/** Null: it was let go where it came from, or has pictures, which wouldn't arrive. */
function move(blocks: Blocks, dragged: Stretch, at: Point): Edit | null {
  if (blocks.slice(dragged.from.line, dragged.to.line + 1).some(({ type }) => isPicture(type))) return null
  const place = { from: at, to: at }
  const text = linesOf(textBetween(blocks, dragged))
  // The later place first: the earlier one then still is where it was.
  if (isBefore(dragged.to, at)) return replaceBetween(replaceBetween(blocks, place, text).blocks, dragged)
  if (isBefore(at, dragged.from)) return replaceBetween(replaceBetween(blocks, dragged).blocks, place, text)
  return null
}

export function createExchange(editor: Editor) {
  const { selection, change } = editor
  /** What is being dragged out of the note itself. */
  let dragged: Stretch | null = null

  function insert(data: DataTransfer | null, place: Stretch | null) {
    const text = data?.getData('text/plain')
    if (text && place) change(replaceBetween(editor.blocks(), place, linesOf(text)))
  }

  return {
    paste(event: ClipboardEvent) {
      event.preventDefault()
      insert(event.clipboardData, selection.read())
    },
    /** Also cuts. */
    copy(event: ClipboardEvent) {
      const stretch = selection.read()
      if (!stretch || isCaret(stretch)) return
      event.preventDefault()
      event.clipboardData?.setData('text/plain', textBetween(editor.blocks(), stretch))
      if (event.type === 'cut') change(replaceBetween(editor.blocks(), stretch))
    },
    drag({ type }: DragEvent) {
      dragged = type === 'dragstart' ? selection.read() : null
    },
    drop(event: DragEvent) {
      event.preventDefault()
      const at = pointUnder(editor.shown(), event.clientX, event.clientY)
      if (!at) return
      if (dragged) change(move(editor.blocks(), dragged, at))
      else insert(event.dataTransfer, { from: at, to: at })
    },
  }
}
