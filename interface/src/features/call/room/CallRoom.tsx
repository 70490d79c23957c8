import { type RemoteTrack, type Room, RoomEvent, Track, type TrackPublication } from 'livekit-client'
import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react'
import type { CallSecret } from '@/lib/calls/call-key'
import { type Credentials, openRoom } from './open-room'
import { RoomContext, useCallRoom } from './room'
import { type CallSecurity, guardSecurity } from './security'

type Props = {
  credentials: Credentials
  /** Without it the call isn't encrypted. */
  secret: CallSecret | null
  /** Whether the microphone and the camera are to be on. */
  audio: boolean
  video: boolean
  onSecurity: (security: CallSecurity) => void
  onMediaFailure: (device: 'audio' | 'video') => void
  /** The camera was unplugged. */
  onCameraLost: () => void
  onConnectFailure: () => void
  onLost: () => void
  children: ReactNode
}

/** The call's media: while it stands there, this device is in the call's room. */
export function CallRoom({ credentials, secret, audio, video, children, ...handlers }: Props) {
  const [room, setRoom] = useState<Room | null>(null)
  const fail = useEffectEvent(() => handlers.onConnectFailure())
  const lose = useEffectEvent(() => handlers.onLost())
  const tell = useEffectEvent(handlers.onSecurity)
  const refuse = useEffectEvent(handlers.onMediaFailure)

  useEffect(
    () =>
      openRoom(credentials, secret, {
        onRoom: setRoom,
        onConnectFailure: () => fail(),
        onLost: () => lose(),
      }),
    [credentials, secret],
  )
  useEffect(
    () => (room ? guardSecurity(room, secret, security => tell(security)) : undefined),
    [room, secret],
  )
  useDevice(
    room,
    () => room!.localParticipant.setMicrophoneEnabled(audio),
    audio,
    () => refuse('audio'),
  )
  const camera = useDevice(
    room,
    () => room!.localParticipant.setCameraEnabled(video),
    video,
    () => refuse('video'),
  )
  const loseCamera = useEffectEvent(handlers.onCameraLost)
  useEffect(() => {
    if (!room || !video) return
    // The library mutes what it can't film with any more, and each camera that is switched off.
    const hear = async ({ source, isLocal }: TrackPublication) => {
      if (!isLocal || source !== Track.Source.Camera) return
      await camera.current
      if (room.localParticipant.getTrackPublication(source)?.isMuted) loseCamera()
    }
    room.on(RoomEvent.TrackMuted, hear)
    return () => void room.off(RoomEvent.TrackMuted, hear)
  }, [room, video, camera])

  return (
    <RoomContext value={room}>
      <RemoteAudio />
      {children}
    </RoomContext>
  )
}

/** Whatever else fails was interrupted by the line, and is tried again. */
const REFUSALS = /NotAllowed|NotFound|NotReadable|Security|Overconstrained|DeviceUnsupported/

/** Switches a device on or off, and again when a line that broke meanwhile is back. Answers when that is done. */
function useDevice(room: Room | null, apply: () => Promise<unknown>, on: boolean, refused: () => void) {
  const done = useRef<Promise<unknown>>(null)
  const run = useEffectEvent(() => {
    done.current = apply().catch(error => REFUSALS.test(error?.name) && refused())
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: each change is applied
  useEffect(() => {
    if (!room) return
    const again = () => run()
    again()
    room.on(RoomEvent.Reconnected, again)
    return () => void room.off(RoomEvent.Reconnected, again)
  }, [room, on])
  return done
}

/** Everybody's voice, and the sound of shared screens. */
function RemoteAudio() {
  const room = useCallRoom()
  const holder = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (!room) return
    const held = new Map<RemoteTrack, HTMLMediaElement>()
    const take = (track: RemoteTrack) => {
      if (track.kind !== Track.Kind.Audio || held.has(track)) return
      const element = track.attach()
      held.set(track, element)
      holder.current!.append(element)
      element.play().catch(() => room.startAudio().catch(() => {}))
    }
    const drop = (track: RemoteTrack) => {
      if (!held.has(track)) return
      track.detach()
      held.get(track)?.remove()
      held.delete(track)
    }
    for (const { trackPublications } of room.remoteParticipants.values())
      for (const { track } of trackPublications.values()) if (track) take(track as RemoteTrack)
    room.on(RoomEvent.TrackSubscribed, take)
    room.on(RoomEvent.TrackUnsubscribed, drop)
    return () => {
      room.off(RoomEvent.TrackSubscribed, take)
      room.off(RoomEvent.TrackUnsubscribed, drop)
      for (const track of held.keys()) drop(track)
    }
  }, [room])
  return <div ref={holder} hidden />
}
