/*
 * Runs real engines against a test server and a fake IndexedDB, two people at a time, and compares
 * what both sides end up with. Each Device puts its `line` between engine and server, so a test
 * can cut, delay or alter single requests and mend them by resetting it. A typical test opens a
 * chat, acts on one side, syncs the other and reads the stored messages back. Server and database
 * last for the whole run: a device that opens again finds its earlier data, and a test that lowers
 * a server limit has to raise it again.
 */
import { IDBFactory } from 'fake-indexeddb'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { bytesToBase64 } from '@/lib/crypto/bytes'
import { pause } from '@/lib/timers'
import {
  good,
  type Somebody,
  startTestServer,
  type TestServer,
  until,
  word,
} from '../../../../../server/testing'
import { createEngine, type Engine } from './engine'
import { fingerprintOf } from './fingerprint'
import type { Lead } from './lead'
import { newKeyPair, newMessageId, seal } from './protocol'
import type { SecretMessage } from './records'
import { makeTransport, type SecretTransport } from './transport'
import { openVault } from './vault'

type Work = Parameters<Parameters<typeof createEngine>[0]['lead']>[0]

/** As if there were no other tab. */
function alone(work: Work): Lead {
  // Begins one microtask later, when createEngine has assigned `lead`; telling other tabs and
  // looking at a chat both go through it.
  const begun = Promise.resolve().then(work.begin)
  // Keeps a failed begin from counting as an unhandled rejection. Whoever calls take still gets
  // the failure.
  begun.catch(() => {})
  // Finish runs after begin whether that worked or not, and end doesn't wait for it. News goes
  // nowhere, as there is nobody to hear it.
  return { take: () => begun, tell() {}, end: () => void begun.then(work.finish, work.finish) }
}

let server: TestServer
const running = new Set<Device>()
beforeAll(async () => {
  // Must stand before the first vault is opened. Vaults are told apart by the person's id, so one
  // database does for all tests.
  vi.stubGlobal('indexedDB', new IDBFactory())
  server = await startTestServer()
})
afterEach(async () => {
  // Quit takes the device out of the set during the loop, which a Set allows. Mocks are restored
  // only afterwards, so they still hold while the engines end.
  for (const device of running) await device.quit()
  // Undoes spies such as those on Date.now and on a vault's write. The stubbed indexedDB is no spy
  // and stays.
  vi.restoreAllMocks()
})
afterAll(() => server.close())

/** One person's page. `line` changes what becomes of their requests. */
class Device {
  engine!: Engine
  line: Partial<SecretTransport> = {}
  receipts = true
  constructor(readonly person: Somebody) {}

  async open() {
    const real = makeTransport(this.person.db, this.person.id)
    const transport = new Proxy(real, {
      // Looked up at each access, so a change of `line` counts from the next request on, without
      // opening the engine again. A request already underway keeps the function it began with.
      get: (_, name: keyof SecretTransport) => this.line[name] ?? real[name],
    })
    this.engine = await createEngine({
      vault: await openVault(this.person.id),
      transport,
      lead: alone,
      // Asked anew each time, so a test can switch receipts while the engine runs.
      receipts: () => this.receipts,
    })
    running.add(this)
    return this
  }
  /** The page is closed at once, whatever it does. */
  async crash() {
    ;(await openVault(this.person.id)).close()
    // The vault is closed by now. That is the difference from a plain quit, where the engine can
    // still store how its last work ended.
    await this.quit()
  }
  async quit() {
    running.delete(this)
    this.engine.stop()
    // Stop only starts the ending. This lets what is ready run, but a send that hangs can keep the
    // engine's finish waiting for up to five seconds after quit has returned.
    await pause(0)
  }
  async messages(chat: string): Promise<readonly SecretMessage[]> {
    const { list, close } = this.engine.messages(chat)
    // Null means not loaded yet, while a chat without messages gives an empty list.
    await until(() => list.get() !== null)
    close()
    return list.get()!
  }
  /**
   * A message without text stands here by its kind, such as "photo".
   */
  texts = async (chat: string) => (await this.messages(chat)).map(({ text, kind }) => text ?? kind)
  /**
   * Goes past `line`, for replacements that make the true request first and then lose its answer,
   * and for bodies no engine would write.
   */
  real = () => makeTransport(this.person.db, this.person.id)
}

