/*
 * Reads the public device keys of a chat's members and holds them in memory by chat, until the
 * account is left. Warming fills that map ahead of a call; sealing reads again, but can fall back
 * on the held rows.
 */
import type { BackendClient } from '@/lib/backend/client'
import { onAccountLeft } from '@/lib/messenger/account-scope'
import { pause } from '@/lib/timers'

/** Which devices may get a call's key. Read when a chat opens, so that a call doesn't wait for it. */
type Row = { id: string; user_id: string; public_key: string }
type Roster = { at: number; rows: Row[] }

/** Calls of larger chats aren't encrypted. */
const MOST_MEMBERS = 32
const WARM_MS = 5 * 60_000
const FRESH_MS = 10 * 60_000
const PATIENCE_MS = 2500

const rosters = new Map<string, Roster>()
onAccountLeft(() => rosters.clear())

/**
 * A chat that was never read is infinitely old, so it counts as stale.
 */
const ageOf = (conversationId: string) =>
  Date.now() - (rosters.get(conversationId)?.at ?? Number.NEGATIVE_INFINITY)

async function read(db: BackendClient, conversationId: string): Promise<Row[] | null> {
  // Asks for one more than allowed: 33 rows mean too many, 32 still pass.
  const members = await db
    .from('conversation_members')
    .select('user_id')
    .eq('conversation_id', conversationId)
    .limit(MOST_MEMBERS + 1)
  if (!members.data || members.data.length > MOST_MEMBERS) return null
  const ids = members.data.map(({ user_id }) => user_id)
  const { data } = await db.from('device_keys').select('id, user_id, public_key').in('user_id', ids)
  if (data) rosters.set(conversationId, { at: Date.now(), rows: data })
  return data
}

export function warmCallRoster(db: BackendClient | null, conversationId: string) {
  if (db && conversationId && ageOf(conversationId) >= WARM_MS) void read(db, conversationId).catch(() => {})
}

export async function rosterForSealing(db: BackendClient, conversationId: string): Promise<Row[] | null> {
  const fresh = read(db, conversationId).catch(() => null)
  const isKnown = ageOf(conversationId) < FRESH_MS
  // With rows younger than ten minutes it waits 2.5 s at most. A read that loses the race still
  // stores its rows for the next call.
  const rows = await (isKnown ? Promise.race([fresh, pause(PATIENCE_MS).then(() => null)]) : fresh)
  return rows ?? rosters.get(conversationId)?.rows ?? null
}
