/*
 * Keeps the demo's call log in the shared state. Starting a call appends a record and hands back
 * its id, finishing it looks that id up and fills in the outcome, and both persist. Titles,
 * initials and colours aren't stored with a call: they are worked out from the conversation
 * whenever the log is listed.
 */
import { initialsOf } from '@/lib/media-kinds/people'
import type { CallRow, CallsApi } from '@/lib/messenger/areas/calls'
import { newUuid } from '@/lib/messenger/ids'
import { colorForId } from '@/theme/tokens'
import type { DemoCall } from './core/records'
import type { DemoServices } from './core/services'

export function calls({ state, persist, conversationOf, personOf, peerOf, titleOf }: DemoServices) {
  function rowOf(call: DemoCall): CallRow {
    const conversation = conversationOf(call.conversationId)
    const title = conversation ? titleOf(conversation) : 'Звонок'
    const peer = conversation?.kind === 'dm' ? personOf(peerOf(conversation)) : undefined
    const color = peer?.avatarColor ?? colorForId(call.conversationId)
    return { ...call, title, initials: initialsOf(title), color }
  }

  return {
    // Nobody ever calls a demo account.
    activeCall: async () => null,
    answerCall: async () => true,
    // ISO times in UTC sort as text, newest first here. The sorted copy leaves the stored log in
    // the order the calls were made.
    listCalls: async () => state.calls.toSorted((a, b) => (a.createdAt < b.createdAt ? 1 : -1)).map(rowOf),
    async startCall(conversationId, video) {
      const id = newUuid()
      const createdAt = new Date().toISOString()
      state.calls.push({
        id,
        conversationId,
        video,
        incoming: false,
        missed: false,
        createdAt,
        durationSeconds: 0,
      })
      persist()
      return id
    },
    async finishCall(callId, seconds, missed) {
      const call = state.calls.find(({ id }) => id === callId)
      // An unknown id changes nothing and writes nothing.
      if (!call) return
      Object.assign(call, { missed, durationSeconds: seconds })
      persist()
    },
  } satisfies Partial<CallsApi>
}
