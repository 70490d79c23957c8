import { keeperOf } from '../keeping'
import { type Blocks, emptyNote, soundBlocks } from '../note/blocks'
import type { NoteBodyHandle } from '../note-body/NoteBody'

export const openNote = keeperOf<Blocks, NoteBodyHandle>({
  read: doc => (doc?.kind === 'note' ? soundBlocks(doc.blocks) : emptyNote()),
  write: blocks => ({ doc: { kind: 'note', blocks } }),
})
