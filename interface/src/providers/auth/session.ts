import type { Session } from '@supabase/supabase-js'
import { hasSavedAccounts } from '@/lib/accounts/areas'
import { reportRegion } from '@/lib/accounts/region'
import {
  type AccountFace,
  faceOf,
  findAccount,
  forgetAccount,
  listAccounts,
  rememberAccount,
} from '@/lib/accounts/saved'
import { keysRefused } from '@/lib/accounts/switch'
import type { BackendClient } from '@/lib/backend/client'
import { authStorageKey, readStoredSession } from '@/lib/backend/session'
import { inTurn } from '@/lib/in-turn'
import type { Profile } from '@/lib/messenger/records/person'
import { onNetworkBack } from '@/lib/net-wake'
import { onStoredElsewhere, storage } from '@/lib/storage/storage'
import { boundedWait, createAlarms } from '@/lib/timers'
import {
  cacheOwner,
  claimCacheOwner,
  OWNER_KEY,
  PROFILE_KEY,
  shareStorage,
  wipeAfterSignOut,
} from './cache-owner'
import { checkUserOften, isAtWork, noteRefresh } from './operations'
import { profileOf } from './profile'
import { authState, changeAuth } from './state'

// Who is signed in is whoever the stored session belongs to. All tabs read it there, and each tab follows it: what the
// client library tells in one tab may reach another one late, or after the next change.

const PATIENCE_MS = 10_000
const AGAIN_MS = 5000
const FRESH_MS = 30_000

const alarms = createAlarms()

/** Whose session this tab follows, and whether their data is still being put in its place. */
let followed: string | null = null
let arriving = false
let loaded = { id: '', at: 0 }
let loading: { id: string; done: Promise<void> } | null = null
/** Rises with each change that is made here, so that an answer on its way can't undo it. */
let edits = 0
const regionSent = new Set<string>()

/** The account from which another one is being added. Its session goes on until the other one is there. */
let adding: Profile | null = null

export function startAdding() {
  adding = authState.get().profile
  changeAuth({ profile: null, addingFrom: adding?.velmoId ?? null })
}

/** The answer is the account that was left for it. */
export function endAdding(): Profile | null {
  const from = adding
  adding = null
  changeAuth({ addingFrom: null })
  return from
}

export const reloadAccounts = async () => {
  // What can't be read stays as it was shown.
  const accounts = await listAccounts().catch(() => null)
  if (accounts) changeAuth({ accounts: accounts.map(faceOf) })
}

/** Keeps the account with the newest keys, so that one comes back without an access code. */
export async function keepAccount(face: AccountFace) {
  const session = readStoredSession()
  if (session?.user.id !== face.id) return
  await rememberAccount(face, session).catch(() => {})
  await reloadAccounts()
}

const keptProfile = (userId: string): Profile | null => {
  const kept = storage.getJson<Profile | null>(PROFILE_KEY, null)
  return kept?.id === userId ? kept : null
}

/** Takes the place of what is shown only where something differs. */
function show(profile: Profile) {
  if (adding?.id !== profile.id) changeAuth({ profile, loading: false })
}

async function loadProfile(db: BackendClient, userId: string) {
  const stamp = edits
  const { data } = await db.from('profiles').select('*').eq('id', userId).single()
  if (followed !== userId) return
  if (!data) {
    alarms.set('again', AGAIN_MS, () => void requestProfile(db, userId))
    return
  }
  const fresh = profileOf(db, data)
  const shown = authState.get().profile
  if (stamp !== edits) return keepAccount(shown?.id === userId ? shown : fresh)
  loaded = { id: userId, at: Date.now() }
  storage.setJson(PROFILE_KEY, fresh)
  show(fresh)
  if (!fresh.region && !regionSent.has(userId)) {
    regionSent.add(userId)
    void reportRegion().catch(() => {})
  }
  await keepAccount(fresh)
}

function requestProfile(db: BackendClient, userId: string): Promise<void> {
  if (loading?.id === userId) return loading.done
  const { profile } = authState.get()
  if (profile?.id === userId && loaded.id === userId && Date.now() - loaded.at < FRESH_MS)
    return keepAccount(profile)
  const mine = { id: userId, done: Promise.resolve() }
  loading = mine
  mine.done = loadProfile(db, userId).finally(() => {
    if (loading === mine) loading = null
  })
  return mine.done
}

