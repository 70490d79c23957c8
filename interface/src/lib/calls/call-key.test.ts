/*
 * Runs the sealing and opening of call keys between two people against a test server, with a map
 * in place of the device's protected store. A device key thus lives in three places: the module's
 * memory, that map and the server's table. The tests empty one or another of them and look at what
 * is restored, made anew or refused.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { twoPeople } from '@/providers/messenger/remote/core/testing'
import { good } from '../../../../server/testing'

const kept = new Map<string, string>()
vi.mock('@/lib/storage/secure', () => ({
  secure: {
    getSealed: async (name: string) => kept.get(name) ?? null,
    setSealed: async (name: string, text: string) => Boolean(kept.set(name, text)),
    removeSealed: async (name: string) => void kept.delete(name),
  },
}))

const here = twoPeople()
type Modules = typeof import('./call-key') & typeof import('./device-key')
let keys: Modules

/** As after a reload of the page. */
async function reload() {
  // Drops what the modules hold in memory, such as the known device key, while the kept map and
  // the server's rows stay.
  vi.resetModules()
  keys = { ...(await import('./call-key')), ...(await import('./device-key')) }
}
beforeEach(async () => {
  await reload()
  kept.clear()
  await here.server.own(query => query('delete from device_keys'))
})

it('a key that the caller seals is opened by the other, and only by those it was sealed for', async () => {
  const { ann, bob, chat } = here
  // Each run makes a new random key, so two calls never share one.
  const seal = () => keys.sealCallKey(ann.db, chat, ann.id)
  // Nobody there has a key yet.
  expect(await seal()).toBeNull()
  await keys.ensureDeviceKey(bob.db, bob.id)
  const { secret, envelopes } = (await seal())!
  const call = await ann.api.startCall(chat, false, envelopes)
  // A call that begins later has another key.
  const newer = await ann.api.startCall(chat, false, (await seal())!.envelopes)
  const open = (callId: string | null) => keys.openCallKey(bob.db, chat, bob.id, callId)
  const opened = (await open(call))!
  expect(opened.passphrase).toBe(secret.passphrase)
  // Without a call id the newest running call is opened, here the second.
  expect((await open(null))!.fingerprint).toBe((await open(newer))!.fingerprint)
  expect((await open(newer))!.fingerprint).not.toBe(opened.fingerprint)

  const emojiFor = ({ ownPublicKey, peers, key }: typeof secret, peer: string) =>
    keys.safetyEmoji(ownPublicKey, peers.get(peer)!, key)
  const emoji = emojiFor(secret, opened.deviceKeyId)
  expect(emoji).toHaveLength(4)
  // Each side passes its own public key first; they are sorted before hashing, so the order
  // doesn't matter.
  expect(emojiFor(opened, secret.deviceKeyId)).toEqual(emoji)

  await keys.forgetDeviceKey(Promise.resolve(bob.db), bob.id)
  // The one entry left is Ann's. The size is read before opening, which registers a new key for
  // Bob; the old envelopes hold nothing under its id.
  expect([kept.size, await open(call)]).toEqual([1, null])
})

it('an envelope from anybody but the caller opens nothing', async () => {
  const { ann, bob, chat } = here
  await keys.ensureDeviceKey(ann.db, ann.id)
  // Bob seals but Ann starts the call, so the sender's key belongs to somebody other than the one
  // who started it.
  const { envelopes } = (await keys.sealCallKey(bob.db, chat, bob.id))!
  const call = await ann.api.startCall(chat, false, envelopes)
  expect(await keys.openCallKey(bob.db, chat, bob.id, call)).toBeNull()
})

it('a device has one key a person, which outlives reloads and lost rows', async () => {
  const { ann, bob } = here
  // Ann's two requests overlap and share one registration, hence the same object.
  const [one, same, other] = await Promise.all([
    keys.ensureDeviceKey(ann.db, ann.id),
    keys.ensureDeviceKey(ann.db, ann.id),
    keys.ensureDeviceKey(bob.db, bob.id),
  ])
  expect(same).toBe(one)
  expect([one!.user, other!.user]).toEqual([ann.id, bob.id])
  // The client has passed to another account meanwhile.
  await reload()
  kept.clear()
  // The new row comes back as Bob's, not Ann's, so it is deleted and nothing is kept.
  expect(await keys.ensureDeviceKey(bob.db, ann.id)).toBeNull()
  expect(kept.size).toBe(0)

  await reload()
  const made = await keys.ensureDeviceKey(ann.db, ann.id)
  // Only the row is lost: the kept pair is registered again, under whatever id the new row gets.
  await here.server.own(query => query('delete from device_keys where id = $1', [made!.id]))
  await reload()
  const again = await keys.ensureDeviceKey(ann.db, ann.id)
  expect(again!.publicKey).toEqual(made!.publicKey)
  const row = await good(ann.db.from('device_keys').select('user_id').eq('id', again!.id).single())
  expect(row.user_id).toBe(ann.id)
})
