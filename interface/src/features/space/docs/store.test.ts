import { IDBFactory, IDBKeyRange } from 'fake-indexeddb'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { NoteBlock } from '../note/blocks'
import type { SheetDoc } from './bodies'

type Store = typeof import('./store') & typeof import('./bodies')

const kept = new Map<string, string>()
let room: number

const used = () => [...kept].reduce((sum, [key, text]) => sum + key.length + text.length, 0)

/** A tab of the browser: it has the same storage as the others, and memory of its own. */
async function openTab() {
  const heard: ((event: { key: string }) => void)[] = []
  vi.resetModules()
  // Collects the storage listeners of this tab alone, so that a test decides when it hears of the
  // others' writes.
  vi.stubGlobal('addEventListener', (name: string, hear: (typeof heard)[0]) => {
    if (name === 'storage') heard.push(hear)
  })
  const tab: Store = { ...(await import('./store')), ...(await import('./bodies')) }
  tab.spaceSnapshot('me')
  const hear = () => {
    // Names only the list's key, so this tells of changes to the list and not to a single
    // document's body.
    for (const each of heard) each({ key: 'velmo.space.me.index' })
  }
  const { restored } = await import('./last-writes')
  return { ...tab, hear, restored, titles: () => tab.spaceSnapshot('me').docs.map(({ title }) => title) }
}

beforeEach(() => {
  vi.useFakeTimers({ now: 1000 })
  kept.clear()
  room = Number.POSITIVE_INFINITY
  vi.stubGlobal('removeEventListener', () => {})
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem(key: string, text: string) {
      // The text being replaced gives its room back, so an entry can still shrink when the storage
      // is full.
      if (used() - (kept.get(key)?.length ?? 0) + text.length > room)
        throw new DOMException('', 'QuotaExceededError')
      kept.set(key, text)
    },
    removeItem: (key: string) => kept.delete(key),
  })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const line = (text: string, type: NoteBlock['type'] = 'text', done?: boolean): NoteBlock => ({
  id: text,
  type,
  text,
  done,
})
const note = (...blocks: NoteBlock[]) => ({ kind: 'note' as const, blocks })

it('lists say what a document is about', async () => {
  const { createDoc, saveDoc, spaceSnapshot } = await openTab()
  // The title is the first line with words, without its marks; the rest of that block, "and more",
  // shows up nowhere. The preview comes from the next block with words, and one of two checks is
  // done.
  const blocks = [
    line('', 'image'),
    line('**Buy** milk\nand more', 'bullet'),
    line(' [site](a.b)  _now_ ', 'check', true),
    line('', 'check'),
  ]
  const id = createDoc('me', 'note', { blocks })
  const [entry] = spaceSnapshot('me').docs
  expect(entry).toMatchObject({ title: 'Buy milk', preview: 'site now', checks: [1, 2] })
  // The emoji is several code units long and starts at the 200th, so a plain cut at 200 would
  // split it. It is left out whole.
  saveDoc('me', id, note(line(`${'x'.repeat(199)}👨‍👩‍👧`)))
  expect(spaceSnapshot('me').docs).toEqual([
    { ...entry, title: 'x'.repeat(199), preview: '', checks: undefined },
  ])
  // Formulas stay out of the preview, and so does the far cell I2.
  const cells = { A1: '=1', A2: 'Name', B2: '=2', C2: 'Qty', I2: 'far' }
  const sheet = createDoc('me', 'sheet', { title: 'Budget', pages: [{ name: 'p', cells }] })
  expect(spaceSnapshot('me').docs[0]).toMatchObject({ id: sheet, title: 'Budget', preview: 'Name · Qty' })
})

it('folders keep their documents when they go', async () => {
  const { addFolder, createDoc, duplicateDoc, patchMeta, removeFolder, spaceSnapshot, titles } =
    await openTab()
  const folderId = addFolder('me', ' Trips ')
  const id = createDoc('me', 'sheet', { title: 'Lake', folderId })
  createDoc('me', 'note', { title: 'Newer' })
  patchMeta('me', id, { pinned: true })
  duplicateDoc('me', id, '(copy)')
  // The newest comes first, and the pin on Lake doesn't move it: sortDocs does that separately.
  // The copy below keeps the folder but not the pin.
  expect(titles()).toEqual(['Lake (copy)', 'Newer', 'Lake'])
  expect(spaceSnapshot('me').docs[0]).toMatchObject({ folderId, pinned: false })
  removeFolder('me', folderId)
  expect(spaceSnapshot('me').docs.map(doc => doc.folderId)).toEqual([null, null, null])
  expect(spaceSnapshot('other').docs).toEqual([])
})

it('what finds no room is kept, and written once there is some', async () => {
  const tab = await openTab()
  const old = tab.createDoc('me', 'note', { blocks: [line('o'.repeat(5000))] })
  const id = tab.createDoc('me', 'note', { blocks: [line('short')] })
  // The last of the room is left to shorter words.
  room = used() + 101_000
  // `line` uses the text as id too, so the body grows by about 6000 characters. With the 100,000
  // that findsRoom keeps spare, that is more than the 101,000 left, and it is refused before the
  // storage is really full.
  const typed = note(line('w'.repeat(3000)))
  expect(tab.saveDoc('me', id, typed)).toBe(false)
  expect(tab.readDoc('me', id)).toEqual(typed)
  expect(tab.isHomeless('me', id)).toBe(true)
  // Shorter than what is stored, so it needs no spare room.
  expect(tab.saveDoc('me', old, note(line('o'.repeat(4999))))).toBe(true)
  // Frees about 10,000 characters, enough for the waiting note, which is written without another
  // save.
  tab.removeDoc('me', old)
  expect(tab.isHomeless('me', id)).toBe(false)
  // A new tab has no memory of the text, so it can only come from the storage.
  const later = await openTab()
  expect(later.readDoc('me', id)).toEqual(typed)
  expect(later.titles()).toEqual(['w'.repeat(200)])
})

