import { newId } from '../docs/new-id'
import { type Blocks, emptyNote, isList, type NoteBlock } from '../note/blocks'
import {
  breakLine,
  type Edit,
  joinAbove,
  joinBelow,
  type Point,
  replaceBetween,
  type Stretch,
  tick,
} from '../note/edits'
import { createHistory } from '../note/history'
import type { TextRange } from '../note/mark-nodes'
import { isPicture } from '../note/marks'
import { select, selectedIn, stretchOf } from './caret'
import { createLines, type PictureWords, shownText, textIn, withoutUnseen } from './lines'

/** The line with the caret, and what of its text is selected; null when the selection goes beyond it. */
export type Held = { block: NoteBlock; range: TextRange | null }

export type Format = 'bold' | 'italic' | 'link'

type Options = {
  blocks: Blocks
  words: () => PictureWords
  onBlocks: (blocks: Blocks) => void
  onHold: (held: Held | null) => void
  onFormat: (format: Format) => void
  onPicture: (block: NoteBlock) => void
}

const FORMAT_KEYS: Record<string, Format> = { KeyB: 'bold', KeyI: 'italic', KeyK: 'link' }
const FORMAT_INPUTS: Record<string, Format> = { formatBold: 'bold', formatItalic: 'italic' }
/** With Ctrl or Cmd, also where the keys bear Cyrillic letters. */
const UNDO_KEYS = 'zZyян'
const REDO_KEYS = 'yн'

/** What the browser may put into a line by itself. Everything else would bring its own formats. */
const OWN_INSERTS =
  /^insert(Text|ReplacementText|CompositionText|FromComposition|DeleteComposition|Transpose|FromYank|DictationResult)$/

const isSame = (a: Point, b: Point) => a.line === b.line && a.offset === b.offset
const linesOf = (text: string) => withoutUnseen(text).split(/\r\n?|\n/)

/**
 * Makes an element of the page a note that one edits. The browser writes into the lines, and what it wrote is read back;
 * whatever concerns more than one line is done here.
 */
