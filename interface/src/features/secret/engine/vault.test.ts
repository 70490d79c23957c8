/*
 * Runs the vault and its key handling against an in-memory IndexedDB and a key store whose
 * behaviour can be switched. `start` opens the vault under the chosen behaviour, and reading the
 * ids closes it again, so that the next `start` has to find the key anew. One disk serves the
 * whole run, which is why the vault is wiped after each test.
 */
import { IDBFactory, IDBObjectStore } from 'fake-indexeddb'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { SecretChat } from './records'
import { openVault, wipeVault } from './vault'

const chat = { id: 'c', peer: 'p', state: 'active', pub: 'pub' } as SecretChat
/**
 * The slash and the space of `USER` become underscores while the dot stays: `a/b c.d` gives
 * `a_b_c.d`. The database name replaces the dot too.
 */
const NAME = 'velmo.secret-vault.v1.a_b_c.d'
const USER = 'a/b c.d'

/** The shell's store, and what it does with each request. */
const keys = new Map<string, string>()
/**
 * Silent means that `get` throws, refusing that it answers null. `set` gives false in both cases,
 * so no key can be kept.
 */
let store: 'works' | 'is silent' | 'refuses'
const desktop = {
  get: async (name: string) => {
    if (store === 'is silent') throw new Error('silent')
    return store === 'works' ? (keys.get(name) ?? null) : null
  },
  set: async (name: string, value: string) => store === 'works' && Boolean(keys.set(name, value)),
  remove: async (name: string) => void keys.delete(name),
}

const shell = () => vi.stubGlobal('window', { velmoDesktop: { secretKey: desktop } })

/** As after a start of the app. */
async function start(state: typeof store = 'works') {
  store = state
  const vault = await openVault(USER)
  return {
    vault,
    async ids() {
      const ids = (await vault.all()).map(({ id }) => id)
      vault.close()
      return ids
    },
  }
}

const disk = new IDBFactory()

beforeEach(() => {
  vi.stubGlobal('indexedDB', disk)
  keys.clear()
  store = 'works'
  shell()
})
// The stubs go last, because opening and wiping still need `indexedDB`.
afterEach(async () => {
  ;(await openVault(USER).catch(() => null))?.close()
  await wipeVault(USER, () => {})
  vi.unstubAllGlobals()
})

async function fill(state: typeof store) {
  const { vault, ids } = await start(state)
  await vault.write({ chats: [chat] })
  expect(await ids()).toEqual(['c'])
}

test('with the key in the shell a silent start touches nothing, and the next one has all chats', async () => {
  await fill('works')
  expect([...keys.keys()]).toEqual([NAME])
  for (const state of ['is silent', 'refuses'] as const)
    await expect(start(state)).rejects.toThrow('no_keychain')
  // The app without its bridge: there is no store to ask, and since the vault holds chats no new
  // key may be made.
  vi.stubGlobal('window', { location: { protocol: 'app:' } })
  await expect(start()).rejects.toThrow('no_keychain')
  shell()
  expect(await (await start()).ids()).toEqual(['c'])
})

test('a key that was wrapped moves to the shell once that works, and the chats stay', async () => {
  await fill('refuses')
  expect(await (await start('is silent')).ids()).toEqual(['c'])
  expect(await (await start()).ids()).toEqual(['c'])
  expect([...keys.keys()]).toEqual([NAME])
  // The move dropped the wrapped copy, so a refusing store now leaves no key to open with.
  await expect(start('refuses')).rejects.toThrow('no_keychain')
})

test('only a store that works and has no key of ours gives way to a new one', async () => {
  await fill('works')
  keys.clear()
  expect(await (await start()).ids()).toEqual([])
  expect([...keys.keys()]).toEqual([NAME])
})

test('a browser keeps the wrapped key; wiping tells the chats and leaves nothing', async () => {
  vi.stubGlobal('window', undefined)
  await fill('works')
  expect(keys.size).toBe(0)
  const { vault } = await start()
  const closed = vi.fn()
  vault.onClosed(closed)
  // `clear` throws, so emptying fails after the names were read; deleting the database must still
  // close the open vault, once.
  const found = vi.fn()
  // A disk that takes nothing any more still forgets.
  vi.spyOn(IDBObjectStore.prototype, 'clear').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError')
  })
  await wipeVault(USER, found)
  // Has to come before the next start, which calls `clear` itself when it makes a new key.
  vi.restoreAllMocks()
  expect([found.mock.calls, closed.mock.calls.length]).toEqual([[[['c']]], 1])
  expect(await (await start()).ids()).toEqual([])
})

test('a vault that is wiped while it still waits for its key stands in nobody’s way', async () => {
  await fill('works')
  let answer = () => {}
  vi.spyOn(desktop, 'get').mockImplementationOnce(
    () => new Promise(done => (answer = () => done(keys.get(NAME) ?? null))),
  )
  const waiting = openVault(USER)
  // Only once `get` was called does `answer` hold the function that ends the wait.
  await vi.waitFor(() => expect(desktop.get).toHaveBeenCalled())
  await wipeVault(USER, () => {})
  answer()
  const closed = vi.fn()
  // Opening may fail or give a vault that is already gone; either way `closed` must be called
  // exactly once.
  await waiting.then(vault => vault.onClosed(closed), closed)
  expect(closed).toHaveBeenCalledOnce()
  expect(await (await start()).ids()).toEqual([])
})

test('a record that was altered is left out, the others are read', async () => {
  const { vault } = await start()
  const message = (id: string, at: number) =>
    ({ id, chat: 'c', mine: true, kind: 'text', at, status: 'sent' }) as const
  await vault.write({ messages: [message('b', 2), message('a', 2), message('z', 1), message('x', 3)] })
  const database = await new Promise<IDBDatabase>(done => {
    const asked = indexedDB.open('velmo-secret-a_b_c_d')
    asked.onsuccess = () => done(asked.result)
  })
  const table = database.transaction('messages', 'readwrite').objectStore('messages')
  table.put({ id: 'x', chat: 'c', at: 3, blob: 'AAAA' })
  database.close()
  // `z` has the lowest time, `a` and `b` share theirs and go by id, and `x` no longer unseals.
  expect((await vault.messages('c')).map(({ id }) => id)).toEqual(['z', 'a', 'b'])
  vault.close()
})
