// What a room tells the devices in it, in the words of the interface's media library.
import {
  type AddTrackRequest,
  ClientConfigSetting,
  ClientConfiguration,
  Codec,
  ConnectionQuality,
  ConnectionQualityInfo,
  ConnectionQualityUpdate,
  JoinResponse,
  ParticipantInfo,
  ParticipantInfo_State,
  ParticipantPermission,
  Room,
  ServerInfo,
  TrackInfo,
  TrackType,
} from '@livekit/protocol'
import type { Pass } from './pass'

/**
 * Told to the device in its welcome. It has to stay well below `silentMs`, or a quiet but healthy
 * line would be cut.
 */
const pingSeconds = 5
/** Whoever says nothing for so long has gone. */
export const silentMs = 15_000

/**
 * `joinedAt` is in whole seconds, rounded down: 1999 ms gives 1.
 */
export const participant = (sid: string, pass: Pass, attributes: Record<string, string>) =>
  new ParticipantInfo({
    sid,
    identity: pass.identity,
    name: pass.name,
    state: ParticipantInfo_State.ACTIVE,
    attributes,
    joinedAt: BigInt(Math.floor(Date.now() / 1000)),
    permission: new ParticipantPermission({
      canSubscribe: true,
      canPublish: true,
      canPublishData: true,
      canUpdateMetadata: true,
    }),
  })

/**
 * The room's id is derived from the call, so it is the same for all who join. The library wants
 * seconds, hence 15 000 ms become 15.
 */
export const welcomeTo = (call: string, participant: ParticipantInfo, otherParticipants: ParticipantInfo[]) =>
  new JoinResponse({
    room: new Room({ sid: `RM_${call}`, name: call }),
    participant,
    otherParticipants,
    subscriberPrimary: true,
    pingInterval: pingSeconds,
    pingTimeout: silentMs / 1000,
    serverInfo: new ServerInfo({ version: '1.9.0', protocol: 15 }),
    serverVersion: '1.9.0',
    // Marks frames that a relay makes up; this one makes up none.
    sifTrailer: new Uint8Array([1, 2, 3, 4, 5, 6, 7, 8]),
    enabledPublishCodecs: ['video/VP8', 'audio/opus'].map(mime => new Codec({ mime })),
    // A line that broke is made anew, never mended.
    clientConfiguration: new ClientConfiguration({ resumeConnection: ClientConfigSetting.DISABLED }),
  })

/**
 * The type alone decides the codec, video or else sound, in keeping with the two that the welcome
 * allows. Fields are picked by name, so nothing else of the request gets into the description.
 */
export function trackOf(asked: AddTrackRequest, sid: string) {
  const { type, name, source, muted, width, height, encryption, stream, disableRed } = asked
  return new TrackInfo({
    sid,
    mimeType: type === TrackType.VIDEO ? 'video/VP8' : 'audio/opus',
    ...{ type, name, source, muted, width, height, encryption, stream, disableRed },
  })
}

/**
 * The bounds belong to the worse grade: a loss of exactly 0.02 is good, and one of 0.08 is poor.
 */
const gradeOf = (loss: number) =>
  loss < 0.02 ? ConnectionQuality.EXCELLENT : loss < 0.08 ? ConnectionQuality.GOOD : ConnectionQuality.POOR

/**
 * A loss of 0.05 gives the grade good and a score of 0.95.
 */
export function qualityOf(participantSid: string, loss: number) {
  const grade = new ConnectionQualityInfo({ participantSid, quality: gradeOf(loss), score: 1 - loss })
  return new ConnectionQualityUpdate({ updates: [grade] })
}