export function createBody(root: HTMLElement, options: Options) {
  let blocks = options.blocks
  let composing = false
  const lines = createLines(root, options.words)
  const history = createHistory()
  const watch = new MutationObserver(readBack)

  const shown = () => ({ root, lines, blocks })
  /** Everything is selected while the page's selection is this one, which can't begin or end at a picture. */
  let whole: Stretch | null = null

  function selected(): Stretch | null {
    const stretch = selectedIn(shown())
    if (!whole || !stretch || !isSame(whole.from, stretch.from) || !isSame(whole.to, stretch.to))
      return stretch
    const last = blocks.at(-1)!
    const to = { line: blocks.length - 1, offset: isPicture(last.type) ? 1 : last.text.length }
    return { from: { line: 0, offset: 0 }, to }
  }

  function selectAll() {
    const isText = ({ type }: NoteBlock) => !isPicture(type)
    const last = blocks.findLastIndex(isText)
    whole = {
      from: { line: blocks.findIndex(isText), offset: 0 },
      to: { line: last, offset: blocks[last]!.text.length },
    }
    select(shown(), whole.from, whole.to)
    root.toggleAttribute('data-all', true)
  }

  function hearSelection() {
    if (!root.contains(document.activeElement)) return
    // The browser gives up on a note that begins or ends with a picture.
    if (document.activeElement === root && !document.getSelection()!.rangeCount) return selectAll()
    const stretch = whole && selectedIn(shown())
    if (!stretch || !isSame(whole!.from, stretch.from) || !isSame(whole!.to, stretch.to)) {
      whole = null
      root.toggleAttribute('data-all', false)
    }
    report()
  }
  const typeAt = ({ line }: Point) => blocks[line]?.type ?? 'text'
  const lengthAt = ({ line }: Point) => blocks[line]?.text.length ?? 0

  function markEmpty() {
    const empty = !isList(blocks[0]!.type) && blocks.every(({ type, text }) => !text && !isPicture(type))
    if (empty !== root.hasAttribute('data-empty')) root.toggleAttribute('data-empty', empty)
  }

  function show(next: Blocks) {
    blocks = next
    whole = null
    lines.draw(next)
    watch.takeRecords()
    markEmpty()
  }

  function put({ blocks: next, caret, end }: Edit) {
    show(next)
    select(shown(), caret, end)
    lines.elementOf(next[caret.line]!)?.scrollIntoView({ block: 'nearest' })
    report()
  }

  /** A step of its own, unless it goes on with what is being typed. */
  function change(edit: Edit | null, typing = false) {
    if (!edit) return
    history.record(blocks, typing)
    put(edit)
    options.onBlocks(blocks)
  }

  function travel(step: 'undo' | 'redo') {
    const found = history.go(step, blocks)
    if (!found) return
    const first = found.findIndex((block, at) => block !== blocks[at])
    const line = first < 0 ? found.length - 1 : first
    put({
      blocks: found,
      caret: { line, offset: isPicture(found[line]!.type) ? 1 : found[line]!.text.length },
    })
    options.onBlocks(found)
  }

  function report() {
    const stretch = selected()
    const block = stretch && blocks[stretch.from.line]
    if (!block) return options.onHold(null)
    const { from, to } = stretch
    const inText = from.line === to.line && !isPicture(block.type)
    options.onHold({ block, range: inText ? { start: from.offset, end: to.offset } : null })
  }

  // What the browser has written.

  function wrote(next: Blocks) {
    history.record(blocks, true)
    blocks = next
    markEmpty()
    options.onBlocks(next)
  }

  function readBack(records = watch.takeRecords()) {
    const touched = new Set<Node>()
    for (const { target } of records) {
      if (target === root) return readAll()
      let line: Node | null = target
      while (line && line.parentNode !== root) line = line.parentNode
      if (line) touched.add(line)
    }
    for (const line of touched) if (!readLine(line as HTMLElement)) return readAll()
  }

  /** False: the browser has taken it apart. */
  function readLine(line: HTMLElement): boolean {
    const block = lines.blockOf(line)
    if (!block || !textIn(line)) return false
    const text = shownText(line)
    const next = text === block.text ? block : { ...block, text }
    if (next !== block) {
      lines.note(line, next)
      wrote(blocks.with(blocks.indexOf(block), next))
    }
    if (composing || lines.isSound(line, next)) return true
    const caret = selected()
    lines.redraw(line)
    watch.takeRecords()
    if (caret) select(shown(), caret.from, caret.to)
    return true
  }

  function readAll() {
    const caret = selected()
    const ids = new Set<string>()
    const next = [...root.childNodes].flatMap((line): NoteBlock[] => {
      const block = lines.blockOf(line)
      if (block && isPicture(block.type)) return [block]
      const text = shownText(line)
      const { id = newId(), type = 'text', done } = block ?? {}
      const fresh = ids.has(id) ? newId() : id
      ids.add(fresh)
      return [
        block && block.text === text ? block : { id: fresh, type, text, ...(done !== undefined && { done }) },
      ]
    })
    wrote(next.length ? next : emptyNote())
    if (caret) put({ blocks, caret: caret.from, end: caret.to })
    else show(blocks)
  }

  // What is taken out of the browser's hands.

  /** Whether the browser can change it without touching another line. */
  const isInLine = ({ from, to }: Stretch) => from.line === to.line && !isPicture(typeAt(from))

  /** Whether it changes nothing but the text, either: a selection may begin before the circle of a check. */
  function isInText(stretch: Stretch) {
    const { anchorNode, focusNode } = document.getSelection()!
    const place = isInLine(stretch) ? textIn(lines.elementOf(blocks[stretch.from.line]!)!) : null
    return Boolean(place?.contains(anchorNode) && place.contains(focusNode))
  }

  function remove(event: InputEvent, stretch: Stretch) {
    const { from, to } = stretch
    const take = (edit: Edit | null) => {
      event.preventDefault()
      change(edit)
    }
    if (!isSame(from, to)) return isInText(stretch) ? undefined : take(replaceBetween(blocks, stretch))
    const forward = event.inputType.endsWith('Forward')
    const { line } = from
    if (isPicture(typeAt(from))) {
      // With the caret beside a picture, the key that goes over it takes it away.
      const over = forward ? from.offset === 0 : from.offset === 1
      const picture = { from: { line, offset: 0 }, to: { line, offset: 1 } }
      return take(over ? replaceBetween(blocks, picture) : null)
    }
    if (forward ? from.offset === lengthAt(from) : from.offset === 0)
      return take(forward ? joinBelow(blocks, line) : joinAbove(blocks, line))
    const [range] = event.getTargetRanges()
    if (!range || isInLine(stretchOf(shown(), range))) return
    // A word or a line that begins in the next one ends here.
    const edge = { line, offset: forward ? lengthAt(from) : 0 }
    take(replaceBetween(blocks, forward ? { from, to: edge } : { from: edge, to }))
  }

  function beforeInput(event: InputEvent) {
    const { inputType, data } = event
    const take = (run: () => void) => {
      event.preventDefault()
      run()
    }
    if (inputType.startsWith('format')) {
      const format = FORMAT_INPUTS[inputType]
      return take(() => format && options.onFormat(format))
    }
    if (inputType === 'historyUndo') return take(() => travel('undo'))
    if (inputType === 'historyRedo') return take(() => travel('redo'))
    const stretch = selected()
    if (!stretch || composing) return
    if (inputType.startsWith('delete')) return remove(event, stretch)
    if (inputType === 'insertParagraph') {
      const { blocks: rest, caret } = isSame(stretch.from, stretch.to)
        ? { blocks, caret: stretch.from }
        : replaceBetween(blocks, stretch)
      return take(() => change(breakLine(rest, caret)))
    }
    if (inputType === 'insertLineBreak') return take(() => change(replaceBetween(blocks, stretch, ['\n'])))
    if (!OWN_INSERTS.test(inputType)) return event.preventDefault()
    const text = linesOf(data ?? '')
    if (text.length > 1 || !isInText(stretch))
      take(() => change(replaceBetween(blocks, stretch, text), text.length === 1))
  }

  /** An input method writes into a line only. */
  function compose() {
    const stretch = selected()
    if (stretch && !isInText(stretch)) {
      if (isInLine(stretch) && isSame(stretch.from, stretch.to)) select(shown(), stretch.from)
      else change(replaceBetween(blocks, stretch))
    }
    composing = true
  }

  function endComposing() {
    composing = false
    const line = selected()?.from.line
    const element = line === undefined ? undefined : lines.elementOf(blocks[line]!)
    readBack()
    if (element) readLine(element)
  }

  function key(event: KeyboardEvent) {
    const { key, code, shiftKey } = event
    if (!(event.ctrlKey || event.metaKey) || event.altKey || event.isComposing) return
    const take = (run: () => void) => {
      event.preventDefault()
      run()
    }
    if (UNDO_KEYS.includes(key))
      return take(() => travel(REDO_KEYS.includes(key) || shiftKey ? 'redo' : 'undo'))
    if (code === 'KeyA' && !shiftKey) return take(selectAll)
    const format = FORMAT_KEYS[code]
    if (format && !shiftKey) return take(() => options.onFormat(format))
    const at = selected()?.from
    if (key === 'Enter' && at && typeAt(at) === 'check') take(() => change(tick(blocks, at.line)))
  }

  // Only plain text comes in and goes out.

  function insert(text: string, stretch = selected()) {
    if (text && stretch) change(replaceBetween(blocks, stretch, linesOf(text)))
  }

  function paste(event: ClipboardEvent) {
    event.preventDefault()
    insert(event.clipboardData?.getData('text/plain') ?? '')
  }

  function textOf({ from, to }: Stretch): string {
    const texts = blocks.slice(from.line, to.line + 1).map(({ text }, at, all) => {
      const end = at === all.length - 1 ? to.offset : undefined
      return text.slice(at ? 0 : from.offset, end)
    })
    return texts.filter((_, at) => !isPicture(blocks[from.line + at]!.type)).join('\n')
  }

  function copy(event: ClipboardEvent) {
    const stretch = selected()
    if (!stretch || isSame(stretch.from, stretch.to)) return
    event.preventDefault()
    event.clipboardData?.setData('text/plain', textOf(stretch))
    if (event.type === 'cut') change(replaceBetween(blocks, stretch))
  }

  /** What is being dragged out of the note itself. */
  let dragged: Stretch | null = null

  function drop(event: DragEvent) {
    event.preventDefault()
    const text = event.dataTransfer?.getData('text/plain') ?? ''
    const range = document.caretRangeFromPoint(event.clientX, event.clientY)
    if (!text || !range || !root.contains(range.startContainer)) return
    const { from: at } = stretchOf(shown(), range)
    if (!dragged) return insert(text, { from: at, to: at })
    const { from, to } = dragged
    const before = (a: Point, b: Point) => a.line < b.line || (a.line === b.line && a.offset < b.offset)
    const isInside = !before(at, from) && !before(to, at)
    if (isInside) return
    const moved = linesOf(textOf(dragged))
    // The later place first: the earlier one then still is where it was.
    const late = before(to, at)
    const first = late ? replaceBetween(blocks, { from: at, to: at }, moved) : replaceBetween(blocks, dragged)
    const second = late
      ? replaceBetween(first.blocks, dragged)
      : replaceBetween(first.blocks, { from: at, to: at }, moved)
    change(second)
  }

  function press(event: Event) {
    const { target } = event
    if (!(target instanceof Element)) return
    let line: Element | null = target
    while (line && line.parentNode !== root) line = line.parentElement
    const block = line && lines.blockOf(line)
    if (!block) return
    const isCheck = target.closest('[data-check]') !== null
    if (event.type === 'mousedown') {
      if (!isCheck) return
      event.preventDefault()
      change(tick(blocks, blocks.indexOf(block)))
    } else if (isPicture(block.type)) options.onPicture(block)
  }

  function pressKey(event: KeyboardEvent) {
    const { target, key } = event
    if (!(target instanceof HTMLElement) || target.role !== 'button' || (key !== 'Enter' && key !== ' '))
      return
    event.preventDefault()
    press(event)
  }

  const over = new AbortController()
  const { signal } = over
  root.addEventListener('beforeinput', beforeInput, { signal })
  root.addEventListener('input', () => readBack(), { signal })
  root.addEventListener('compositionstart', compose, { signal })
  root.addEventListener('compositionend', endComposing, { signal })
  root.addEventListener('keydown', key, { signal })
  root.addEventListener('keydown', pressKey, { signal })
  root.addEventListener('paste', paste, { signal })
  root.addEventListener('copy', copy, { signal })
  root.addEventListener('cut', copy, { signal })
  root.addEventListener('dragstart', () => (dragged = selected()), { signal })
  root.addEventListener('dragend', () => (dragged = null), { signal })
  root.addEventListener('drop', drop, { signal })
  root.addEventListener('mousedown', press, { signal })
  root.addEventListener('click', press, { signal })
  document.addEventListener('selectionchange', hearSelection, { signal })

  show(blocks)
  watch.observe(root, { childList: true, characterData: true, subtree: true })

  return {
    /** Shows what was changed elsewhere; for undoing it belongs to the step before. */
    put,
    focus: () => select(shown(), { line: 0, offset: lengthAt({ line: 0, offset: 0 }) }),
    end() {
      over.abort()
      watch.disconnect()
    },
  }
}

export type Body = ReturnType<typeof createBody>
