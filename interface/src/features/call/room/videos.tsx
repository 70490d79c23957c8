import {
  type LocalVideoTrack,
  type RemoteParticipant,
  type Room,
  Track,
  type VideoTrack,
} from 'livekit-client'
import { useEffect, useEffectEvent, useRef } from 'react'
import { useRoomEvents } from './room'
import css from './videos.module.css'
import { TRACK_EVENTS } from './watchers'

/** The call's sound comes from the room alone. */
function Picture({ track, look }: { track: VideoTrack; look: string }) {
  const video = useRef<HTMLVideoElement>(null)
  useEffect(() => {
    const element = video.current!
    track.attach(element)
    // Attaching a track lets its element sound.
    element.muted = true
    return () => void track.detach(element)
  }, [track])
  return <video ref={video} className={`${css.video} ${look}`} muted autoPlay playsInline />
}

const shownBy = (peer: RemoteParticipant, source: Track.Source) => {
  const publication = peer.getTrackPublication(source)
  return publication && !publication.isMuted ? publication.videoTrack : undefined
}

/** A shared screen before any camera, and of the cameras the one of whoever came first. */
function remotePicture(room: Room | null) {
  const peers = [...(room?.remoteParticipants.values() ?? [])]
  const first = (source: Track.Source) => peers.map(peer => shownBy(peer, source)).find(Boolean)
  const share = first(Track.Source.ScreenShare)
  return share ? { track: share, whole: true } : { track: first(Track.Source.Camera), whole: false }
}

export function RemoteVideo() {
  const { track, whole } = remotePicture(useRoomEvents(TRACK_EVENTS))
  return track ? <Picture key={track.sid} track={track} look={whole ? css.whole! : css.filling!} /> : null
}

export function LocalVideo() {
  const publication = useRoomEvents(TRACK_EVENTS)?.localParticipant.getTrackPublication(Track.Source.Camera)
  const track = publication?.isMuted ? undefined : publication?.videoTrack
  return track ? <Picture track={track} look={`${css.filling} ${css.mirrored}`} /> : null
}

/** The room's first camera track, on devices that have a second one on their back. */
const hasTwoCameras = () =>
  /Android|iPhone|iPad|iPod/.test(navigator.userAgent) ||
  (/Macintosh/.test(navigator.userAgent) && navigator.maxTouchPoints > 1)

/** Hands over what turns the camera around, where there is something to turn. */
export function CameraController({ onReady }: { onReady: (flip: (() => void) | null) => void }) {
  const room = useRoomEvents(TRACK_EVENTS)
  const hand = useEffectEvent(onReady)
  useEffect(() => {
    if (!room || !hasTwoCameras()) return
    let facingMode: 'user' | 'environment' = 'user'
    let turning = false
    const flip = async () => {
      const camera = room.localParticipant.getTrackPublication(Track.Source.Camera)?.videoTrack
      if (!camera || turning) return
      turning = true
      const next = facingMode === 'user' ? 'environment' : 'user'
      try {
        await (camera as LocalVideoTrack).restartTrack({ facingMode: next })
        facingMode = next
      } catch {
        // The one that is on goes on.
      }
      turning = false
    }
    hand(() => void flip())
    return () => hand(null)
  }, [room])
  return null
}
