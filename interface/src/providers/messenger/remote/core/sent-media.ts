/*
 * Keeps one stored map from an owner and a reuse key to the objects of an earlier upload, so the
 * same media can be found again. Each call reads the map anew, and a change writes it back whole.
 * Without a reuse key nothing is looked up or changed.
 */
import { isPlain } from '@/lib/messenger/untrusted'
import { storage } from '@/lib/storage/storage'

const KEY = 'velmo.sent-media.v1'
const MOST = 200

/** The service's objects of a film and of its poster. */
type Sent = { object: string; poster: string | null }
type Kept = Record<string, Sent & { at: number }>

const keyOf = (ownerId: string, reuseKey: string) => `${ownerId}|${reuseKey}`

function read(): Kept {
  const kept = storage.getJson<unknown>(KEY, null)
  return isPlain(kept) ? (kept as Kept) : {}
}

/** The same media's earlier upload, or null. */
export function sentMedia(ownerId: string, reuseKey: string | undefined): Sent | null {
  const found = reuseKey ? read()[keyOf(ownerId, reuseKey)] : undefined
  return found?.object ? { object: found.object, poster: found.poster ?? null } : null
}

export function rememberSentMedia(ownerId: string, reuseKey: string | undefined, sent: Sent) {
  if (!reuseKey) return
  const all = Object.entries({ ...read(), [keyOf(ownerId, reuseKey)]: { ...sent, at: Date.now() } })
  // The newest come first and the rest is cut: a 201st entry pushes out the one with the lowest
  // `at`.
  const newest = all.toSorted(([, a], [, b]) => b.at - a.at).slice(0, MOST)
  storage.setJson(KEY, Object.fromEntries(newest))
}

export function forgetSentMedia(ownerId: string, reuseKey: string | undefined) {
  if (!reuseKey) return
  const { [keyOf(ownerId, reuseKey)]: gone, ...others } = read()
  if (gone) storage.setJson(KEY, others)
}