let people = 0
async function twoDevices() {
  // New names for each pair, so nobody meets the chats of an earlier test.
  people += 1
  const [ann, bob] = await Promise.all([server.join(`anni${people}`), server.join(`bobb${people}`)])
  await good(ann.db.rpc('open_dm', { p_other: bob.id }))
  return [await new Device(ann).open(), await new Device(bob).open()] as const
}

async function openChat() {
  const [ann, bob] = await twoDevices()
  const chat = await ann.engine.start(bob.person.id)
  await bob.engine.sync()
  // After the sync Bob knows of Ann's request, so his start accepts it and returns the same id.
  // Without that sync he would ask too, which is a test of its own below.
  expect(await bob.engine.start(ann.person.id)).toBe(chat)
  // Ann learns only from the server that she was accepted; until then her chat isn't active.
  await ann.engine.sync()
  expect([ann, bob].map(({ engine }) => engine.chat(chat)?.state)).toEqual(['active', 'active'])
  return { ann, bob, chat }
}

/**
 * Fails as a browser's fetch does without a network.
 */
const offline = async () => {
  throw new TypeError('Failed to fetch')
}

test('what one writes the other reads, with marks for what was seen and deleted', async () => {
  const { ann, bob, chat } = await openChat()
  await ann.engine.sendText(chat, '  Hello  ')
  // Only blanks: nothing is sent, which the count of three unread below confirms.
  await ann.engine.sendText(chat, '   ')
  // 18,890 digits and 4,999 spaces make 23,889 characters, too many for one message. It arrives as
  // two, and with "Hello" that makes three unread.
  const long = Array.from({ length: 5000 }, (_, n) => n).join(' ')
  await ann.engine.sendText(chat, long)
  await bob.engine.sync()
  const [hello, ...parts] = await bob.messages(chat)
  expect([hello?.text, bob.engine.chat(chat)?.unread]).toEqual(['Hello', 3])
  // Joined with nothing between them, so the cut may neither drop nor add a space.
  expect(parts.map(({ text }) => text).join('')).toBe(long)

  bob.engine.focus(chat)
  await until(() => bob.engine.chat(chat)?.unread === 0)
  // Bob's marks leave on their own time, so Ann syncs until they have come.
  await until(async () => {
    await ann.engine.sync()
    return (await ann.messages(chat)).every(({ status }) => status === 'read')
  })
  await bob.engine.deleteMessages(
    chat,
    parts.map(({ id }) => id),
  )
  // With the newest messages gone, the last text falls back to the newest one that is left.
  expect(bob.engine.chat(chat)?.lastText).toBe('Hello')
  await ann.engine.sync()
  expect([await ann.texts(chat), ann.engine.chat(chat)?.lastText]).toEqual([['Hello'], 'Hello'])

  await ann.engine.close(chat)
  await bob.engine.sync()
  // The entry outlasts the close, but its ratchet is gone, so nothing more can be sealed in it.
  // Its messages go as well, as the last check shows.
  expect(bob.engine.chat(chat)).toMatchObject({ state: 'closed', closedByPeer: true, sec: '', ratchet: null })
  // As if it were closed while one writes.
  const file = { bytes: new Uint8Array(10), kind: 'file', mime: 'text/plain' } as const
  await expect(bob.engine.sendText(chat, 'Too late')).rejects.toThrow('secret_unavailable')
  await expect(bob.engine.sendFile(chat, file)).rejects.toThrow('secret_unavailable')
  expect([await bob.messages(chat), bob.engine.chat(chat)?.lastText]).toEqual([[], undefined])
})

