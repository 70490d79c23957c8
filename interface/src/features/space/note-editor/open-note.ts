/*
 * Sets up how open notes are read, followed and written; anything that isn't a note reads as an
 * empty one.
 */
import { keepSame, sameData } from '@/lib/messenger/same-fields'
import { keeperOf } from '../keeping'
import { type Blocks, emptyNote } from '../note/blocks'
import type { NoteBodyHandle } from '../note-body/NoteBody'

export const openNote = keeperOf<Blocks, NoteBodyHandle>({
  read: doc => (doc?.kind === 'note' ? doc.blocks : emptyNote()),
  follow(now, doc, view) {
    if (doc.kind !== 'note') return now
    const blocks = keepSame(now, doc.blocks, sameData)
    // Unchanged data keeps its identity, so the view isn't disturbed for nothing.
    if (blocks !== now) view?.follow(blocks)
    return blocks
  },
  write: blocks => ({ doc: { kind: 'note', blocks } }),
})
