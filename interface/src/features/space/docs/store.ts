import { isDesktopApp } from '@/lib/desktop/desktop'
import { askBeforeClosing } from '@/lib/page-guard'
import { keepHere } from '@/lib/storage/keep-here'
import { onStoredElsewhere } from '@/lib/storage/storage'
import { createStore, type Store, useStore } from '@/lib/store'
import { placeToCut } from '@/lib/text/cut'
import { later } from '@/lib/timers'
import type { NoteBlock } from '../note/blocks'
import { isPicture } from '../note/marks'
import { defaultName, type SheetPage } from '../sheet/cells'
import { hasBody, houseBodies, readDoc, removeBody, type SpaceDoc, someHomeless, writeBody } from './bodies'
import { createKeptList } from './kept-list'
import { newId } from './new-id'
import { noteSummary, sheetPreview } from './summary'

export type SpaceDocMeta = {
  id: string
  kind: SpaceDoc['kind']
  title: string
  preview: string
  /** Of a note with a checklist. */
  checks?: [done: number, total: number]
  folderId: string | null
  pinned: boolean
  createdAt: number
  updatedAt: number
}

export type SpaceFolder = { id: string; name: string }

export type SpaceSnapshot = { docs: readonly SpaceDocMeta[]; folders: readonly SpaceFolder[] }

const LONGEST_TITLE = 200
const LONGEST_NAME = 60
const AGAIN_MS = 5000

/** May be made again to lists that have it already, when only one of the two found room. */
type Change = (now: SpaceSnapshot) => SpaceSnapshot

type Space = {
  snapshot: Store<SpaceSnapshot>
  /** False: it has found no room yet. */
  change: (change: Change) => boolean
  settle: () => boolean
}

const spaces = new Map<string, Space>()

function spaceOf(owner: string): Space {
  const known = spaces.get(owner)
  if (known) return known
  const docs = createKeptList<SpaceDocMeta>(`velmo.space.${owner}.index`)
  const folders = createKeptList<SpaceFolder>(`velmo.space.${owner}.folders`)
  const snapshot = createStore<SpaceSnapshot>({ docs: docs.read(), folders: folders.read() })
  /** Changes that found no room yet. */
  let waiting: readonly Change[] = []

  // Another tab may have changed the stored lists meanwhile, so each change is made to them and not to what is shown.
  function settle() {
    const stored = { docs: docs.read(), folders: folders.read() }
    const next = waiting.reduce((now, change) => change(now), stored)
    const written = [
      next.docs === stored.docs || docs.write(next.docs),
      next.folders === stored.folders || folders.write(next.folders),
    ]
    if (written.every(Boolean)) waiting = []
    const now = snapshot.get()
    if (next.docs !== now.docs || next.folders !== now.folders) snapshot.set(next)
    return waiting.length === 0
  }

  function change(next: Change) {
    waiting = [...waiting, next]
    write()
    return waiting.length === 0
  }

  /** Two tabs that write in the same moment don't see each other's rows: the list of the first one is lost. */
  function hear() {
    const before = snapshot.get().docs
    settle()
    const listed = new Set(snapshot.get().docs.map(({ id }) => id))
    const lost = before.filter(({ id }) => !listed.has(id) && hasBody(owner, id))
    if (!lost.length) return
    const ids = new Set(lost.map(({ id }) => id))
    change(now => ({ ...now, docs: [...lost, ...now.docs.filter(({ id }) => !ids.has(id))] }))
  }
  for (const list of ['index', 'folders']) onStoredElsewhere(`velmo.space.${owner}.${list}`, hear)

  const space = { snapshot, change, settle }
  spaces.set(owner, space)
  return space
}

let stopWaiting: (() => void) | null = null
let stopAsking: (() => void) | null = null

/** What finds no room is tried again and again. */
function write() {
  stopWaiting?.()
  houseBodies()
  const settled = [...spaces.values()].map(space => space.settle())
  const isFull = someHomeless() || settled.includes(false)
  stopWaiting = isFull ? later(AGAIN_MS, write) : null
  if (isFull) stopAsking ??= askBeforeClosing()
  else {
    stopAsking?.()
    stopAsking = null
  }
}

export const useSpaceSnapshot = (owner: string): SpaceSnapshot => useStore(spaceOf(owner).snapshot)
export const spaceSnapshot = (owner: string): SpaceSnapshot => spaceOf(owner).snapshot.get()

const changeDocs = (owner: string, change: (docs: readonly SpaceDocMeta[]) => readonly SpaceDocMeta[]) =>
  spaceOf(owner).change(now => ({ ...now, docs: change(now.docs) }))

