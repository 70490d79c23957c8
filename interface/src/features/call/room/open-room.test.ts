// @vitest-environment jsdom
import { ConnectionState, DisconnectReason, type Room, RoomEvent } from 'livekit-client'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { CallSecret } from '@/lib/calls/call-key'
import { openRoom } from './open-room'

const rooms = vi.hoisted((): Room[] => [])

vi.mock('livekit-client', async original => {
  const { EventEmitter } = await import('node:events')
  const library = await original<typeof import('livekit-client')>()
  class FalseRoom extends EventEmitter {
    state = library.ConnectionState.Disconnected
    canPlaybackAudio = true
    isE2EEEnabled = false
    localParticipant = { async createTracks() {}, async createScreenTracks() {} }
    constructor() {
      super()
      rooms.push(this as never)
    }
    async connect() {
      this.state = library.ConnectionState.Connected
    }
    async setE2EEEnabled() {}
    async startAudio() {}
    async disconnect() {}
  }
  const ExternalE2EEKeyProvider = class {
    async setKey() {}
  }
  return { ...library, ExternalE2EEKeyProvider, isE2EESupported: () => true, Room: FalseRoom }
})

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal(
    'Worker',
    class {
      terminate() {}
    },
  )
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

function close(room: Room) {
  Object.assign(room, { state: ConnectionState.Disconnected })
  room.emit(RoomEvent.Disconnected, DisconnectReason.ROOM_DELETED)
}

it.each<[string, (room: Room, leave: () => void) => unknown, string[]]>([
  ['takes its time', () => {}, ['open']],
  ['is there', room => room.emit(RoomEvent.ParticipantEncryptionStatusChanged, true), ['open']],
  ['starts while the server closes the room', close, ['lost']],
  ['starts while I leave', (_, leave) => leave(), ['left']],
])('when the encryption %s', async (_, happens, told) => {
  const heard: string[] = []
  const leave = openRoom(
    { serverUrl: 'ws://media', token: 't', hq: true, simulcast: false },
    { passphrase: 'p' } as CallSecret,
    {
      onRoom: room => heard.push(room ? 'open' : 'left'),
      onConnectFailure: () => heard.push('failed'),
      onLost: () => heard.push('lost'),
    },
  )
  await vi.advanceTimersByTimeAsync(100)
  expect(heard).toEqual([])
  happens(rooms.at(-1)!, leave)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(heard).toEqual(told)
})
