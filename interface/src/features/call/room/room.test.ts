/*
 * Checks what in a call's room needs no media server: the verdict on encryption, the guard that
 * acts on it, repeated connecting and the small effect messages. The guard runs against a bare
 * event emitter with the few room fields it uses, so emitting an event makes it check again before
 * emit returns. Tests that depend on waiting use fake timers and put the real ones back at the
 * end.
 */
import { EventEmitter } from 'node:events'
import { ConnectionError, type Room, RoomEvent } from 'livekit-client'
import { expect, it, vi } from 'vitest'
import type { CallSecret } from '@/lib/calls/call-key'
import { decodeFx, encodeFx, fxGate } from './effects-channel'
import { connectWithRetry } from './open-room'
import { type CallSecurity, guardSecurity, securityOf } from './security'

const bytes = (length: number) => Uint8Array.from({ length }, (_, n) => n)
/**
 * Has the fields that securityOf reads. Only 'bob' is among the peers, so any other dk finds no
 * public key and gets no emoji.
 */
const secret = {
  fingerprint: 'f1',
  peers: new Map([['bob', bytes(32)]]),
  ownPublicKey: bytes(32).reverse(),
  key: bytes(32),
} as unknown as CallSecret
/**
 * Without a key the e2ee attribute is absent, which securityOf treats like a key that differs.
 */
const peer = (e2ee?: string, dk = 'bob') => ({ attributes: { ...(e2ee && { e2ee }), dk } })

it.each([
  ['no key here', null, [peer('f1')], false, 'self'],
  ['nobody there', secret, [], false, 'waiting'],
  ['the same key', secret, [peer('f1')], false, 'encrypted'],
  ['the same key, from a device that nobody knows', secret, [peer('f1', 'eve')], false, 'encrypted', null],
  ['three with the same key', secret, [peer('f1'), peer('f1')], false, 'encrypted', null],
  ['no key there', secret, [peer('f1'), peer()], false, 'peer'],
  ['another key there', secret, [peer('f2')], false, 'peer'],
  ['it was given up there', secret, [peer('off')], false, 'failed'],
  ['it was given up here', secret, [peer('f1')], true, 'peer'],
] as const)('with %s', (_, key, peers, given, result, emoji?: null) => {
  const security = securityOf(key, peers, given)
  // Only a plain state has a reason, so one column can hold either.
  expect(security.reason ?? security.state).toBe(result)
  expect(security.emoji?.length ?? null).toBe(result === 'encrypted' && emoji !== null ? 4 : null)
})

it('tells whoever comes later that it gave encryption up, and again when that was lost', async () => {
  vi.useFakeTimers()
  const attributes: Record<string, string> = { e2ee: 'f1' }
  const setAttributes = vi.fn(async (next: object) => void Object.assign(attributes, next))
  // The guard answers this failure with a pause of 1000 ms and a second try, which the clock in
  // come reaches.
  setAttributes.mockRejectedValueOnce(new Error('line'))
  const remoteParticipants = new Map<string, ReturnType<typeof peer>>()
  const room = Object.assign(new EventEmitter(), {
    state: 'connected',
    isE2EEEnabled: true,
    remoteParticipants,
    localParticipant: { attributes, setAttributes },
    setE2EEEnabled: async (on: boolean) => void Object.assign(room, { isE2EEEnabled: on }),
  })
  let security: CallSecurity | undefined
  const stop = guardSecurity(room as never, secret, next => {
    security = next
  })
  const come = async (who: string, key?: string) => {
    remoteParticipants.set(who, peer(key))
    room.emit(RoomEvent.ParticipantConnected)
    await vi.advanceTimersByTimeAsync(1000)
  }
  await come('bob', 'f1')
  expect([security!.state, attributes.e2ee]).toEqual(['encrypted', 'f1'])
  await come('eve')
  remoteParticipants.delete('eve')
  room.emit(RoomEvent.ParticipantDisconnected)
  // Eve is gone and bob's key fits, yet it stays plain: giving up lasts as long as the guard.
  expect([security!.state, attributes.e2ee, room.isE2EEEnabled]).toEqual(['plain', 'plain', false])
  // The room was built anew, from the pass.
  attributes.e2ee = 'f1'
  // The attribute no longer matches the guard's word, so it is set again during this emit, with no
  // time passing.
  room.emit(RoomEvent.Reconnected)
  expect([security!.state, attributes.e2ee]).toEqual(['plain', 'plain'])
  stop()
  vi.useRealTimers()
})

it('a device that seals only after it has told the others that it can’t stops at once', async () => {
  const attributes = { e2ee: 'f1' }
  const room = Object.assign(new EventEmitter(), {
    state: 'connected',
    isE2EEEnabled: false,
    remoteParticipants: new Map([['bob', peer('f1')]]),
    localParticipant: { attributes, setAttributes: async (said: object) => Object.assign(attributes, said) },
    setE2EEEnabled: async (on: boolean) => void Object.assign(room, { isE2EEEnabled: on }),
  })
  // Encryption is still off here, so the first check already sets 'off' on the local attributes.
  const stop = guardSecurity(room as never, secret, () => {})
  // Now the check reads its own 'off' back and gives up for good.
  room.emit(RoomEvent.ParticipantAttributesChanged)
  room.isE2EEEnabled = true
  room.emit(RoomEvent.ParticipantEncryptionStatusChanged)
  expect([room.isE2EEEnabled, attributes.e2ee]).toEqual([false, 'off'])
  stop()
})

it('tries three times, but not where it isn’t wanted', async () => {
  vi.useFakeTimers()
  const tries = async (error: Error, isWanted = () => true) => {
    const connect = vi.fn<Room['connect']>().mockRejectedValue(error)
    // The catch is attached before the clock moves, so the rejection is handled whenever it comes.
    const end = connectWithRetry({ connect }, 'ws://media', 't', isWanted).catch(failed => failed)
    await vi.advanceTimersByTimeAsync(5000)
    expect(await end).toBe(error)
    return connect.mock.calls.length
  }
  let left = false
  expect([
    await tries(ConnectionError.internal('line')),
    await tries(ConnectionError.notAllowed('no', 401)),
    await tries(new Error('other')),
    await tries(ConnectionError.internal('line'), () => {
      // Yes to the first question, no to later ones, as when somebody leaves during the first try.
      const was = !left
      left = true
      return was
    }),
  ]).toEqual([3, 1, 1, 1])
  vi.useRealTimers()
})

it('takes nothing for an effect that is none, and one from each at a time', () => {
  expect(decodeFx(encodeFx('heart'))).toBe('heart')
  // Valid JSON isn't enough: the fourth and fifth do say heart, but with a line break or 60 spaces
  // more.
  const texts = ['{"e":"none"}', '["heart"]', 'null', '{"e":\n"heart"}', `{"e":"heart"${' '.repeat(60)}}`, '']
  expect(texts.map(text => decodeFx(new TextEncoder().encode(text)))).toEqual(texts.map(() => null))
  const gate = fxGate(1500)
  // For ann 1000 ms is too soon and exactly 1500 is enough, so the refused one didn't restart her
  // wait. Bob's is counted apart.
  expect([gate('ann', 0), gate('bob', 100), gate('ann', 1000), gate('ann', 1500)]).toEqual([
    true,
    true,
    false,
    true,
  ])
})
