import { useMemo } from 'react'
import type { MessengerApi } from '@/lib/messenger/api'
import { createStore, useStore } from '@/lib/store'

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
  /** Null: nobody could say. */
  group: boolean | null
}

const ringing = createStore<IncomingCall | null>(null)

/** Calls that were taken, refused, missed or answered elsewhere: none of them rings here again. */
const over = new Set<string>()

export const incomingCall = ringing.get
export const watchIncomingCall = ringing.subscribe
export const ring = ringing.set
export const isOver = (callId: string) => over.has(callId)

export function endRing(callId: string) {
  over.add(callId)
  if (ringing.get()?.id === callId) ringing.set(null)
}

/** Tells the caller that nobody answers here. A group's call goes on without me. */
export async function missCall(api: MessengerApi, { id, conversationId, group }: IncomingCall) {
  const isOfTwo =
    group === null ? (await api.getConversation(conversationId, { strict: true }))?.kind === 'dm' : !group
  if (isOfTwo) await api.finishCall(id, 0, true)
}

function dismiss() {
  const call = ringing.get()
  if (call) endRing(call.id)
}

/** The call to show, if one rings; `dismiss` it once the person has decided. */
export function useIncomingCall(): { call: IncomingCall | null; dismiss(): void } {
  const call = useStore(ringing)
  return useMemo(() => ({ call, dismiss }), [call])
}
