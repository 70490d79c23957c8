/*
 * Links the call's room to the page around it through components without output. Some hand up what
 * the others show, how the line does and how full the other battery is; the rest keep this
 * device's microphone on and publish its battery. The room comes from context, and while it is
 * null they set up no timers. Callbacks go through useEffectEvent, so a caller may pass a new
 * function on each render without the effects starting over.
 */
import {
  ConnectionState,
  DisconnectReason,
  type Participant,
  ParticipantEvent,
  type Room,
  RoomEvent,
  Track,
} from 'livekit-client'
import { useEffect, useEffectEvent, useRef } from 'react'
import { every } from '@/lib/timers'
import { useCallRoom, useRoomEvents } from './room'

// They draw nothing: each looks after one thing while the call's room stands.

export type LinkStats = {
  /**
   * Whole milliseconds there and back; null when the statistics don't have it.
   */
  rttMs: number | null
  jitterMs: number | null
  quality: 'excellent' | 'good' | 'poor' | 'lost' | 'unknown'
}
export type RemoteState = {
  count: number
  /** Of all microphones there. */
  audio: 'none' | 'muted' | 'live'
  /** Somebody shows their camera or screen. */
  video: boolean
  /** While it isn't, nobody can say who is there. */
  connected: boolean
  /** Whoever went last has closed their page, or loads it anew; their line didn't break. */
  left?: boolean
}
export type BatteryState = { percent: number | null; charging: boolean }

/**
 * Must stay outside the components: useRoomEvents depends on the list's identity and redraws in
 * its effect, so a list made during render would redraw without end.
 */
export const TRACK_EVENTS = [
  RoomEvent.TrackSubscribed,
  RoomEvent.TrackUnsubscribed,
  RoomEvent.TrackPublished,
  RoomEvent.TrackUnpublished,
  RoomEvent.LocalTrackPublished,
  RoomEvent.LocalTrackUnpublished,
  RoomEvent.TrackMuted,
  RoomEvent.TrackUnmuted,
  RoomEvent.ParticipantConnected,
  RoomEvent.ParticipantDisconnected,
] as const
/**
 * The connection can change while no track does, and `connected` has to follow.
 */
const REMOTE_EVENTS = [...TRACK_EVENTS, RoomEvent.ConnectionStateChanged] as const
const PEER_EVENTS = [
  RoomEvent.ParticipantConnected,
  RoomEvent.ParticipantDisconnected,
  RoomEvent.ConnectionQualityChanged,
] as const

const STATS_MS = 2000
const MICROPHONE_MS = 3000
const MISSED_TRIES = 2
const BATTERY_MS = 60_000
/**
 * In percentage points: after 80 was sent, 76 is held back and 75 goes out.
 */
const BATTERY_STEP = 5

function stateOf(room: Room | null): RemoteState {
  const peers = [...(room?.remoteParticipants.values() ?? [])]
  const of = (source: Track.Source) => peers.flatMap(peer => peer.getTrackPublication(source) ?? [])
  const voices = of(Track.Source.Microphone)
  const pictures = [...of(Track.Source.Camera), ...of(Track.Source.ScreenShare)]
  // One open microphone among several is enough for 'live'. The length comes first because every
  // is true of an empty list, which would pass for 'muted'.
  const audio = voices.length ? (voices.every(voice => voice.isMuted) ? 'muted' : 'live') : 'none'
  const connected = room?.state === ConnectionState.Connected
  return { count: peers.length, audio, video: pictures.some(picture => !picture.isMuted), connected }
}

export function RemoteWatcher({ onState }: { onState: (state: RemoteState) => void }) {
  const room = useRoomEvents(REMOTE_EVENTS)
  const { count, audio, video, connected } = stateOf(room)
  const tell = useEffectEvent(onState)
  const left = useRef(false)
  useEffect(() => {
    // Runs during the event, before React draws again, so the effect below finds the new reason in
    // the ref when the count changes.
    const note = (_: Participant, why?: DisconnectReason) => {
      left.current = why === DisconnectReason.CLIENT_INITIATED
    }
    room?.on(RoomEvent.ParticipantDisconnected, note)
    return () => void room?.off(RoomEvent.ParticipantDisconnected, note)
  }, [room])
  useEffect(
    () => tell({ count, audio, video, connected, left: left.current }),
    [count, audio, video, connected],
  )
  return null
}

/**
 * Keeps a measured zero apart from no measurement: 0.0234 gives 23, 0 gives 0, undefined gives
 * null.
 */
const inMs = (seconds: number | undefined) => (seconds === undefined ? null : Math.round(seconds * 1000))

