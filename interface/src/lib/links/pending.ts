import { isPlain } from '@/lib/messenger/untrusted'
import { storage } from '@/lib/storage/storage'

// A link that was opened while nobody was signed in waits here, one of each kind.

export const PENDING_INVITE_KEY = 'velmo.pending-invite'
export const PENDING_CHANNEL_KEY = 'velmo.pending-channel'
export const PENDING_JOIN_KEY = 'velmo.pending-join'
const KEYS = [PENDING_INVITE_KEY, PENDING_CHANNEL_KEY, PENDING_JOIN_KEY] as const
export type PendingKey = (typeof KEYS)[number]

const LIFE_MS = 60 * 60 * 1000

/** For whoever signs in next, or for one person alone. */
export const keepPending = (key: PendingKey, value: string, personId?: string) =>
  storage.setJson(key, { value, at: Date.now(), personId })

type Kept = { value: string; at?: unknown; personId?: unknown }

function readKept(key: PendingKey): Kept | null {
  const text = storage.get(key)
  if (!text) return null
  // An older version stored the bare text.
  const bare = { value: text, at: Date.now() }
  try {
    const kept: unknown = JSON.parse(text)
    return isPlain(kept) && typeof kept.value === 'string' ? (kept as Kept) : bare
  } catch {
    return bare
  }
}

/** Hands the link out once, and only for an hour. */
export function takePending(key: PendingKey, personId: string): string | null {
  const kept = readKept(key)
  if (!kept || (kept.personId !== undefined && kept.personId !== personId)) return null
  storage.remove(key)
  return typeof kept.at === 'number' && Date.now() - kept.at <= LIFE_MS ? kept.value : null
}

/** All of them, or those that wait for one person. */
export function dropPending(personId?: string) {
  for (const key of KEYS) if (!personId || readKept(key)?.personId === personId) storage.remove(key)
}

/** As it stands in an address: people write it with an at sign, too. */
export const plainHandle = (text: string) => text.replace(/^@/, '').trim()
