/*
 * Joins an editable element to the editor that holds the note's blocks. Typing within a line is
 * left to the browser and read back on input; key commands, pasting, dropping, checks and pictures
 * are taken over by listeners and go through the editor. While an input method is composing,
 * beforeinput isn't taken over. All listeners hang on one signal, so ending the body releases them
 * together.
 */
import { commandLetter, isComposing } from '@/lib/keys'
import { replaceBetween, tick } from '../note/edits'
import { isPicture } from '../note/marks'
import { select } from './caret'
import { createEditor, type Format, type Options } from './editor'
import { createExchange } from './exchange'
import { followPage } from './reading'
import { takeOver } from './rules'

/**
 * These are places on the keyboard, not letters, so the commands work in a layout that writes
 * other letters there.
 */
const FORMAT_KEYS: Record<string, Format> = { KeyB: 'bold', KeyI: 'italic', KeyK: 'link' }
/** Where a key doesn't say its place, as on some remote screens. */
const CYRILLIC: Record<string, string> = { я: 'z', н: 'y' }

/**
 * Makes an element of the page a note that one edits. The browser writes into the lines, and what it wrote is read back;
 * whatever concerns more than one line is done here.
 */
export function createBody(root: HTMLElement, options: Options) {
  let composing = false
  const editor = createEditor(root, options)
  const { selection, lines } = editor
  editor.show(options.blocks)
  const page = followPage(editor, () => composing)
  const exchange = createExchange(editor)

  /** An input method writes into a line only. */
  function compose() {
    // A caret that is in the line but outside its text, as before the circle of a check, is moved
    // into the text. A wider selection, or one at a picture, is replaced through the editor before
    // composing starts.
    const stretch = selection.read()
    if (stretch && !editor.isInText(stretch)) {
      if (editor.isInLine(stretch) && stretch.from.offset === stretch.to.offset)
        select(editor.shown(), stretch.from)
      else editor.change(replaceBetween(editor.blocks(), stretch))
    }
    composing = true
  }

  function endComposing() {
    // Cleared before reading back, because the page follower asks for this flag.
    composing = false
    page.readBack()
    const block = editor.blocks()[selection.read()?.from.line ?? -1]
    if (block && !isPicture(block.type)) page.readLine(lines.elementOf(block)!)
  }

  function key(event: KeyboardEvent) {
    const { key, code, shiftKey } = event
    if (!(event.ctrlKey || event.metaKey) || event.altKey || isComposing(event)) return
    const take = (run: () => void) => {
      event.preventDefault()
      run()
    }
    // Undo and redo are looked up by letter, so they go with the layout. With Shift, Z means redo,
    // and Y means redo either way.
    const letter = commandLetter(event) ?? CYRILLIC[key.toLowerCase()]
    if (letter === 'z' || letter === 'y')
      return take(() => editor.travel(letter === 'y' || shiftKey ? 'redo' : 'undo'))
    // The commands below are meant without Shift; with it the key stays with the browser.
    if (shiftKey) return
    if (letter === 'a') return take(selection.all)
    const format = FORMAT_KEYS[code]
    if (format) return take(() => editor.format(format))
    // With no selection the line is -1, which has no block, so nothing is ticked.
    const line = selection.read()?.from.line ?? -1
    if (key === 'Enter' && editor.blocks()[line]?.type === 'check')
      take(() => editor.change(tick(editor.blocks(), line)))
  }

  /** The block of the check or the picture that was pressed. */
  function pressed({ target }: Event, part: string) {
    const line = target instanceof Element && target.closest(part) && target.closest('[data-id]')
    return line ? lines.blockOf(line) : undefined
  }

  function pressCheck(event: MouseEvent) {
    const block = pressed(event, '[data-check]')
    if (!block) return
    // Keeps the browser from moving the caret to the circle on mousedown.
    event.preventDefault()
    editor.change(tick(editor.blocks(), editor.blocks().indexOf(block)))
  }

  function openPicture(event: Event) {
    const block = pressed(event, '[role=button]')
    if (!block) return
    event.preventDefault()
    options.onPicture(block)
  }

  const over = new AbortController()
  const { signal } = over
  function listen<Name extends keyof HTMLElementEventMap>(
    names: readonly Name[],
    hear: (event: HTMLElementEventMap[Name]) => void,
  ) {
    // The handler runs first and the skip follows it, even when the handler had nothing to do.
    const run = (event: HTMLElementEventMap[Name]) => {
      hear(event)
      page.skip()
    }
    for (const name of names) root.addEventListener(name, run, { signal })
  }
  listen(['beforeinput'], event => composing || takeOver(editor, event))
  // Goes past listen, since what the browser wrote must be read back here and not skipped.
  root.addEventListener('input', () => page.readBack(), { signal })
  listen(['compositionstart'], compose)
  listen(['compositionend'], endComposing)
  listen(['keydown'], key)
  listen(['keydown'], event => (event.key === 'Enter' || event.key === ' ') && openPicture(event))
  listen(['paste'], exchange.paste)
  listen(['copy', 'cut'], exchange.copy)
  listen(['dragstart', 'dragend'], exchange.drag)
  listen(['drop'], exchange.drop)
  listen(['mousedown'], pressCheck)
  listen(['click'], openPicture)
  listen(['focus'], selection.comeBack)
  // The page tells of selection changes on the document, wherever they happen, so those made while
  // the focus is outside the note are passed over.
  const hearSelection = () => {
    if (!root.contains(document.activeElement)) return
    selection.follow()
    editor.report()
  }
  document.addEventListener('selectionchange', hearSelection, { signal })

  return {
    put(edit: Parameters<typeof editor.put>[0]) {
      editor.put(edit)
      page.skip()
    },
    follow(blocks: Parameters<typeof editor.follow>[0]) {
      editor.follow(blocks)
      page.skip()
    },
    focus: () => select(editor.shown(), { line: 0, offset: 0 }),
    end() {
      over.abort()
      page.end()
    },
  }
}

export type Body = ReturnType<typeof createBody>