test('without read receipts nobody learns what was read, and deletions go on', async () => {
  const { ann, bob, chat } = await openChat()
  bob.receipts = false
  await ann.engine.sendText(chat, 'Read once the chat is opened')
  await bob.engine.sync()
  bob.engine.focus(chat)
  await until(() => bob.engine.chat(chat)?.unread === 0)
  await ann.engine.sendText(chat, 'Read as it comes')
  await bob.engine.sync()
  // Seen is kept on Bob's own device either way; the setting decides only whether Ann is told.
  expect((await bob.messages(chat)).map(({ seen }) => seen)).toEqual([true, true])

  for (const device of [ann, bob]) await device.quit()
  for (const device of [ann, bob]) await device.open()
  // Receipts are on again, yet marking as read gathers only messages not seen before. Those two
  // were, so they are not reported afterwards.
  bob.receipts = true
  bob.engine.focus(chat)
  await bob.engine.sync()
  await bob.engine.deleteMessages(chat, [(await bob.messages(chat))[0]!.id])
  await until(async () => {
    await ann.engine.sync()
    return (await ann.messages(chat)).length === 1
  })
  // The deletion has arrived, and the message left is still "sent" and not "read".
  expect((await ann.messages(chat)).map(({ status }) => status)).toEqual(['sent'])
})

test('an answer stands below its question, also where the clocks differ', async () => {
  const { ann, bob, chat } = await openChat()
  // Taken before the spy is set, or the mock would call itself.
  const now = Date.now
  // Both devices share one clock, so Ann's runs 30 seconds ahead only while she sends. By time
  // alone her question would then stand below both answers.
  const ahead = vi.spyOn(Date, 'now').mockImplementation(() => now() + 30_000)
  await ann.engine.sendText(chat, 'Question')
  ahead.mockRestore()
  await bob.engine.sync()
  for (const text of ['Answer', 'And more']) await bob.engine.sendText(chat, text)
  await ann.engine.sync()
  for (const device of [ann, bob])
    expect(await device.texts(chat)).toEqual(['Question', 'Answer', 'And more'])
})

test('a photo that no page could draw has no address, and as a document it can be saved', async () => {
  const { ann, bob, chat } = await openChat()
  const bytes = new Uint8Array(100)
  // A PNG of 16,000 by 16,000 points.
  bytes.set([0x89, 0x50, 0x4e, 0x47])
  // A PNG holds width and height as big-endian numbers of four bytes, from byte 16 on: 62 * 256 +
  // 128 = 16,000.
  bytes.set([0, 0, 62, 128, 0, 0, 62, 128], 16)
  // The same bytes twice; only the kind differs, and the limit on drawing applies to photos alone.
  for (const kind of ['photo', 'file'] as const)
    await ann.engine.sendFile(chat, { bytes, kind, mime: 'image/png', name: 'a.png' })
  await bob.engine.sync()
  const [photo, file] = await bob.messages(chat)
  for (const message of [photo!, file!]) await bob.engine.fetchFile(message)
  // Read again, because the records from before the fetch name no local copy and would give null.
  const views = (await bob.messages(chat)).map(bob.engine.viewUrl)
  expect(await Promise.all(views)).toEqual(['', expect.stringMatching(/^blob:/)])
})

test('a file arrives whole and leaves the server; one that was cut off is tried again', async () => {
  const { ann, bob, chat } = await openChat()
  // A period of 253 fits no block whose size is a power of two, so a lost or swapped block would
  // show.
  const bytes = new Uint8Array(200_000).map((_, n) => n % 253)
  const file = { bytes, kind: 'file', mime: 'text/html', name: 'a.html' } as const
  ann.line.upload = offline
  await ann.engine.sendFile(chat, file)
  const [failed] = await ann.messages(chat)
  // The message is kept although its upload failed, so that it can be sent again.
  expect(failed).toMatchObject({ status: 'failed', file: { path: '' } })
  ann.line = {}
  await ann.engine.retry(failed!)

  bob.line.download = offline
  await bob.engine.sync()
  // The sync starts the download without waiting for it, so its failure shows a little later.
  await until(async () => (await bob.messages(chat))[0]?.file?.failed === true)
  bob.line = {}
  await bob.engine.fetchFile((await bob.messages(chat))[0]!)
  const [held] = await bob.messages(chat)
  const blobs: Blob[] = []
  // Push returns the new length, so the first address is "blob:1" and a second opening would give
  // another one.
  vi.spyOn(URL, 'createObjectURL').mockImplementation(blob => `blob:${blobs.push(blob as Blob)}`)
  expect(await bob.engine.viewUrl(held!)).toBe(await bob.engine.viewUrl(held!))
  // Two calls share one opening. The type text/html isn't on the list of those shown as they are,
  // so the blob becomes plain bytes.
  expect([blobs.length, blobs[0]!.type]).toEqual([1, 'application/octet-stream'])
  expect(new Uint8Array(await blobs[0]!.arrayBuffer())).toEqual(bytes)
  // Looks at the whole bucket, so a file left behind by an earlier test would fail this too. No
  // waiting is needed, as fetchFile ends only after it has tried to clear the server.
  expect(
    await server.own(query => query("select from app.stored_files where bucket = 'secret-files'")),
  ).toEqual([])
  // 20 * 1024 * 1024 is 20,971,520, so this is one byte too many. It is refused before a message
  // is written, and the count stays at one.
  await expect(ann.engine.sendFile(chat, { ...file, bytes: new Uint8Array(20_971_521) })).rejects.toThrow(
    'file_too_large',
  )
  expect((await ann.messages(chat)).length).toBe(1)
})

