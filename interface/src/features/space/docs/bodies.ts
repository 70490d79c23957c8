import { onStoredElsewhere, storage } from '@/lib/storage/storage'
import { type NoteBlock, soundBlocks } from '../note/blocks'
import { type SheetPage, soundPages } from '../sheet/cells'
import { findsRoom, storeSafely } from './last-writes'

export type NoteDoc = { kind: 'note'; blocks: readonly NoteBlock[] }
export type SheetDoc = { kind: 'sheet'; pages: readonly SheetPage[] }
export type SpaceDoc = NoteDoc | SheetDoc

const keyOf = (owner: string, id: string) => `velmo.space.${owner}.doc.${id}`

/** Keys of what found no room in the storage. */
const homeless = new Set<string>()

function write(key: string, text: string): boolean {
  const written = storeSafely(key, text)
  if (written) homeless.delete(key)
  else homeless.add(key)
  return written
}

/** False: it waits until there is room for it. */
export const writeBody = (owner: string, id: string, doc: SpaceDoc): boolean =>
  write(keyOf(owner, id), JSON.stringify(doc))

function parse(text: string): SpaceDoc | null {
  try {
    const doc = JSON.parse(text) as SpaceDoc | null
    if (doc?.kind === 'note')
      return Array.isArray(doc.blocks) ? { ...doc, blocks: soundBlocks(doc.blocks) } : null
    return Array.isArray(doc?.pages) ? { ...doc, pages: soundPages(doc.pages) } : null
  } catch {
    return null
  }
}

/** The caller's own copy, with all that is sound in it; null for one that isn't there or can't be read. */
export function readDoc(owner: string, id: string): SpaceDoc | null {
  const text = storage.get(keyOf(owner, id))
  return text ? parse(text) : null
}

/** Tells when another tab has saved it. */
export const onBodyElsewhere = (owner: string, id: string, tell: () => void) =>
  onStoredElsewhere(keyOf(owner, id), tell)

export function removeBody(owner: string, id: string) {
  const key = keyOf(owner, id)
  homeless.delete(key)
  storeSafely(key, null)
}

/** Whether what was typed last has found no room yet. */
export const isHomeless = (owner: string, id: string) => homeless.has(keyOf(owner, id))
export const someHomeless = () => homeless.size > 0

export const hasBody = (owner: string, id: string) => storage.get(keyOf(owner, id)) !== null

/** Whoever fits is written. */
export function houseBodies() {
  for (const key of [...homeless]) {
    const text = storage.get(key)
    // Deleted in another tab.
    if (text === null) homeless.delete(key)
    else if (findsRoom(key, text)) write(key, text)
  }
}
