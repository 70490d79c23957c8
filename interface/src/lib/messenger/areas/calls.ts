/** A call that rings for me. */
export type RingingCall = {
  id: string
  conversationId: string
  video: boolean
  /** Milliseconds since 1970. */
  startedAt: number
}

export type CallRow = {
  id: string
  conversationId: string
  title: string
  initials: string
  color: string
  video: boolean
  incoming: boolean
  missed: boolean
  createdAt: string
  durationSeconds: number
}

/** The call's key, sealed for each device that may open it. */
export type CallKeyEnvelopes = {
  v: 1
  /** Device key id of the caller. */
  from: string
  /** Device key id → base64 of nonce and box. */
  to: Record<string, string>
}

/** Only `listCalls` and `startCall` fail. */
export interface CallsApi {
  activeCall: () => Promise<RingingCall | null>
  /** The id of the newest call that runs in this chat. */
  runningCall: (conversationId: string) => Promise<string | null>
  listCalls: () => Promise<CallRow[]>
  /** Answers the call's id, or null when it was refused; fails when nobody could be asked. */
  startCall: (
    conversationId: string,
    video: boolean,
    envelopes?: CallKeyEnvelopes | null,
  ) => Promise<string | null>
  /** Does nothing without an id. */
  finishCall: (callId: string | null | undefined, seconds: number, missed: boolean) => Promise<void>
  /** Whether this device may join: false where another one of mine has answered. */
  answerCall: (callId: string, deviceId: string) => Promise<boolean>
}
