import { isPlain } from '@/lib/messenger/untrusted'
import { storage } from '@/lib/storage/storage'

// A link that was opened while nobody was signed in waits here, one of each kind.

export const PENDING_INVITE_KEY = 'velmo.pending-invite'
export const PENDING_CHANNEL_KEY = 'velmo.pending-channel'
export const PENDING_JOIN_KEY = 'velmo.pending-join'
const KEYS = [PENDING_INVITE_KEY, PENDING_CHANNEL_KEY, PENDING_JOIN_KEY] as const
export type PendingKey = (typeof KEYS)[number]

const LIFE_MS = 60 * 60 * 1000

export const keepPending = (key: PendingKey, value: string) => storage.setJson(key, { value, at: Date.now() })

/** Hands the link out once, and only for an hour. */
export function takePending(key: PendingKey): string | null {
  const text = storage.get(key)
  if (!text) return null
  storage.remove(key)
  try {
    const kept: unknown = JSON.parse(text)
    if (!isPlain(kept) || typeof kept.value !== 'string') return text
    return typeof kept.at === 'number' && Date.now() - kept.at <= LIFE_MS ? kept.value : null
  } catch {
    // An older version stored the bare text.
    return text
  }
}

export function dropPending() {
  for (const key of KEYS) storage.remove(key)
}

/** As it stands in an address: people write it with an at sign, too. */
export const plainHandle = (text: string) => text.replace(/^@/, '').trim()
