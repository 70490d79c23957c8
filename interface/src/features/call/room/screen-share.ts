import { type LocalParticipant, Track, TrackEvent } from 'livekit-client'
import { useRef } from 'react'
import { useRoomEvents } from './room'
import { TRACK_EVENTS } from './watchers'

/** The computer's sound comes with a picture, and goes with it. */
async function share(me: LocalParticipant) {
  const tracks = await me.createScreenTracks({ audio: true })
  const end = () => {
    // Nobody sees it, so nothing may go on recording.
    for (const track of tracks) track.stop()
    void me.unpublishTracks(tracks).catch(() => {})
  }
  tracks.find(({ kind }) => kind === Track.Kind.Video)?.once(TrackEvent.Ended, end)
  try {
    await Promise.all(tracks.map(track => me.publishTrack(track)))
  } catch (error) {
    end()
    throw error
  }
}

export function useScreenShare() {
  const room = useRoomEvents(TRACK_EVENTS)
  const me = room?.localParticipant
  const publication = me?.getTrackPublication(Track.Source.ScreenShare)
  const sharing = publication !== undefined && !publication.isMuted
  const busy = useRef(false)
  return {
    supported: room !== null,
    sharing,
    /** Fails when the person or the system refuses. */
    async toggle() {
      // A double click would share two screens, and Stop end one of them.
      if (!me || busy.current) return
      busy.current = true
      try {
        await (sharing ? me.setScreenShareEnabled(false) : share(me))
      } finally {
        busy.current = false
      }
    },
  }
}
