import { Track } from 'livekit-client'
import { useRoomEvents } from './room'
import { TRACK_EVENTS } from './watchers'

export function useScreenShare() {
  const room = useRoomEvents(TRACK_EVENTS)
  const me = room?.localParticipant
  const publication = me?.getTrackPublication(Track.Source.ScreenShare)
  const sharing = publication !== undefined && !publication.isMuted
  return {
    supported: room !== null,
    sharing,
    /** Fails when the person or the system refuses. */
    async toggle() {
      if (sharing) return void (await me!.setScreenShareEnabled(false))
      const tracks = (await me?.createScreenTracks({ audio: true })) ?? []
      try {
        await Promise.all(tracks.map(track => me!.publishTrack(track)))
      } catch (error) {
        // Nobody sees it, so nothing may go on recording.
        for (const track of tracks) track.stop()
        throw error
      }
    },
  }
}
