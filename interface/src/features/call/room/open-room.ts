import {
  ConnectionError,
  ConnectionErrorReason,
  ConnectionState,
  type DisconnectReason,
  ExternalE2EEKeyProvider,
  isE2EESupported,
  type LocalTrack,
  Room,
  RoomEvent,
  type RoomOptions,
  VideoPresets,
} from 'livekit-client'
import type { CallSecret } from '@/lib/calls/call-key'
import { config } from '@/lib/config'
import { parseUrl } from '@/lib/links/links'
import { pause } from '@/lib/timers'
import { E2EE_WORKER_URL } from './worker'

/** Where the call's media server is, and what lets this device in. */
export type Credentials = {
  serverUrl: string
  token: string
  /** The better picture and sound that calls of two get. */
  hq: boolean
  /** Whether each picture goes out in several sizes. */
  simulcast: boolean
}

const SOCKET_MS = 10_000
const CONNECT_RETRIES = 2
const CONNECT_RETRY_MS = 1000
const SEALING_MS = 3000

export const ROOM_OPTIONS: RoomOptions = {
  // The server offers one of the two lines.
  singlePeerConnection: false,
  adaptiveStream: true,
  dynacast: true,
  // The library would also leave when a page only asks whether it may go, or opens a mail address.
  disconnectOnPageLeave: false,
  videoCaptureDefaults: { resolution: VideoPresets.h720.resolution, facingMode: 'user' },
  publishDefaults: { dtx: false, red: true, simulcast: true, videoEncoding: VideoPresets.h540.encoding },
}

export const HQ_ROOM_OPTIONS: RoomOptions = {
  ...ROOM_OPTIONS,
  publishDefaults: {
    ...ROOM_OPTIONS.publishDefaults,
    videoEncoding: VideoPresets.h720.encoding,
    videoCodec: 'vp8',
    audioPreset: { maxBitrate: 64_000 },
  },
}

/** Where the makers of the media server host it themselves, calls go by our own host. */
export function signalUrl(address: string): string {
  const host = parseUrl(address)?.hostname ?? ''
  return config.mediaCloud && host.endsWith(`.${config.mediaCloud}`) ? `wss://${config.webHost}/lk` : address
}

const { Cancelled, NotAllowed, LeaveRequest } = ConnectionErrorReason
const isFinal = (error: unknown) =>
  !(error instanceof ConnectionError) || [Cancelled, NotAllowed, LeaveRequest].includes(error.reason)

type Connecting = Pick<Room, 'connect'>

export async function connectWithRetry(
  room: Connecting,
  address: string,
  token: string,
  isWanted: () => boolean,
) {
  for (let retries = CONNECT_RETRIES; ; retries--) {
    try {
      return await room.connect(address, token, { websocketTimeout: SOCKET_MS })
    } catch (error) {
      if (isFinal(error) || !retries || !isWanted()) throw error
      await pause(CONNECT_RETRY_MS)
      if (!isWanted()) throw error
    }
  }
}

/** Null: this page can't encrypt after all, and the others are told so. */
function prepareSealing() {
  let worker: Worker | undefined
  try {
    if (!isE2EESupported()) return null
    worker = new Worker(E2EE_WORKER_URL)
    return { worker, keyProvider: new ExternalE2EEKeyProvider() }
  } catch {
    worker?.terminate()
    return null
  }
}

/** The library counts a room as sealed once its worker has answered. */
const sealed = (room: Room) =>
  Promise.race([
    pause(SEALING_MS),
    new Promise<void>(done => {
      if (room.isE2EEEnabled) done()
      else room.once(RoomEvent.ParticipantEncryptionStatusChanged, () => done())
    }),
  ])

/** A page may be silent until the person has pressed something. */
function playOnGesture(room: Room): () => void {
  const stop = new AbortController()
  const play = () => {
    stop.abort()
    void room.startAudio().catch(() => {})
  }
  for (const event of ['pointerdown', 'touchstart', 'keydown'])
    window.addEventListener(event, play, { capture: true, signal: stop.signal })
  return () => stop.abort()
}

/**
 * The answer lets go of camera, microphone and screen, also of those that are given only after it: the library would
 * keep them on for a while, in the hope of a line.
 */
function watchDevices({ localParticipant: me }: Room): () => void {
  const taken: LocalTrack[] = []
  let over = false
  const stopAll = () => {
    for (const track of taken.splice(0)) track.stop()
  }
  for (const ask of ['createTracks', 'createScreenTracks'] as const) {
    const create = me[ask].bind(me)
    me[ask] = async (options?: object) => {
      const tracks = await create(options)
      taken.push(...tracks)
      if (!over) return tracks
      stopAll()
      throw new DOMException('The call is over', 'AbortError')
    }
  }
  return () => {
    over = true
    stopAll()
  }
}

type Told = {
  /** With null when it ends. */
  onRoom: (room: Room | null) => void
  onConnectFailure: () => void
  /** The server has closed it, or it couldn't be reached again. */
  onLost: () => void
}

/** One room for one call; the answer leaves it. */
export function openRoom(given: Credentials, secret: CallSecret | null, told: Told): () => void {
  const sealing = secret && prepareSealing()
  const { publishDefaults, ...options } = given.hq ? HQ_ROOM_OPTIONS : ROOM_OPTIONS
  const room = new Room({
    ...options,
    publishDefaults: { ...publishDefaults, simulcast: given.simulcast },
    ...(sealing && { encryption: sealing }),
  })
  const letGo = watchDevices(room)
  const leavePage = () => void room.disconnect().catch(() => {})
  addEventListener('pagehide', leavePage)
  let wanted = true
  let disarm = () => {}
  const arm = () => {
    disarm()
    disarm = wanted && !room.canPlaybackAudio ? playOnGesture(room) : () => {}
  }
  let isOpen = false
  // Before it is open only the server gives a reason: the call is over, or another tab of mine has come in.
  const lose = (reason?: DisconnectReason) => {
    if (wanted && (isOpen || reason)) told.onLost()
  }

  async function connect() {
    if (secret && sealing) {
      await sealing.keyProvider
        .setKey(secret.passphrase)
        .then(() => room.setE2EEEnabled(true))
        .catch(() => {})
    }
    if (!wanted) return
    await connectWithRetry(room, signalUrl(given.serverUrl), given.token, () => wanted)
    isOpen = true
    if (sealing) await sealed(room)
    // Closed meanwhile, it would still switch on the microphone.
    if (!wanted || room.state === ConnectionState.Disconnected) return
    told.onRoom(room)
    await room.startAudio().catch(() => {})
    arm()
  }

  room.on(RoomEvent.AudioPlaybackStatusChanged, arm)
  room.on(RoomEvent.Disconnected, lose)
  connect().catch(() => {
    if (wanted) told.onConnectFailure()
  })

  return () => {
    wanted = false
    removeEventListener('pagehide', leavePage)
    letGo()
    disarm()
    room.off(RoomEvent.AudioPlaybackStatusChanged, arm)
    room.off(RoomEvent.Disconnected, lose)
    told.onRoom(null)
    void room
      .disconnect()
      .catch(() => {})
      .finally(() => sealing?.worker.terminate())
  }
}
