import { later } from '@/lib/timers'
import { isHomeless, readDoc } from '../docs/bodies'
import { saveDoc } from '../docs/store'
import { type Blocks, emptyNote, soundBlocks } from '../note/blocks'

const PAUSE_MS = 500
/** Whoever types without a pause is saved as often. */
const LONGEST_MS = 1000

/** A note that is open, for as long as something may still change it: it belongs to whoever opened it. */
export function openNote(owner: string, id: string, onFull: () => void) {
  const doc = readDoc(owner, id)
  let blocks = doc?.kind === 'note' ? soundBlocks(doc.blocks) : emptyNote()
  let changedAt: number | null = null
  let stopWaiting = () => {}
  let full = isHomeless(owner, id)

  function save() {
    stopWaiting()
    if (changedAt === null) return
    changedAt = null
    const before = full
    full = !saveDoc(owner, id, { kind: 'note', blocks })
    // Told once, and not with every word.
    if (full && !before) onFull()
  }

  return {
    blocks: () => blocks,
    isFull: () => full,
    save,
    change(next: Blocks) {
      blocks = next
      changedAt ??= Date.now()
      stopWaiting()
      stopWaiting = later(Math.max(0, Math.min(PAUSE_MS, changedAt + LONGEST_MS - Date.now())), save)
    },
  }
}
