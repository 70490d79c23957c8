/*
 * Plays several tabs of one browser, and a loss of power, against the real modules. Each tab loads
 * its own copy of them, while the fake storage and the fake database are shared as in a browser.
 * `lose` leaves copies in the database whose writes the storage lacks; the tests then open tabs
 * and look at what comes back.
 */
import { IDBFactory, IDBKeyRange, IDBObjectStore } from 'fake-indexeddb'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'

type Hear = (event: { key: string; storageArea: object }) => void

/** What the browser has, and how long a text may be to find room in it. */
let kept: Map<string, string>
let room: number
/**
 * One list of listeners for each open tab.
 */
let tabs: Hear[][]
/** Which tab runs: it doesn't hear of its own writes. */
let active: Hear[]

const tell = (key: string) => {
  for (const tab of tabs) if (tab !== active) for (const hear of tab) hear({ key, storageArea: {} })
}

beforeEach(() => {
  kept = new Map()
  tabs = []
  room = Number.POSITIVE_INFINITY
  vi.stubGlobal('indexedDB', new IDBFactory())
  vi.stubGlobal('IDBKeyRange', IDBKeyRange)
  vi.stubGlobal('StorageEvent', class {})
  vi.stubGlobal('dispatchEvent', () => {})
  vi.stubGlobal('removeEventListener', () => {})
  vi.stubGlobal('addEventListener', (_: string, hear: Hear) => active.push(hear))
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem(key: string, text: string) {
      // Only the length of the single text counts, not what is stored already.
      if (text.length > room) throw new DOMException('', 'QuotaExceededError')
      kept.set(key, text)
      tell(key)
    },
    // As in a browser, removing a key that isn't there tells nobody.
    removeItem: (key: string) => void (kept.delete(key) && tell(key)),
  })
})
afterEach(() => vi.unstubAllGlobals())

type Options = { here?: string; unpack?: (text: string) => Promise<string> }

async function openTab({ here = 'ann', unpack }: Options = {}) {
  const tab: Hear[] = []
  tabs.push(tab)
  active = tab
  // Gives the tab its own modules, so that tabs share nothing in memory.
  vi.resetModules()
  const { storage } = await import('./storage')
  const { openDatabase } = await import('./database')
  const { createLastWrites } = await import('./last-writes')
  const run = openDatabase('last', 'writes')
  const options = { run, turnKey: 'turn', owner: () => here, unpack }
  const { restored, store } = createLastWrites({ ...options, isMended: key => key === 'list' })
  return {
    restored,
    read: storage.get,
    write(texts: Record<string, string | null>) {
      // The tab opened last would otherwise count as the writer, and would miss the news.
      active = tab
      for (const [key, text] of Object.entries(texts)) store(key, text)
      // A reading transaction waits for the writing ones asked for before it on the same table, so
      // once the count is there the copies are settled.
      return run('readonly', table => table.count())
    },
  }
}

/** Writes that the disk doesn't have when the power goes. */
async function lose(texts: Record<string, string | null>, here?: string) {
  const tab = await openTab({ here })
  await tab.restored
  // Taken before the writes and put back after them, while the database keeps its copies. After
  // three lost writes these have the turns 1 to 3, and the storage has no turn, which counts as 0,
  // so all three are missing.
  const disk = new Map(kept)
  await tab.write(texts)
  kept = disk
  tabs = []
}

it('all that was lost comes back, also when two tabs write before that', async () => {
  await lose({ a: 'first', b: 'first', c: 'first' })
  const one = await openTab()
  // Not awaited: it must come while the last page's writes are still being fetched.
  void one.write({ c: 'newer' })
  const two = await openTab()
  void two.write({ d: 'newer' })
  await Promise.all([one.restored, two.restored])
  const all = { a: 'first', b: 'first', c: 'newer', d: 'newer' }
  // The storage also holds the turn, so only these keys are compared.
  expect(Object.fromEntries(kept)).toMatchObject(all)
})

it('a list comes back although one more was added before', async () => {
  await lose({ list: 'a, b' })
  const tab = await openTab()
  void tab.write({ list: 'c' })
  await tab.restored
  // The list that came back replaces 'c', which has to be added once more by whoever hears of it.
  expect(tab.read('list')).toBe('a, b')
})

it('what a page wrote while it started doesn’t come back over its last words, whose copy was lost with it', async () => {
  const tab = await openTab()
  const first = tab.write({ note: 'at the start' })
  await tab.restored
  await first
  // Writes nothing, but waits until the early copy has got its turn, 1 instead of endless.
  await tab.write({})
  // The copy of the last words fails, but the storage has them and turn 2. The early copy with
  // turn 1 is therefore not missing; an endless one would come back over them.
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementationOnce(() => {
    throw new DOMException('', 'AbortError')
  })
  await tab.write({ note: 'last words' })
  const next = await openTab()
  await next.restored
  expect(next.read('note')).toBe('last words')
})

it('what is written in a tab that was quicker stays', async () => {
  await lose({ note: 'older' })
  let unpack = (_: string) => {}
  const slow = await openTab({ unpack: () => new Promise(done => (unpack = done)) })
  const quick = await openTab()
  await quick.restored
  await quick.write({ note: 'newer' })
  // Only now does the slow tab go on. It looks at what other tabs wrote after unpacking, so it
  // drops its older text.
  unpack('older')
  await slow.restored
  expect(slow.read('note')).toBe('newer')
})

it('what found no room in one tab gives way to what another one has stored since', async () => {
  const one = await openTab()
  await one.restored
  // 'too long' has 8 characters and is only held in memory, 'short' has 5 and fits.
  room = 5
  await one.write({ note: 'too long' })
  const two = await openTab()
  await two.restored
  expect(two.read('note')).toBe('too long')
  await one.write({ note: 'short' })
  expect(two.read('note')).toBe('short')
  await one.write({ deleted: 'too long' })
  const three = await openTab()
  await three.restored
  // The key was never in the storage, so removing it alone would tell nobody. An empty text is
  // stored first, and the third tab hears of its removal.
  await one.write({ deleted: null })
  expect(three.read('deleted')).toBeNull()
})

it('a text that went out doesn’t come back while another account is here', async () => {
  kept.set('unsent.ann.1', 'Hello')
  await lose({ 'unsent.ann.1': null, draft: 'Of Ann' })
  const tab = await openTab({ here: 'bob' })
  await tab.restored
  expect([tab.read('unsent.ann.1'), tab.read('draft')]).toEqual([null, null])
  // The first key names Ann and keeps its place, so its removal is done there. `draft` could be
  // Bob's as well, so hers is parked under her name.
  expect(tab.read('velmo.park.ann:draft')).toBe('Of Ann')
})