/**
 * A request that hangs, unlike `offline`, which fails at once.
 */
const never = () => new Promise<never>(() => {})
/**
 * Answers as if the file were removed, and leaves it where it is.
 */
const kept = async () => {}

test.each<[string, (ann: Device, bob: Device) => unknown]>([
  [
    'before the other one fetches it',
    (_, bob) => (bob.line.inbox = async () => ({ bodies: [], more: false })),
  ],
  ['while they fetch it', (_, bob) => (bob.line.download = never)],
  ['after they have fetched it, and it stayed', (_, bob) => (bob.line.removeFile = kept)],
  [
    'without a line',
    (ann, bob) => {
      // Bob can't fetch the file, and Ann can't tell him that it was deleted. Her own removal
      // seems to work but does nothing.
      Object.assign(bob.line, { download: offline })
      Object.assign(ann.line, { send: offline, removeFile: kept })
    },
  ],
  [
    'together with its message',
    (ann, bob) => {
      // Bob gets nothing until his line is mended, so the message and its deletion reach him
      // together.
      bob.line.inbox = async () => ({ bodies: [], more: false })
      ann.line.removeFile = kept
    },
  ],
])('a file that is deleted for both %s leaves nothing on the server', async (_, happens) => {
  const { ann, bob, chat } = await openChat()
  const stored = () =>
    server.own(query => query("select from app.stored_files where path like $1 || '/%'", [chat]))
  await ann.engine.sendFile(chat, { bytes: new Uint8Array(1000), kind: 'file', mime: 'text/plain' })
  // Only now, so the message and its file have already gone out over a good line.
  happens(ann, bob)
  await bob.engine.sync()
  // Sync doesn't wait for files, so the download gets a moment to end, fail or hang before the
  // deletion.
  await pause(50)
  await ann.engine.deleteMessages(chat, [(await ann.messages(chat))[0]!.id])
  for (const device of [ann, bob]) {
    device.line = {}
    await device.engine.sync()
  }
  await until(async () => !(await stored()).length)
  expect(await bob.messages(chat)).toEqual([])
})

test('a file whose message never left goes from the server too, however late the line is back', async () => {
  const { ann, chat } = await openChat()
  const stored = () =>
    server.own(query => query("select from app.stored_files where path like $1 || '/%'", [chat]))
  // The upload still works, so the file lies on the server while its message has failed.
  ann.line.send = offline
  await ann.engine.sendFile(chat, { bytes: new Uint8Array(1000), kind: 'file', mime: 'text/plain' })
  expect(await stored()).toHaveLength(1)
  ann.line.removeFile = offline
  await ann.engine.deleteMessages(chat, [(await ann.messages(chat))[0]!.id])
  await ann.quit()
  ann.line = {}
  await ann.open()
  // Nobody asks for a sync: opening starts one, and that tries again to remove the files noted as
  // unneeded.
  await until(async () => !(await stored()).length)
})

