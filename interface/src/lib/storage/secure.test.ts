/*
 * Checks where secrets and our own keys end up, in the desktop app and in a browser page, and what
 * happens while the system's key store is silent. Maps stand in for both databases, the page's
 * storage and the key store. They outlive `start`, which loads the module anew, so a second start
 * finds what the first one left.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { VelmoDesktop } from '@/lib/desktop/bridge'

const sealed = new Map<string, unknown>()
const onPage = new Map<string, unknown>()
const stored = (database: string) => (database === 'velmo-secure' ? sealed : onPage)
const page = new Map<string, string>()
const keys = new Map<string, string>()
/**
 * False: the key store gives no key and takes none.
 */
let answers: boolean

vi.mock('./database', () => ({
  // Runs the work at once on a map and passes on its plain answer. A missing record is undefined
  // and not null, as null would mean that the database failed.
  openDatabase: (database: string) => async (_mode: string, work: (records: unknown) => unknown) =>
    work({
      get: (name: string) => stored(database).get(name),
      count: () => stored(database).size,
      add: (record: unknown, name: string) => stored(database).set(name, record) && name,
      put: (record: unknown, name: string) => stored(database).set(name, record) && name,
      delete: (name: string) => void stored(database).delete(name),
    }),
}))

const secretKey: VelmoDesktop['secretKey'] = {
  get: async name => (answers && keys.get(name)) || null,
  set: async (name, value) => answers && Boolean(keys.set(name, value)),
  remove: async name => void keys.delete(name),
}

/** As after a start of the app. */
async function start(desktop = true) {
  // The module remembers an opened key; loaded anew, it has to ask the key store again.
  vi.resetModules()
  vi.stubGlobal('window', desktop ? { velmoDesktop: { secretKey } } : undefined)
  return (await import('./secure')).secure
}

beforeEach(() => {
  for (const store of [sealed, onPage, page, keys]) store.clear()
  answers = true
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => page.get(key) ?? null,
    setItem: (key: string, text: string) => page.set(key, text),
    removeItem: (key: string) => page.delete(key),
  })
})

test('a secret lies sealed in the desktop app, also one that an older version kept in the clear', async () => {
  page.set('old', 'token of old')
  let secure = await start()
  expect(await secure.setSecret('new', 'token of now')).toBe(true)
  expect(await secure.getSecret('old')).toBe('token of old')
  // Reading 'old' sealed it and then removed the plain text; 'new' was never stored in the clear.
  expect(page.size).toBe(0)
  expect(new TextDecoder().decode(sealed.get('new') as Uint8Array)).not.toContain('token')

  secure = await start()
  expect([await secure.getSecret('old'), await secure.getSecret('new')]).toEqual([
    'token of old',
    'token of now',
  ])
  await secure.remove('old')
  expect([await secure.getSecret('old'), await secure.getSecret('never')]).toEqual([null, null])
})

test('while the key store is silent nothing counts as empty, and nothing is written over it', async () => {
  await (await start()).setSecret('list', 'three accounts')
  answers = false
  const secure = await start()
  // No key, but a sealed record is there: making a new key would leave that record unreadable, so
  // the call fails instead of answering null.
  await expect(secure.getSecret('list')).rejects.toThrow()
  expect(await secure.setSecret('list', 'one account')).toBe(false)
  answers = true
  // The same module recovers without a new start, because a failed opening isn't kept.
  expect(await secure.getSecret('list')).toBe('three accounts')
})

test.each(['a browser page', 'a desktop without protection'])(
  '%s keeps secrets in its storage',
  async place => {
    // Unlike above, nothing is sealed yet, so a desktop that can't keep a key falls back to the
    // page's storage.
    answers = false
    const secure = await start(place !== 'a browser page')
    expect(await secure.setSecret('list', 'accounts')).toBe(true)
    expect([await secure.getSecret('list'), page.get('list')]).toEqual(['accounts', 'accounts'])
  },
)

test.each(['a browser page', 'a desktop without protection'])(
  'our own keys never lie in the clear, not even in %s',
  async place => {
    answers = false
    page.set('device', 'secret half')
    const desktop = place !== 'a browser page'
    // The first read moves the plain text into the page's own database, sealed with a key made
    // there.
    expect(await (await start(desktop)).getSealed('device')).toBe('secret half')
    const secure = await start(desktop)
    // The second start must find that key again to read it. Nothing is left in the clear, and the
    // desktop's database stays untouched.
    expect([await secure.getSealed('device'), page.size, sealed.size]).toEqual(['secret half', 0, 0])
    // The browser uses the key for the page but doesn't hand out its bytes.
    expect((onPage.get('key') as CryptoKey).extractable).toBe(false)
    await secure.removeSealed('device')
    expect(await secure.getSealed('device')).toBeNull()
  },
)
