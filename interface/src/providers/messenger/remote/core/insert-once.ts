/*
 * Inserts a row and sends it again when the answer gets lost, with more time for each attempt. The
 * row's own id makes this work: a repeated insert hits the primary key, and the stored row is then
 * read back and answered as a success.
 */
import type { BackendClient } from '@/lib/backend/client'
import { LIMIT_HEADER } from '@/lib/backend/time-limits'
import { slowLink } from '@/lib/net/link-quality'
import { pause } from '@/lib/timers'
import type { Row } from './live'
import { lostOnTheWay, type Refusal } from './refusals'

export type Inserted = { data: Row | null; error: Refusal | null; status: number }

const SEND_ATTEMPT_LIMITS_MS = [12_000, 18_000, 25_000]
const SEND_ATTEMPT_LIMITS_SLOW_MS = [30_000, 45_000, 60_000]
/**
 * Two pauses make three attempts, one for each limit above. At full length they take 12 + 0.4 + 18
 * + 1.2 + 25 = 56.6 seconds.
 */
const PAUSES_MS = [400, 1200]

export const sendAttemptLimits = (slow = slowLink()) =>
  slow ? SEND_ATTEMPT_LIMITS_SLOW_MS : SEND_ATTEMPT_LIMITS_MS

/** What others see at once. */
type Table = 'messages' | 'post_comments' | 'call_sessions'

/**
 * 23505 is a unique violation; only one on the primary key shows that this id is stored.
 */
const alreadyStored = (table: Table, error: Refusal | null) =>
  error?.code === '23505' && `${error.message} ${error.details}`.includes(`${table}_pkey`)

/** Stores a row once, however many answers are lost: it brings its own id. */
export async function insertOnce(
  db: BackendClient,
  table: Table,
  row: Row,
  columns: string,
  signal?: AbortSignal,
): Promise<Inserted> {
  const insert = () => db.from(table).insert(row).select(columns).single()
  // Without an id a repeat would store a second row, so it is sent once.
  if (!row.id) return insert() as PromiseLike<Inserted>

  async function readBack(): Promise<Inserted | null> {
    const { data, error } = await db.from(table).select(columns).eq('id', row.id).maybeSingle()
    return data && !error ? { data: data as Row, error: null, status: 200 } : null
  }

  let lost = false
  for (let attempt = 0; ; attempt++) {
    const limit = sendAttemptLimits()[attempt]
    const answer = (await insert().setHeader(LIMIT_HEADER, String(limit))) as Inserted
    if (!answer.error) return answer
    if (!lostOnTheWay(answer)) {
      // After a lost answer any refusal may hide a stored row.
      const stored = lost || alreadyStored(table, answer.error)
      return (stored && (await readBack())) || answer
    }
    lost = true
    const wait = PAUSES_MS[attempt]
    if (wait === undefined) return answer
    await pause(wait)
    if (signal?.aborted) return answer
  }
}