test('deletions that the server refuses for now are told later', async () => {
  const { ann, bob, chat } = await openChat()
  for (let n = 0; n < 6; n++) await ann.engine.sendText(chat, `Gone ${n}`)
  await bob.engine.sync()
  await bob.quit()
  // Six deletions follow, twice what is let through.
  await server.limit('secret_marks', 3)
  for (const { id } of await ann.messages(chat)) await ann.engine.deleteMessages(chat, [id])
  await ann.engine.sendText(chat, 'Stays')
  await bob.open()
  // The limit still holds here. What was refused stays noted in the chat, and later syncs try it
  // again.
  await until(async () => {
    for (const device of [ann, bob]) await device.engine.sync()
    return (await bob.texts(chat)).join() === 'Stays'
  })
  // The server is shared, so the low limit must not reach the next tests.
  await server.limit('secret_marks', 1000)
})

test('both ask at once: one chat stays, and both see the same key', async () => {
  const [ann, bob] = await twoDevices()
  for (const device of [ann, bob]) {
    // The first close fails on each device and takes its own replacement away, so the next try
    // reaches the server. The request that gave way must not stay behind because of that.
    device.line.close = () => {
      device.line = {}
      return offline()
    }
  }
  const ids = await Promise.all([ann.engine.start(bob.person.id), bob.engine.start(ann.person.id)])
  // The smaller id stays. If one request came in time for the other side to accept it, both ids
  // are the same and nothing gave way.
  const [kept, given] = ids.sort() as [string, string]
  await until(async () => {
    await Promise.all([ann.engine.sync(), bob.engine.sync()])
    const states = [ann, bob].map(({ engine }) => [engine.chat(kept)?.state, engine.entries.get().length])
    // One entry on each side: the request that gave way must be gone from both lists.
    return states.every(([state, count]) => state === 'active' && count === 1)
  })
  if (ids[0] !== ids[1]) expect([ann, bob].map(({ engine }) => engine.replacement(given))).toContain(kept)
  const [one, other] = [ann, bob].map(({ engine }) => fingerprintOf(engine.chat(kept)!))
  expect(one).toEqual(other)
})

test('a server that swaps the keys reads nothing unseen: the two compare different ones', async () => {
  const [ann, bob] = await twoDevices()
  const foreign = bytesToBase64(newKeyPair().publicKey)
  // The key stays null until Bob has accepted, or Ann would see an answer too early.
  ann.line.chats = async () =>
    (await ann.real().chats()).map(row => ({ ...row, peer_key: row.peer_key && foreign }))
  // Ann now holds her own key and the foreign one, Bob the foreign one and his own. The chat opens
  // normally, and only the fingerprints, made from different pairs, give the swap away.
  bob.line.chats = async () => (await bob.real().chats()).map(row => ({ ...row, initiator_key: foreign }))
  const chat = await ann.engine.start(bob.person.id)
  expect(await bob.engine.start(ann.person.id)).toBe(chat)
  await ann.engine.sync()
  const [one, other] = [ann, bob].map(({ engine }) => fingerprintOf(engine.chat(chat)!)!)
  expect(one!.hex).not.toBe(other!.hex)
  expect(one!.emoji).not.toEqual(other!.emoji)
})

test('a lost answer and a crash lose no chat: its row is known by the key', async () => {
  const [ann, bob] = await twoDevices()
  // The server has the row, but Ann never hears of it.
  ann.line.start = async (...given) => {
    await ann.real().start(...given)
    return offline()
  }
  await expect(ann.engine.start(bob.person.id)).rejects.toThrow()
  await ann.crash()
  ann.line = {}
  await ann.open()
  await ann.engine.sync()
  const [entry] = ann.engine.entries.get()
  // The key from before the crash tells her that the row is her own, so it shows as her request.
  expect(entry).toMatchObject({ kind: 'here', chat: { state: 'requested', peer: bob.person.id } })

  bob.line.accept = async (...given) => {
    await bob.real().accept(...given)
    return offline()
  }
  await bob.engine.sync()
  const [request] = bob.engine.entries.get()
  if (request?.kind !== 'request') throw new Error('No request')
  await expect(bob.engine.accept(request.row)).rejects.toThrow()
  await bob.crash()
  bob.line = {}
  await bob.open()
  // The same row once more: the server already has the acceptance, and a second one must still
  // succeed.
  expect(await bob.engine.accept(request.row)).toBe(true)
  await Promise.all([ann.engine.sync(), bob.engine.sync()])
  const id = ann.engine.entries.get().map(each => each.kind === 'here' && each.chat.id)[0] as string
  // A text that can be read proves that both sides kept the right keys through the crashes.
  await ann.engine.sendText(id, 'Found')
  await bob.engine.sync()
  expect(await bob.texts(id)).toEqual(['Found'])
})

