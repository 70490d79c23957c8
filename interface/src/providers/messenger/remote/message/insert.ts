/*
 * Inserts one message row and tries again when the answer is lost, with pauses between and a
 * longer time limit each time. The row keeps its id, so a repeat hits the primary key instead of
 * storing it twice, and the stored row is then read back.
 */
import type { BackendClient } from '@/lib/backend/client'
import { LIMIT_HEADER } from '@/lib/backend/limits'
import { slowLink } from '@/lib/net/link-quality'
import { pause } from '@/lib/timers'
import type { Row } from '@/providers/messenger/remote/core/live'
import { lostOnTheWay, type Refusal } from '@/providers/messenger/remote/core/refusals'

export type Inserted = { data: Row | null; error: Refusal | null; status: number }

const SEND_ATTEMPT_LIMITS_MS = [12_000, 18_000, 25_000]
const SEND_ATTEMPT_LIMITS_SLOW_MS = [30_000, 45_000, 60_000]
const PAUSES_MS = [400, 1200]

export const sendAttemptLimits = (slow = slowLink()) =>
  slow ? SEND_ATTEMPT_LIMITS_SLOW_MS : SEND_ATTEMPT_LIMITS_MS

const alreadyStored = (error: Refusal | null) =>
  error?.code === '23505' && /messages_pkey/.test(`${error.message} ${error.details}`)

/** Stores a message once, however many answers are lost: the row brings its own id. */
export async function insertMessageRow(db: BackendClient, row: Row, columns: string): Promise<Inserted> {
  const insert = () => db.from('messages').insert(row).select(columns).single()
  // Without an id a repeat could store the message twice, so there is one try.
  if (!row.id) return insert() as PromiseLike<Inserted>

  async function readBack(): Promise<Inserted | null> {
    const { data, error } = await db.from('messages').select(columns).eq('id', row.id).maybeSingle()
    return data && !error ? { data: data as Row, error: null, status: 200 } : null
  }

  let lost = false
  for (let attempt = 0; ; attempt++) {
    const limit = sendAttemptLimits()[attempt]
    const answer = (await insert().setHeader(LIMIT_HEADER, String(limit))) as Inserted
    if (!answer.error) return answer
    if (!lostOnTheWay(answer)) {
      // After a lost answer any refusal may hide a message stored earlier, so it is looked up
      // before the refusal is returned.
      const stored = lost || alreadyStored(answer.error)
      return (stored && (await readBack())) || answer
    }
    lost = true
    // Two pauses make three attempts, so each list of limits must hold three.
    const wait = PAUSES_MS[attempt]
    if (wait === undefined) return answer
    await pause(wait)
  }
}
