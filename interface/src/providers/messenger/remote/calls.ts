import { findAccount } from '@/lib/accounts/saved'
import { readStoredSession } from '@/lib/backend/session'
import { initialsOf } from '@/lib/media-kinds/people'
import type { CallsApi } from '@/lib/messenger/areas/calls'
import { newUuid } from '@/lib/messenger/ids'
import { serverNow } from '@/lib/server-time'
import { pause } from '@/lib/timers'
import { isOver } from '@/providers/messenger/incoming-call'
import { colorForId } from '@/theme/tokens'
import { answerOf } from './core/answer'
import { insertOnce } from './core/insert-once'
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

/** Until the server knows, devices go on ringing. */
async function tellUntilHeard(ask: () => Promise<{ error: unknown; status: number }>) {
  const began = performance.now()
  while (lostOnTheWay(await ask()) && performance.now() - began < RINGS_MS) await pause(AGAIN_MS)
}

export function calls({ db, me }: Remote) {
  async function ask(name: 'finish_call' | 'answer_call', given: object) {
    const request = db.rpc(name, given)
    const key = await keyOfLeft(me.id)
    return key ? request.setHeader('authorization', `Bearer ${key}`) : request
  }

  async function finishCall(callId: string | null | undefined, _seconds: number, missed: boolean) {
    if (callId) await tellUntilHeard(() => ask('finish_call', { p_call_id: callId, p_missed: missed }))
  }

  return {
    finishCall,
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
      const id = newUuid()
      const row = { id, conversation_id: conversationId, started_by: me.id, video, status: 'active' }
      const insert = (more = {}) => insertOnce(db, 'call_sessions', { ...row, ...more }, 'id')
      let answer = await insert(envelopes ? { key_envelopes: envelopes } : {})
      if (envelopes && schemaError(answer.error)) answer = await insert()
      // It may ring all the same.
      if (lostOnTheWay(answer)) void finishCall(id, 0, true)
      // Nobody answered, or nothing that knows calls.
      if (answer.error && (!answer.status || answer.status >= 500)) throw answer.error
      return answer.data?.id ?? null
    },
    async answerCall(callId, deviceId) {
      const tell = () => ask('answer_call', { p_call_id: callId, p_device: deviceId })
      const answer = await tell()
      // Whoever joins doesn't wait for it.
      if (lostOnTheWay(answer)) void tellUntilHeard(tell)
      return answer.data !== false
    },
  } satisfies CallsApi
}