test('chats outlast empty lists, an ended session and rows with bad keys, and go when they are gone for good', async () => {
  const { ann, bob, chat } = await openChat()
  const nothing = async () => []
  Object.assign(ann.line, { chats: nothing, chatsById: nothing, signedIn: async () => false })
  // Empty lists count for nothing while the session has ended, however often they come.
  for (let n = 0; n < 3; n++) await ann.engine.sync()
  ann.line = { chats: nothing, chatsById: nothing }
  // Signed in, but a single empty answer is not enough to give up a chat.
  await ann.engine.sync()
  ann.line = {
    // The rows are back with keys that can't be used; they must not replace the ones stored here.
    chats: async () => (await ann.real().chats()).map(row => ({ ...row, initiator_key: '', peer_key: null })),
  }
  await ann.engine.sync()
  expect(ann.engine.chat(chat)?.state).toBe('active')
  ann.line = {}
  await bob.engine.sendText(chat, 'Still here')
  await ann.engine.sync()
  expect(await ann.texts(chat)).toEqual(['Still here'])
  await server.own(query => query('delete from secret_chats where id = $1', [chat]))
  await ann.engine.sync()
  // The first sync without the row. If the empty answer from before the rows came back still
  // counted, the chat would be closed already.
  expect(ann.engine.chat(chat)?.state).toBe('active')
  await ann.engine.sync()
  expect(ann.engine.chat(chat)?.state).toBe('closed')
})

test('what can’t be stored stays at the server and is read the next time', async () => {
  const { ann, bob, chat } = await openChat()
  await ann.engine.sendText(chat, 'Once')
  const vault = await openVault(bob.person.id)
  // The spy reaches the engine because opening the vault again gives the one it already uses.
  const full = vi.spyOn(vault, 'write').mockRejectedValue(new DOMException('full', 'QuotaExceededError'))
  await bob.engine.sync()
  // Nothing was stored, so the ratchet has not moved and nothing was acknowledged. The body can be
  // opened again later.
  expect(bob.engine.chat(chat)?.ratchet?.recvN).toBe(0)
  full.mockRestore()
  await bob.engine.sync()
  // One sync more than needed, to show that the text isn't taken twice.
  await bob.engine.sync()
  expect(await bob.texts(chat)).toEqual(['Once'])
})

test('more than fits into one answer is taken in parts', async () => {
  const { ann, bob, chat } = await openChat()
  // Each letter takes two bytes in UTF-8, so twelve texts make at least 480,000 bytes against a
  // limit of 300,000.
  const long = 'я'.repeat(20_000)
  await bob.quit()
  for (let n = 0; n < 12; n++) await ann.engine.sendText(chat, long)
  await server.limit('answer_bytes', 300_000)
  // Shows that the limit bites: asking for all bodies at once is refused.
  expect(await word(bob.person.db.from('secret_messages').select('body'))).toContain('too large')
  await bob.open()
  // One sync is enough, the one that opening starts: it goes on for as long as the server has more
  // and something could be stored.
  await until(async () => (await bob.messages(chat)).length === 12)
  await server.limit('answer_bytes', 4_194_304)
})