it('a list that finds no room is told of, and comes once, however often it is tried', async () => {
  const tab = await openTab()
  const id = tab.createDoc('me', 'note', { blocks: [line('short')] })
  const [entry] = tab.spaceSnapshot('me').docs
  const typed = note(line('short'), line('w'.repeat(100)))
  // Stores the body while there is room, so that the save below can fail only over the list.
  tab.writeBody('me', id, typed)
  // Too little for the list, whose entry gains a preview of 100 letters. The body is unchanged and
  // still fits, hence not homeless.
  room = used() + 60
  expect(tab.saveDoc('me', id, typed)).toBe(false)
  expect(tab.isHomeless('me', id)).toBe(false)
  tab.addFolder('me', 'Trips')
  vi.advanceTimersByTime(20_000)
  // The tries made meanwhile leave the old list whole, without half of a change in it.
  expect(kept.get('velmo.space.me.index')).toBe(JSON.stringify([entry]))
  room = Number.POSITIVE_INFINITY
  // Nothing is saved anew here: the waiting list goes in by itself once time passes, with the
  // folder in it a single time.
  vi.advanceTimersByTime(20_000)
  const later = await openTab()
  expect(later.spaceSnapshot('me')).toMatchObject({
    docs: [{ id, preview: 'w'.repeat(100) }],
    folders: [{ name: 'Trips' }],
  })
})

it('two tabs keep each other’s documents, also when both write in the same moment', async () => {
  const one = await openTab()
  const two = await openTab()
  for (const n of [1, 2, 3]) {
    one.createDoc('me', 'note', { title: `a${n}` })
    two.hear()
    two.createDoc('me', 'note', { title: `b${n}` })
    one.hear()
  }
  const all = ['b3', 'a3', 'b2', 'a2', 'b1', 'a1']
  expect([one.titles(), two.titles()]).toEqual([all, all])

  // Putting the older list back plays a tab that wrote over the entry in the same moment. The
  // first tab must notice on hearing of it and add its entry again.
  const before = kept.get('velmo.space.me.index')!
  one.createDoc('me', 'note', { title: 'lost' })
  kept.set('velmo.space.me.index', before)
  one.hear()
  two.hear()
  expect([one.titles()[0], two.titles()[0]]).toEqual(['lost', 'lost'])

  // Here the entry is missing because it was removed, and the first tab must not bring it back as
  // it did above.
  two.removeDoc('me', two.spaceSnapshot('me').docs[0]!.id)
  one.hear()
  expect(one.titles()).toEqual(all)
})

it('after the power went what was written last is listed beside what is begun at once', async () => {
  vi.useRealTimers()
  vi.stubGlobal('indexedDB', new IDBFactory())
  vi.stubGlobal('IDBKeyRange', IDBKeyRange)
  const before = await openTab()
  await before.restored
  const gone = before.createDoc('me', 'note', { title: 'gone' })
  // What had reached the disk when the power went: the removal and the last note come after it,
  // and are put back from IndexedDB alone.
  const disk = [...kept]
  before.removeDoc('me', gone)
  before.createDoc('me', 'note', { title: 'last' })
  // Leaves the writes to IndexedDB time to finish before the storage is set back.
  await new Promise(done => setTimeout(done, 50))
  kept.clear()
  for (const [key, text] of disk) kept.set(key, text)

  const after = await openTab()
  vi.stubGlobal('StorageEvent', class {})
  vi.stubGlobal('dispatchEvent', after.hear)
  // Begun before the restore is over, so the restored list must be merged with this note and not
  // replace it.
  after.createDoc('me', 'note', { title: 'new' })
  await after.restored
  expect(after.titles()).toEqual(['new', 'last'])
})

it('a damaged document opens with what is sound in it', async () => {
  const { readDoc, duplicateDoc, saveDoc } = await openTab()
  // The null page goes, the nameless one gets a name by its place among those left, and cells that
  // hold no text are dropped.
  const pages = [{ name: 'a' }, null, { cells: { A1: 'x', A2: null, A3: 3 } }]
  kept.set('velmo.space.me.doc.odd', JSON.stringify({ kind: 'sheet', pages }))
  const sound: SheetDoc = {
    kind: 'sheet',
    pages: [
      { name: 'a', cells: {} },
      { name: 'Лист2', cells: { A1: 'x' } },
    ],
  }
  expect(readDoc('me', 'odd')).toEqual(sound)
  saveDoc('me', 'odd', sound)
  expect(readDoc('me', duplicateDoc('me', 'odd', '')!)).toEqual(sound)
  // In turn: no document, broken JSON, a note without blocks, and pages that are no array. None of
  // these has a part to save, so each reads as null.
  for (const text of ['null', '{', '{"kind":"note"}', '{"kind":"sheet","pages":{}}']) {
    kept.set('velmo.space.me.doc.odd', text)
    expect(readDoc('me', 'odd')).toBeNull()
  }
})
