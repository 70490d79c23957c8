import { findAccount } from '@/lib/accounts/saved'
import { readStoredSession } from '@/lib/backend/session'
import { initialsOf } from '@/lib/media-kinds/people'
import type { CallsApi } from '@/lib/messenger/areas/calls'
import { serverNow } from '@/lib/server-time'
import { pause } from '@/lib/timers'
import { isOver } from '@/providers/messenger/incoming-call'
import { colorForId } from '@/theme/tokens'
import { answerOf } from './core/answer'
import type { Row } from './core/live'
import { lostOnTheWay, schemaError } from './core/refusals'
import type { Remote } from './core/remote'

const RINGS_MS = 45_000
const MOST_RINGING = 5
const AGAIN_MS = 2000

const callOf = ({ id, conversation_id, title, color, video, incoming, missed, ...row }: Row) => ({
  id,
  conversationId: conversation_id,
  title,
  initials: initialsOf(title),
  color: color || colorForId(conversation_id),
  video: Boolean(video),
  incoming: Boolean(incoming),
  missed: Boolean(missed),
  createdAt: row.created_at,
  durationSeconds: row.duration_seconds ?? 0,
})

/** The client speaks for whoever is signed in, and a call may still be starting when its account is left. */
const keyOfLeft = async (id: string) =>
  readStoredSession()?.user.id === id ? null : (await findAccount(id))?.accessToken

export const calls = ({ db, me }: Remote) =>
  ({
    async activeCall() {
      const { data } = await db
        .from('call_sessions')
        .select('id, conversation_id, video, created_at, started_by, status, answered_device')
        .eq('status', 'active')
        .is('answered_device', null)
        .neq('started_by', me.id)
        .order('created_at', { ascending: false })
        .limit(MOST_RINGING)
      // In a group only the answer says which device of mine has answered. The server may still learn what is over here.
      const call = data?.find(row => !row.answered_device && !isOver(row.id))
      const startedAt = Date.parse(call?.created_at)
      // Only now: at a start this may be the first answer, which tells the time.
      if (!call || serverNow() - startedAt >= RINGS_MS) return null
      return { id: call.id, conversationId: call.conversation_id, video: Boolean(call.video), startedAt }
    },
    async runningCall(conversationId) {
      const { data } = await db
        .from('call_sessions')
        .select('id')
        .eq('conversation_id', conversationId)
        .eq('status', 'active')
        .order('created_at', { ascending: false })
        .limit(1)
        .maybeSingle()
      return data?.id ?? null
    },
    listCalls: async () => (await answerOf(db.rpc('list_calls'))).map(callOf),
    async startCall(conversationId, video, envelopes) {
      const row = { conversation_id: conversationId, started_by: me.id, video, status: 'active' }
      const insert = (more = {}) =>
        db
          .from('call_sessions')
          .insert({ ...row, ...more })
          .select('id')
          .single()
      let answer = await insert(envelopes ? { key_envelopes: envelopes } : {})
      if (envelopes && schemaError(answer.error)) answer = await insert()
      // Nobody answered, or nothing that knows calls.
      if (answer.error && (!answer.status || answer.status >= 500)) throw answer.error
      return answer.data?.id ?? null
    },
    async finishCall(callId, _seconds, missed) {
      if (!callId) return
      const finish = async () => {
        const request = db.rpc('finish_call', { p_call_id: callId, p_missed: missed })
        const key = await keyOfLeft(me.id)
        return key ? request.setHeader('authorization', `Bearer ${key}`) : request
      }
      const began = performance.now()
      // Until the server knows, the others go on ringing.
      while (lostOnTheWay(await finish()) && performance.now() - began < RINGS_MS) await pause(AGAIN_MS)
    },
    async answerCall(callId, deviceId) {
      const { data } = await db.rpc('answer_call', { p_call_id: callId, p_device: deviceId })
      return data !== false
    },
  }) satisfies CallsApi