const changeFolders = (owner: string, change: (folders: readonly SpaceFolder[]) => readonly SpaceFolder[]) =>
  spaceOf(owner).change(now => ({ ...now, folders: change(now.folders) }))

/**
 * False: the storage is full. What was typed then lives in memory, and is written as soon as there is room.
 */
export function saveDoc(
  owner: string,
  id: string,
  doc: SpaceDoc,
  patch: Partial<SpaceDocMeta> = {},
): boolean {
  // A browser would ask the person, who has only begun a note.
  if (isDesktopApp()) keepHere()
  const written = writeBody(owner, id, doc)
  const now = Date.now()
  const derived =
    doc.kind === 'note' ? noteSummary(doc.blocks) : { title: null, preview: sheetPreview(doc.pages) }
  const listed = changeDocs(owner, docs => {
    const old = docs.find(each => each.id === id)
    const title = patch.title || (derived.title ?? old?.title ?? '')
    const entry: SpaceDocMeta = {
      id,
      createdAt: now,
      folderId: null,
      pinned: false,
      ...old,
      kind: doc.kind,
      checks: undefined,
      ...derived,
      ...patch,
      title: title.slice(0, placeToCut(title, LONGEST_TITLE)),
      updatedAt: now,
    }
    return [entry, ...docs.filter(each => each !== old)]
  })
  // A text that no list names can't be found again.
  return written && listed
}

type Content = { title?: string; folderId?: string | null; pages?: SheetPage[]; blocks?: NoteBlock[] }

export function createDoc(owner: string, kind: SpaceDoc['kind'], content: Content = {}): string {
  const { title, folderId = null, pages = [], blocks = [] } = content
  const id = newId()
  const doc: SpaceDoc =
    kind === 'sheet'
      ? { kind, pages: pages.length ? pages : [{ name: defaultName(1), cells: {} }] }
      : { kind, blocks: blocks.length ? blocks : [{ id: newId(), type: 'title', text: '' }] }
  saveDoc(owner, id, doc, { title, folderId })
  return id
}

/** Leaves the document in its place in the list. */
export const patchMeta = (owner: string, id: string, patch: Partial<SpaceDocMeta>) =>
  changeDocs(owner, docs => docs.map(doc => (doc.id === id ? { ...doc, ...patch } : doc)))

export function removeDoc(owner: string, id: string) {
  removeBody(owner, id)
  changeDocs(owner, docs => docs.filter(doc => doc.id !== id))
}

const isBlank = (doc: SpaceDoc) =>
  doc.kind === 'note'
    ? doc.blocks.every(({ type, text }) => !text && !isPicture(type))
    : doc.pages.every(({ cells }) => !Object.keys(cells).length)

/** Takes away a document that nobody has changed since it was begun. */
export function dropUntouched(owner: string, id: string) {
  const entry = spaceSnapshot(owner).docs.find(doc => doc.id === id)
  if (!entry || entry.title || entry.pinned || entry.updatedAt !== entry.createdAt) return
  const doc = readDoc(owner, id)
  if (doc && isBlank(doc)) removeDoc(owner, id)
}

/** Null: there is no such document. */
export function duplicateDoc(owner: string, id: string, suffix: string): string | null {
  const doc = readDoc(owner, id)
  const source = spaceSnapshot(owner).docs.find(each => each.id === id)
  if (!doc || !source) return null
  const copy = newId()
  const title = doc.kind === 'sheet' ? `${source.title} ${suffix}`.trim() : source.title
  saveDoc(owner, copy, doc, { title, folderId: source.folderId })
  return copy
}

const folderName = (name: string) => {
  const trimmed = name.trim()
  return trimmed.slice(0, placeToCut(trimmed, LONGEST_NAME))
}

export function addFolder(owner: string, name: string): string {
  const folder = { id: newId(), name: folderName(name) }
  changeFolders(owner, folders => [...folders.filter(({ id }) => id !== folder.id), folder])
  return folder.id
}

export const renameFolder = (owner: string, id: string, name: string) =>
  changeFolders(owner, folders =>
    folders.map(folder => (folder.id === id ? { ...folder, name: folderName(name) } : folder)),
  )

/** Its documents stay, without a folder. */
export const removeFolder = (owner: string, id: string) =>
  spaceOf(owner).change(({ docs, folders }) => ({
    docs: docs.map(doc => (doc.folderId === id ? { ...doc, folderId: null } : doc)),
    folders: folders.filter(folder => folder.id !== id),
  }))