/** Shows a person's own changes at once, and keeps them for the next start. */
export function showEdited(profile: Profile) {
  edits += 1
  storage.setJson(PROFILE_KEY, profile)
  changeAuth({ profile })
}

/** Enough for a first picture. */
async function lastSeen(userId: string): Promise<Profile | null> {
  const account = keptProfile(userId) ? null : await findAccount(userId).catch(() => null)
  return account ? { ...faceOf(account), nameColor: null } : keptProfile(userId)
}

/** Somebody else's session from now on: the storage passes to them, then they are shown. */
async function welcome(db: BackendClient, userId: string) {
  const before = authState.get().profile
  followed = userId
  arriving = true
  loaded = { id: '', at: 0 }
  if (before && before.id !== userId) changeAuth({ profile: null, loading: true })
  await claimCacheOwner(userId)
  const known = await lastSeen(userId)
  if (followed !== userId) return
  arriving = false
  if (known) show(known)
  await requestProfile(db, userId)
}

/** While somebody types in the wizard, no saved account comes in between. */
let typing = false
export function noteTyping(on: boolean) {
  typing = on
}

/** The session has gone. What it showed goes as well. */
function leave(db: BackendClient) {
  if (!followed) return
  const left = followed
  followed = null
  endAdding()
  wipeAfterSignOut()
  const others = authState.get().accounts.some(({ id }) => id !== left)
  changeAuth({ profile: null, loading: others && !typing })
  if (!isAtWork()) void signInSaved(db)
}

/** Takes over what the stored session says. */
export function follow(db: BackendClient) {
  const session = readStoredSession()
  if (!session) return leave(db)
  const { id } = session.user
  if (adding?.id === id && !isAtWork()) return void keepAccount(adding)
  if (adding && adding.id !== id) endAdding()
  if (followed === id && arriving) return
  void (followed === id && cacheOwner() === id ? requestProfile(db, id) : welcome(db, id))
}

/** While nobody is signed in: the first saved account whose keys still work. */
export async function signInSaved(db: BackendClient) {
  // Another tab may be at it.
  await inTurn('velmo-saved-sign-in', async () => {
    for (const { id, accessToken, refreshToken } of await listAccounts()) {
      if (readStoredSession() || typing) return
      const keys = { access_token: accessToken, refresh_token: refreshToken }
      const answer = await boundedWait(db.auth.setSession(keys))
      if (!keysRefused(answer?.error)) return
      await forgetAccount(id)
    }
  }).catch(() => {})
  await reloadAccounts()
  if (!readStoredSession()) changeAuth({ loading: false })
}

export function followSession(db: BackendClient) {
  const session: Session | null = readStoredSession()
  const userId = session?.user.id ?? null
  const kept = userId && cacheOwner() === userId ? keptProfile(userId) : null
  if (kept) {
    followed = userId
    changeAuth({ profile: kept })
    shareStorage()
  } else if (userId) {
    changeAuth({ loading: true })
    void welcome(db, userId)
    // Without a way to learn who it is, the person may at least sign in.
    alarms.set('patience', PATIENCE_MS, () => changeAuth({ loading: false }))
  } else {
    if (cacheOwner()) wipeAfterSignOut({ keepInvite: true })
    changeAuth({ loading: hasSavedAccounts() })
    void signInSaved(db)
  }
  void reloadAccounts()

  // The library waits for its listeners: this one starts work and returns.
  db.auth.onAuthStateChange((event, heard) => {
    if (event === 'TOKEN_REFRESHED') noteRefresh()
    if (heard || event !== 'INITIAL_SESSION') follow(db)
  })
  for (const key of [authStorageKey(), OWNER_KEY]) if (key) onStoredElsewhere(key, () => follow(db))
  onNetworkBack(() => {
    if (followed) {
      if (!authState.get().profile) void requestProfile(db, followed)
    } else if (!isAtWork()) void signInSaved(db)
  })
  checkUserOften(db)
}
