import { reportRegion } from '@/lib/accounts/region'
import { type AccountFace, faceOf, findAccount, listAccounts, rememberAccount } from '@/lib/accounts/saved'
import type { BackendClient } from '@/lib/backend/client'
import { readStoredSession } from '@/lib/backend/session'
import type { Profile } from '@/lib/messenger/records/person'
import { storage } from '@/lib/storage/storage'
import { boundedWait, createAlarms, passedSince } from '@/lib/timers'
import { addingFrom } from './adding'
import { PROFILE_KEY } from './cache-owner'
import { profileOf } from './profile'
import { authState, changeAuth } from './state'

const AGAIN_MS = 5000
const FRESH_MS = 30_000
/** The list of accounts lies in a store that may hang. */
const QUICK_MS = 1000

const alarms = createAlarms()

let loaded = { id: '', at: 0 }
let loading: { id: string; done: Promise<void> } | null = null
/** Rises with each change that is made here, so that an answer on its way can't undo it. */
let edits = 0
const regionSent = new Set<string>()

const isSignedIn = (userId: string) => readStoredSession()?.user.id === userId

export async function reloadAccounts() {
  const accounts = await boundedWait(listAccounts())
  // What can't be read stays as it was shown.
  if (accounts) changeAuth({ accounts: accounts.map(faceOf) })
}

/** Keeps the account with the newest keys, so that one comes back without an access code. */
export async function keepAccount(face: AccountFace) {
  const session = readStoredSession()
  if (session?.user.id !== face.id) return
  await rememberAccount(face, session, () => isSignedIn(face.id)).catch(() => {})
  await reloadAccounts()
}

export function keptProfile(userId: string): Profile | null {
  const kept = storage.getJson<Profile | null>(PROFILE_KEY, null)
  return kept?.id === userId ? kept : null
}

const show = (profile: Profile) => {
  if (addingFrom()?.id !== profile.id) changeAuth({ profile, loading: false })
}

/** Enough for a first picture, without the network. */
export async function showLastSeen(userId: string) {
  const kept = keptProfile(userId)
  if (kept) return show(kept)
  const account = await boundedWait(findAccount(userId), QUICK_MS)
  if (account && isSignedIn(userId)) show({ ...faceOf(account), nameColor: null })
}

async function loadProfile(db: BackendClient, userId: string): Promise<void> {
  const stamp = edits
  const { data } = await db.from('profiles').select('*').eq('id', userId).single()
  if (!isSignedIn(userId)) return
  if (!data) return alarms.set(userId, AGAIN_MS, () => void requestProfile(db, userId))
  const fresh = profileOf(db, data)
  // The change may have been laid over a face alone, which lacks all else that is set.
  if (stamp !== edits) return loadProfile(db, userId)
  loaded = { id: userId, at: Date.now() }
  storage.setJson(PROFILE_KEY, fresh)
  show(fresh)
  if (!fresh.region && !regionSent.has(userId)) {
    regionSent.add(userId)
    void reportRegion().catch(() => {})
  }
  await keepAccount(fresh)
}

/** Asks the backend for the signed-in person, unless that was done a moment ago. */
export function requestProfile(db: BackendClient, userId: string): Promise<void> {
  if (!isSignedIn(userId)) return Promise.resolve()
  if (loading?.id === userId) return loading.done
  const { profile } = authState.get()
  if (profile?.id === userId && loaded.id === userId && passedSince(loaded.at) < FRESH_MS)
    return keepAccount(profile)
  const mine = { id: userId, done: Promise.resolve() }
  loading = mine
  mine.done = loadProfile(db, userId).finally(() => {
    if (loading === mine) loading = null
  })
  return mine.done
}

/** It may have been changed on another device. */
export function checkProfile(db: BackendClient, userId: string) {
  if (loaded.id === userId && passedSince(loaded.at) >= FRESH_MS) void requestProfile(db, userId)
}

/** Another tab has changed it. */
export function showStored(userId: string | null) {
  const { profile } = authState.get()
  const kept = profile?.id === userId && userId && keptProfile(userId)
  if (!kept) return
  edits += 1
  changeAuth({ profile: kept })
}

/** Shows a person's own changes at once, and keeps them for the next start. */
export function showEdited(profile: Profile) {
  edits += 1
  storage.setJson(PROFILE_KEY, profile)
  changeAuth({ profile })
}
