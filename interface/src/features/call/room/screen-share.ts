import { Track } from 'livekit-client'
import { useRoomEvents } from './room'
import { TRACK_EVENTS } from './watchers'

export function useScreenShare() {
  const room = useRoomEvents(TRACK_EVENTS)
  const publication = room?.localParticipant.getTrackPublication(Track.Source.ScreenShare)
  const sharing = publication !== undefined && !publication.isMuted
  return {
    supported: room !== null,
    sharing,
    /** Fails when the person or the system refuses. */
    toggle: async () => void (await room?.localParticipant.setScreenShareEnabled(!sharing, { audio: true })),
  }
}