test('a peer that sends anything gets nothing past the reader', async () => {
  const { ann, bob, chat } = await openChat()
  await bob.engine.sendText(chat, 'Mine')
  const [mine] = await bob.messages(chat)
  const asked: string[] = []
  // Notes each path that is asked for, so the test sees which ones get as far as a request.
  bob.line.download = async path => {
    asked.push(path)
    return offline()
  }
  let ratchet = ann.engine.chat(chat)!.ratchet!
  const id = newMessageId
  // A file with nothing wrong in its form; the payloads below spoil one part of it at a time.
  const good = {
    path: `${chat}/${'a'.repeat(32)}`,
    key: `${'A'.repeat(43)}=`,
    nonce: `${'A'.repeat(22)}==`,
    size: 1,
    mime: 'image/png',
  }
  const payloads: unknown[] = [
    { id: 'short', kind: 'text', text: 'no id' },
    { id: id(), kind: 'text', text: { toString: null } },
    { id: id(), kind: 'text', text: 7, at: 'noon' },
    { id: mine!.id, kind: 'text', text: 'Replaced' },
    { id: id(), kind: 'read', refs: 'all' },
    { id: id(), kind: 'delete', refs: [{}, null, '../../x'] },
    { id: id(), kind: 'photo', file: { ...good, path: `${chat}/../../rpc/close`, local: `idb:${mine!.id}` } },
    {
      id: id(),
      kind: 'photo',
      file: { ...good, path: '/../../rest/v1/rpc/close', width: -4, height: 'tall' },
    },
    { id: id(), kind: 'photo', file: { ...good, key: 'short' } },
    { id: id(), kind: 'photo', file: 7 },
    { id: id(), kind: 'dance', text: 'Later kinds' },
    {
      id: id(),
      kind: 'file',
      text: 'Sound',
      file: { ...good, name: `\u202E${'x'.repeat(5000)}`, local: `idb:${mine!.id}` },
    },
  ]
  for (const payload of payloads) {
    const sealed = seal(ratchet, payload as never)
    // Sealing moves the ratchet on. The engine isn't doing it here, so the new state is carried to
    // the next payload by hand.
    ratchet = sealed.state
    await ann.real().send(chat, sealed.body, false)
  }
  await ann.real().send(chat, 'no body', false)
  await bob.engine.sync()
  const held = await bob.messages(chat)
  // Five of the twelve payloads are kept, beside Bob's own message. That one still reads "Mine",
  // although a payload came with its id.
  expect(held.map(({ text, kind }) => text ?? kind).sort()).toEqual(
    ['Later kinds', 'Mine', 'Sound', 'photo', 'photo', 'photo'].sort(),
  )
  await until(async () => (await bob.messages(chat)).every(({ file }) => !file || file.failed))
  // Paths outside the chat fail before the download, so only the sound one is asked for.
  expect(asked).toEqual([good.path])
  // A local copy named by the peer is ignored, or it could point at something in Bob's vault. The
  // name loses its control character and is cut to 255.
  expect(held.every(({ file }) => !file?.local && /^x{0,255}$/.test(file?.name ?? ''))).toBe(true)
})

test('what ends after its message was deleted brings nothing back', async () => {
  const { ann, bob, chat } = await openChat()
  let go = () => {}
  const held = new Promise<void>(done => {
    go = done
  })
  // Holds the send until `go` is called, so the deletion begins while it is still underway.
  ann.line.send = async (...given) => {
    await held
    return ann.real().send(...given)
  }
  const sending = ann.engine.sendText(chat, 'Never')
  await until(async () => (await ann.messages(chat)).length === 1)
  const deleting = ann.engine.deleteMessages(chat, [(await ann.messages(chat))[0]!.id])
  go()
  // Awaited only after `go`, as the send can't end before it.
  await Promise.all([sending, deleting])
  await bob.engine.sync()
  // The send does reach the server. Neither its late end nor its delivery may bring the message
  // back.
  expect([await ann.messages(chat), await bob.messages(chat)]).toEqual([[], []])
  expect([ann.engine.chat(chat)?.lastText, bob.engine.chat(chat)?.unread]).toEqual([undefined, 0])
})

