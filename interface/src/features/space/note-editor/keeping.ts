import { later } from '@/lib/timers'
import { isHomeless, readDoc } from '../docs/bodies'
import { saveDoc } from '../docs/store'
import { type Blocks, emptyNote, soundBlocks } from '../note/blocks'
import type { NoteBodyHandle } from '../note-body/NoteBody'

const PAUSE_MS = 500
/** Whoever types without a pause is saved as often. */
const LONGEST_MS = 1000

function createOpened(owner: string, id: string, close: () => void) {
  const doc = readDoc(owner, id)
  let blocks = doc?.kind === 'note' ? soundBlocks(doc.blocks) : emptyNote()
  let changedAt: number | null = null
  let stopWaiting = () => {}
  let full = isHomeless(owner, id)
  let holders = 0

  const opened = {
    /** Where it is shown now. */
    view: null as NoteBodyHandle | null,
    /** Told once when there is no room left, and not with every word. */
    onFull: () => {},
    blocks: () => blocks,
    isFull: () => full,
    save() {
      stopWaiting()
      if (changedAt === null) return
      changedAt = null
      const before = full
      full = !saveDoc(owner, id, { kind: 'note', blocks })
      if (full && !before) opened.onFull()
    },
    change(next: Blocks) {
      blocks = next
      changedAt ??= Date.now()
      stopWaiting()
      stopWaiting = later(Math.max(0, Math.min(PAUSE_MS, changedAt + LONGEST_MS - Date.now())), opened.save)
    },
    /** Until the answer is called, whoever opens the note gets this one. */
    hold() {
      holders++
      return () => {
        opened.save()
        if (--holders === 0) close()
      }
    },
  }
  return opened
}

export type OpenedNote = ReturnType<typeof createOpened>

const open = new Map<string, OpenedNote>()

/**
 * A note for as long as something may still change it; it belongs to whoever opened it. A screen that is on its way out
 * and the next one of the same note share it, or the last words would be missing there.
 */
export function openNote(owner: string, id: string): OpenedNote {
  const key = `${owner} ${id}`
  const found = open.get(key)
  if (found) return found
  const opened = createOpened(owner, id, () => {
    if (open.get(key) === opened) open.delete(key)
  })
  open.set(key, opened)
  return opened
}
