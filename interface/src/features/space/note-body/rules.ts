import {
  breakLine,
  type Edit,
  isCaret,
  joinAbove,
  joinBelow,
  replaceBetween,
  type Stretch,
} from '../note/edits'
import { isPicture } from '../note/marks'
import { stretchOf } from './caret'
import type { Editor, Format } from './editor'
import { linesOf } from './exchange'

const FORMATS: Record<string, Format> = { formatBold: 'bold', formatItalic: 'italic' }

/** What the browser may put into a line by itself. Everything else would bring its own formats. */
const OWN_INSERTS =
  /^insert(Text|ReplacementText|CompositionText|FromComposition|DeleteComposition|Transpose|FromYank|DictationResult)$/

/** What becomes of the note when the browser is about to delete; undefined: it may do so itself. */
function deletion(editor: Editor, event: InputEvent, stretch: Stretch): Edit | null | undefined {
  const blocks = editor.blocks()
  const { from, to } = stretch
  if (!isCaret(stretch)) return editor.isInText(stretch) ? undefined : replaceBetween(blocks, stretch)
  const forward = event.inputType.endsWith('Forward')
  const { line, offset } = from
  const { type, text } = blocks[line]!
  if (isPicture(type)) {
    // With the caret beside a picture, the key that goes over it takes it away.
    const over = forward ? offset === 0 : offset === 1
    return over ? replaceBetween(blocks, { from: { line, offset: 0 }, to: { line, offset: 1 } }) : null
  }
  if (forward && offset === text.length) return joinBelow(blocks, line)
  if (!forward && offset === 0) return joinAbove(blocks, line)
  const [range] = event.getTargetRanges()
  if (!range || editor.isInLine(stretchOf(editor.shown(), range))) return undefined
  // A word that goes on in another line ends here.
  const edge = { line, offset: forward ? text.length : 0 }
  return replaceBetween(blocks, forward ? { from, to: edge } : { from: edge, to })
}

/** Takes out of the browser's hands whatever concerns more than the text of one line. */
export function takeOver(editor: Editor, event: InputEvent) {
  const { inputType, data } = event
  const take = (run: () => void) => {
    event.preventDefault()
    run()
  }
  if (inputType.startsWith('format')) {
    const format = FORMATS[inputType]
    return take(() => format && editor.format(format))
  }
  if (inputType.startsWith('history'))
    return take(() => editor.travel(inputType === 'historyUndo' ? 'undo' : 'redo'))
  const stretch = editor.selection.read()
  if (!stretch) return
  // Arrow keys may leave the caret before the circle of a check, which the browser would delete.
  if (isCaret(stretch) && editor.isInLine(stretch) && !editor.isInText(stretch))
    editor.selection.set(stretch.from)
  const blocks = editor.blocks()
  if (inputType.startsWith('delete')) {
    const edit = deletion(editor, event, stretch)
    return edit === undefined ? undefined : take(() => editor.change(edit))
  }
  if (inputType === 'insertParagraph') {
    const rest = isCaret(stretch) ? { blocks, caret: stretch.from } : replaceBetween(blocks, stretch)
    return take(() => editor.change(breakLine(rest.blocks, rest.caret)))
  }
  if (inputType === 'insertLineBreak')
    return take(() => editor.change(replaceBetween(blocks, stretch, ['\n'])))
  if (!OWN_INSERTS.test(inputType)) return event.preventDefault()
  // A corrected word comes as if it were dropped.
  const text = linesOf(data ?? event.dataTransfer?.getData('text/plain') ?? '')
  if (text.length > 1 || !editor.isInText(stretch))
    take(() => editor.change(replaceBetween(blocks, stretch, text), text.length === 1))
}
