/*
 * Watches the page for what the browser wrote into a note and brings the editor's blocks in line
 * with it. Changed nodes are traced up to their line, and a line that still has its block and its
 * text element is read alone. If the root's own children changed, or a line can't be read that
 * way, the whole note is read and drawn again. Records of our own drawing are thrown away, or they
 * would come back as typing.
 */
import { newId } from '../docs/new-id'
import { type BlockType, emptyNote, NEXT_TYPE, type NoteBlock } from '../note/blocks'
import { isPicture } from '../note/marks'
import { select } from './caret'
import type { Editor } from './editor'
import { shownText, textIn } from './lines'

/** Of a line that the browser has split off another one, with whose attributes it comes. */
const typeOf = (line: Node): BlockType =>
  (line instanceof HTMLElement && NEXT_TYPE[line.dataset.type as BlockType]) || 'text'

/** Reads back what the browser has written, and only the lines that it touched. */
export function followPage(editor: Editor, isComposing: () => boolean) {
  const { root, lines, selection } = editor
  const watch = new MutationObserver(readBack)

  function readBack(records = watch.takeRecords()) {
    const touched = new Set<Node>()
    for (const { target } of records) {
      if (target === root) return readAll()
      let line: Node | null = target
      // A node that has already left the root climbs to null and is passed over.
      while (line && line.parentNode !== root) line = line.parentNode
      if (line) touched.add(line)
    }
    for (const line of touched) if (!readLine(line)) return readAll()
  }

  /** False: the browser has taken it apart. */
  function readLine(line: Node): boolean {
    const blocks = editor.blocks()
    const block = lines.blockOf(line)
    const at = block ? blocks.indexOf(block) : -1
    if (!block || at < 0 || !(line instanceof HTMLElement) || !textIn(line)) return false
    const text = shownText(line)
    const next = text === block.text ? block : { ...block, text }
    if (next !== block) {
      lines.note(line, next)
      // The array is copied with one block exchanged, so the other blocks stay the same objects
      // and their lines needn't be drawn.
      editor.wrote(blocks.with(at, next))
    }
    // Redrawing during a composition would replace the nodes that the input method is writing
    // into, so the line waits.
    if (isComposing() || lines.isSound(line, next)) return true
    const caret = selection.read()
    lines.redraw(line)
    if (caret) select(editor.shown(), caret.from, caret.to)
    watch.takeRecords()
    return true
  }

  function readAll() {
    const caret = selection.read()
    const ids = new Set<string>()
    const next = [...root.childNodes].map((line): NoteBlock => {
      const block = lines.blockOf(line)
      const { id = newId(), type = typeOf(line), done } = block ?? {}
      // An empty drawing shows a hint in words, which must not be read as text of the note.
      const text = isPicture(type) ? '' : shownText(line)
      const fresh = ids.has(id) ? newId() : id
      ids.add(fresh)
      if (block?.text === text) return block
      return { id: fresh, type, text, ...(done !== undefined && { done }) }
    })
    editor.wrote(next.length ? next : emptyNote())
    const blocks = editor.blocks()
    // Fewer lines may be left than the caret knew of; then the note is drawn without placing it.
    if (caret && caret.to.line < blocks.length) editor.put({ blocks, caret: caret.from, end: caret.to })
    else editor.show(blocks)
    watch.takeRecords()
  }

  watch.observe(root, { childList: true, characterData: true, subtree: true })
  return {
    readBack,
    readLine,
    /** What was just changed in the page was drawn by us. */
    skip: () => void watch.takeRecords(),
    end: () => watch.disconnect(),
  }
}
