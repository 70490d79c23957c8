import { onStoredElsewhere, storage } from '@/lib/storage/storage'
import { type NoteBlock, soundBlocks } from '../note/blocks'
import { type SheetPage, soundPages } from '../sheet/cells'
import { storeSafely } from './last-writes'

export type NoteDoc = { kind: 'note'; blocks: readonly NoteBlock[] }
export type SheetDoc = { kind: 'sheet'; pages: readonly SheetPage[] }
export type SpaceDoc = NoteDoc | SheetDoc

const keyOf = (owner: string, id: string) => `velmo.space.${owner}.doc.${id}`

/** What found no room in the storage, as it would be written there. */
const homeless = new Map<string, string>()

function keep(key: string, text: string | null) {
  if (text === null) homeless.delete(key)
  else homeless.set(key, text)
}

/** False: it is kept as long as the page lives, until there is room for it. */
export function writeBody(owner: string, id: string, doc: SpaceDoc): boolean {
  const key = keyOf(owner, id)
  const text = JSON.stringify(doc)
  const written = storeSafely(key, text)
  keep(key, written ? null : text)
  return written
}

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
  const key = keyOf(owner, id)
  const text = homeless.get(key) ?? storage.get(key)
  return text ? parse(text) : null
}

/** Tells when another tab has saved it. */
export const onBodyElsewhere = (owner: string, id: string, tell: () => void) =>
  onStoredElsewhere(keyOf(owner, id), tell)

export function removeBody(owner: string, id: string) {
  const key = keyOf(owner, id)
  keep(key, null)
  storeSafely(key, null)
}

/** Whether what was typed last has found no room yet. */
export const isHomeless = (owner: string, id: string) => homeless.has(keyOf(owner, id))
export const someHomeless = () => homeless.size > 0

export const hasBody = (owner: string, id: string) =>
  isHomeless(owner, id) || storage.get(keyOf(owner, id)) !== null

/** Whoever fits is written. */
export function houseBodies() {
  for (const [key, text] of [...homeless]) if (storeSafely(key, text)) keep(key, null)
}
