import type { CallSecret } from '@/lib/calls/call-key'
import type { ConversationView } from '@/lib/messenger/records/conversation'
import type { Credentials } from './room/open-room'
import type { CallSecurity } from './room/security'
import type { BatteryState, RemoteState } from './room/watchers'

export type CallState = 'connecting' | 'live' | 'offline' | 'failed'
export type CallFailure = 'network' | 'ended'
export type CallOutcome = 'declined' | 'ended' | 'noAnswer'

export type CallWish = {
  conversationId: string
  video: boolean
  joining: boolean
  /** Null until it has started. */
  callId: string | null
  agreed: boolean
}

/** All that the views of a call read, but what changes by the second. */
export type CallNow = {
  /** False until the person agrees to a call that a link has opened. */
  agreed: boolean
  state: CallState
  failure: CallFailure | null
  /** Null while it runs, and then for good. */
  outcome: CallOutcome | null
  conversation: ConversationView | null
  /** A link has opened it for a chat that isn't there. */
  missing: boolean
  /** Somebody else has started it. */
  joining: boolean
  credentials: Credentials | null
  /** With which the room encrypts. */
  secret: CallSecret | null
  security: CallSecurity | null
  muted: boolean
  camera: boolean
  remote: RemoteState
  /** Somebody was there. */
  peerSeen: boolean
  /** They are there, but have had no microphone for a while. */
  silentPeer: boolean
  battery: BatteryState
}

/** On the way into a room, once more too. */
export const outside = {
  state: 'connecting',
  credentials: null,
  secret: null,
  security: null,
  remote: { count: 0, audio: 'none', video: false, connected: false },
} as const satisfies Partial<CallNow>

export const firstNow = ({ agreed, joining, video }: CallWish): CallNow => ({
  ...outside,
  agreed,
  failure: null,
  outcome: null,
  conversation: null,
  missing: false,
  joining,
  muted: false,
  camera: video,
  peerSeen: false,
  silentPeer: false,
  battery: { percent: null, charging: false },
})
