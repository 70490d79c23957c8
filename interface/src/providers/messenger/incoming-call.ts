/** A call that rings on this device. */
export type IncomingCall = {
  id: string
  conversationId: string
  video: boolean
  title: string
  initials: string
  color: string
  /** Milliseconds since 1970. */
  startedAt: number
  group: boolean
}

type IncomingCallValue = { call: IncomingCall | null; dismiss(): void }

const quiet: IncomingCallValue = { call: null, dismiss() {} }

/** No call ever rings without a server. */
export const useIncomingCall = (): IncomingCallValue => quiet