test('a page closed while sending leaves "not sent", and marks are told later, once', async () => {
  const { ann, bob, chat } = await openChat()
  await ann.engine.sendText(chat, 'One')
  await bob.engine.sync()
  bob.line.send = offline
  bob.engine.focus(chat)
  await until(() => bob.engine.chat(chat)?.mark !== undefined)
  const number = bob.engine.chat(chat)!.ratchet!.sendN
  for (let n = 0; n < 5; n++) await bob.engine.sync()
  // The mark is sealed once and that same body is tried again. Sealing it anew would raise the
  // number with each of the five syncs.
  expect(bob.engine.chat(chat)!.ratchet!.sendN).toBe(number)

  bob.line.send = () => new Promise(() => {})
  void bob.engine.sendText(chat, 'Two').catch(() => {})
  // The message is stored before it is sent; a crash earlier than that would leave nothing to mark
  // as failed.
  await until(async () => (await bob.messages(chat)).length === 2)
  await bob.crash()
  bob.line = {}
  // A disk that is full at that moment keeps no chat from running.
  const full = new DOMException('full', 'QuotaExceededError')
  vi.spyOn(await openVault(bob.person.id), 'write').mockRejectedValueOnce(full)
  await bob.open()
  // Sending works although the first write after opening failed.
  await bob.engine.sendText(chat, 'Three')
  await bob.crash()
  await bob.open()
  // This second opening finds "Two" still underway and can now store that it failed.
  await until(async () => (await bob.messages(chat))[1]?.status === 'failed')
  await until(async () => {
    await ann.engine.sync()
    return (await ann.messages(chat))[0]?.status === 'read'
  })
})

test('five hundred messages over a bad line, with closed pages and taps: both have the same, each once', async () => {
  const { ann, bob, chat } = await openChat()
  let seed = 7
  const chance = (of: number) => {
    // The same row of numbers in each run. The first is 7 * 48,271 / 2,147,483,647, about 0.00016,
    // and the products stay small enough to be exact.
    seed = (seed * 48_271) % 2_147_483_647
    return seed / 2_147_483_647 < of
  }
  const both = [ann, bob]
  for (const device of both) {
    const real = device.real()
    device.line.send = async (...given) => {
      // A failure before the request loses the message, one after it only the answer. The sender
      // can't tell them apart, so a repeated message must show once.
      if (chance(0.1)) return offline()
      await real.send(...given)
      if (chance(0.1)) return offline()
    }
    device.line.inbox = async ids => {
      const { bodies, more } = await real.inbox(ids)
      // Bodies sometimes come in reverse, so the reader can't rely on their order.
      return { bodies: chance(0.3) ? bodies.toReversed() : bodies, more }
    }
    // Without the acknowledgement the server hands out the same bodies again.
    device.line.ack = async ids => (chance(0.2) ? offline() : real.ack(ids))
    device.line.upload = async (...given) => (chance(0.2) ? offline() : real.upload(...given))
  }
  const retryAll = async (device: Device) => {
    for (const message of await device.messages(chat)) {
      if (message.status === 'failed') await device.engine.retry(message)
    }
  }
  const written: string[] = []
  for (let n = 0; n < 500; n++) {
    const device = both[n % 2]!
    const text = `Message ${n}`
    written.push(text)
    // Twenty of the messages are photos. As 25 is odd, they come from both sides in turn.
    if (n % 25 === 0) {
      await device.engine.sendFile(chat, {
        bytes: new Uint8Array(1000),
        kind: 'photo',
        mime: 'image/png',
        text,
      })
    } else void device.engine.sendText(chat, text).catch(() => {})
    if (chance(0.05)) void both[(n + 1) % 2]!.engine.sync()
    if (chance(0.02)) {
      // Its message must be on the disk, or it was never written.
      await until(async () => (await device.texts(chat)).includes(text))
      await device.crash()
      await device.open()
    }
    if (chance(0.02)) await retryAll(device)
  }
  // Only one's own messages can be unsent; those of the other side count as settled once they are
  // here.
  const settled = (message: SecretMessage) => !message.mine || ['sent', 'read'].includes(message.status)
  await until(async () => {
    for (const device of both) {
      await retryAll(device)
      await device.engine.sync()
    }
    const lists = await Promise.all(both.map(device => device.messages(chat)))
    return lists.every(list => list.length === 500 && list.every(settled))
  }, 50_000)
  const [hers, his] = await Promise.all(both.map(device => device.texts(chat)))
  // Compared before sorting, so both sides must agree on the order too.
  expect(hers).toEqual(his)
  // Sorted, because the order on screen may differ from that of writing. A lost or doubled message
  // would still show.
  expect([...hers!].sort()).toEqual(written.sort())
})