export function CallStats({ onStats }: { onStats: (stats: LinkStats) => void }) {
  const room = useRoomEvents(PEER_EVENTS)
  const [peer] = room?.remoteParticipants.values() ?? []
  const quality = (peer?.connectionQuality ?? 'unknown') as LinkStats['quality']
  const tell = useEffectEvent(onStats)
  useEffect(() => {
    if (!room) return
    // Statistics may arrive after the effect has ended; this keeps them from being told with an
    // outdated quality.
    let there = true
    const read = async () => {
      const microphone = room.localParticipant.getTrackPublication(Track.Source.Microphone)?.audioTrack
      const stats = await microphone?.getSenderStats?.().catch(() => undefined)
      // Without a microphone track, or when reading fails, nothing is told, not even the quality.
      if (there && stats) tell({ rttMs: inMs(stats.roundTripTime), jitterMs: inMs(stats.jitter), quality })
    }
    void read()
    const stop = every(STATS_MS, () => void read())
    return () => {
      there = false
      stop()
    }
  }, [room, quality])
  return null
}

type MicGuardProps = {
  enabled: boolean
  onRefused: () => void
  /** Told once, for as long as there is none. */
  onMissing: () => void
}

/** A microphone that the system took away comes back by itself, unless it is no longer allowed. */
export function MicGuard({ enabled, onRefused, onMissing }: MicGuardProps) {
  const room = useCallRoom()
  const refuse = useEffectEvent(onRefused)
  const miss = useEffectEvent(onMissing)
  useEffect(() => {
    if (!room || !enabled) return
    // Or each try would ask the person anew, who still thinks about the first question.
    let asks = false
    // Goes back to zero only when a microphone is on. The comparison below is for equality, so a
    // third miss in a row tells nothing more.
    let missed = 0
    const fail = ({ name }: Error) => {
      if (name === 'NotAllowedError') refuse()
      // Whoever changes over to another headset has none for a moment.
      else if (name === 'NotFoundError' && ++missed === MISSED_TRIES) miss()
    }
    return every(MICROPHONE_MS, async () => {
      if (asks) return
      const microphone = room.localParticipant.getTrackPublication(Track.Source.Microphone)
      // A muted microphone counts as taken away too. Whoever mutes on purpose has to pass
      // `enabled` as false, or the next round turns it on again.
      if (microphone?.track && !microphone.isMuted) {
        missed = 0
        return
      }
      asks = true
      // The catch takes the rejection, so `asks` is cleared after a failure as well and a later
      // round can try again.
      await room.localParticipant.setMicrophoneEnabled(true).catch(fail)
      asks = false
    })
  }, [room, enabled])
  return null
}

type Battery = EventTarget & { level: number; charging: boolean }

/** Tells the others how long this device will last. */
export function BatteryBeacon() {
  const room = useCallRoom()
  useEffect(() => {
    const { getBattery } = navigator as { getBattery?: () => Promise<Battery> }
    if (!room || !getBattery) return
    const stop = new AbortController()
    let sent: { percent: number; charging: boolean } | null = null
    const follow = (battery: Battery) => {
      const look = () => {
        const percent = Math.round(battery.level * 100)
        const { charging } = battery
        // While nothing was sent, the left side is undefined and equals neither true nor false, so
        // the first reading goes out. A change in charging goes out whatever the percentage.
        const same = sent?.charging === charging && Math.abs(sent.percent - percent) < BATTERY_STEP
        if (percent < 0 || same) return
        sent = { percent, charging }
        // Attributes carry only strings; batteryOf turns these back and takes '1' alone for
        // charging.
        const attributes = { battery: String(percent), charging: charging ? '1' : '0' }
        room.localParticipant.setAttributes(attributes).catch(() => {})
      }
      for (const event of ['levelchange', 'chargingchange'])
        battery.addEventListener(event, look, { signal: stop.signal })
      const stopTimer = every(BATTERY_MS, look)
      // One abort ends everything: the listeners through their signal, the timer through this.
      stop.signal.addEventListener('abort', stopTimer)
      look()
    }
    // Taken off navigator, the function needs it back as `this`. If the component is gone before
    // the battery arrives, follow must not run: its abort event has passed, and the timer would
    // never stop.
    getBattery.call(navigator).then(
      battery => stop.signal.aborted || follow(battery),
      () => {},
    )
    return () => stop.abort()
  }, [room])
  return null
}

/** Null also for what is no number. */
function batteryOf({ battery, charging }: Participant['attributes']): BatteryState {
  // Number('') is 0, which would show as an empty battery, so a missing or empty text becomes NaN
  // and then null.
  const percent = battery ? Number(battery) : Number.NaN
  return { percent: Number.isFinite(percent) ? percent : null, charging: charging === '1' }
}

export function PeerBattery({ onBattery }: { onBattery: (battery: BatteryState) => void }) {
  const room = useRoomEvents(PEER_EVENTS)
  const [peer] = room?.remoteParticipants.values() ?? []
  const tell = useEffectEvent(onBattery)
  useEffect(() => {
    // With nobody there the attributes are empty, so null and not charging replace what the last
    // one told.
    const read = () => tell(batteryOf(peer?.attributes ?? {}))
    read()
    // Listens on the participant, not the room, so the effect starts over when another one becomes
    // first.
    peer?.on(ParticipantEvent.AttributesChanged, read)
    return () => void peer?.off(ParticipantEvent.AttributesChanged, read)
  }, [peer])
  return null
}
