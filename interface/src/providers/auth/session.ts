import type { Session } from '@supabase/supabase-js'
import { keysRefused } from '@/lib/accounts/keys-refused'
import { cacheOwner, OWNER_KEY, savedAccountIds } from '@/lib/accounts/owner'
import { forgetAccount, listAccounts, rememberAccount, type SavedAccount } from '@/lib/accounts/saved'
import { type BackendClient, createSideClient } from '@/lib/backend/client'
import { authStorageKey, readStoredSession, refuseSessions } from '@/lib/backend/session'
import { watchHere } from '@/lib/here'
import { inTurn } from '@/lib/in-turn'
import { onNetworkBack } from '@/lib/net-wake'
import { onStoredElsewhere } from '@/lib/storage/storage'
import { boundedWait, later } from '@/lib/timers'
import { addingFrom, endAdding } from './adding'
import { claimCacheOwner, PROFILE_KEY, shareStorage, wipeAfterSignOut } from './cache-owner'
import { checkUserOften, isAtWork, noteRefresh } from './operations'
import {
  checkProfile,
  keepAccount,
  keptProfile,
  reloadAccounts,
  requestProfile,
  showLastSeen,
  showStored,
} from './shown-profile'
import { authState, changeAuth } from './state'

// Who is signed in is whoever the stored session belongs to. All tabs read it there, and each tab follows it: what the
// client library tells in one tab may reach another one late, or after the next change.

const PATIENCE_MS = 10_000

/** Whose session this tab follows, and whether their data is still being put in its place. */
let followed: string | null = null
let arriving = false

/** Forms in which somebody signs in by hand. Meanwhile no saved account comes in between. */
const typedIn = new Set<symbol>()
export function holdForTyping(): () => void {
  const form = Symbol('form')
  typedIn.add(form)
  return () => void typedIn.delete(form)
}
const isTyping = () => typedIn.size > 0

/** Beside the page: on a bad line the answer may come half a minute later, when somebody types. */
async function renewKeys(account: SavedAccount) {
  const keys = { access_token: account.accessToken, refresh_token: account.refreshToken }
  const { data, error } = await createSideClient()!.auth.setSession(keys)
  // The old ones are valid only once.
  if (data.session && data.session.refresh_token !== account.refreshToken)
    await rememberAccount(account, data.session, list => list.some(({ id }) => id === account.id))
  return { session: data.session, error }
}

async function takeOver(db: BackendClient, session: Session | null) {
  if (!session || readStoredSession() || isTyping()) return
  // Whoever has signed out of the account meanwhile would find it open again.
  const isUnwanted = () => isTyping() || !savedAccountIds().includes(session.user.id)
  refuseSessions(text => text.includes(session.refresh_token) && isUnwanted())
  await boundedWait(db.auth.setSession(session))
}

/** While nobody is signed in: the first saved account whose keys still work. */
export async function signInSaved(db: BackendClient) {
  // Another tab may be at it.
  await inTurn('velmo-saved-sign-in', async () => {
    for (const account of (await boundedWait(listAccounts())) ?? []) {
      if (readStoredSession() || isTyping()) return
      const renewed = renewKeys(account)
      const answer = await boundedWait(renewed)
      if (!answer) void renewed.then(({ session }) => takeOver(db, session)).catch(() => {})
      if (!keysRefused(answer?.error)) return await takeOver(db, answer?.session ?? null)
      await forgetAccount(account.id)
    }
  }).catch(() => {})
  await reloadAccounts()
  if (!readStoredSession()) changeAuth({ loading: false })
}

/** Somebody else's session from now on: the storage passes to them, then they are shown. */
async function welcome(db: BackendClient, userId: string) {
  const before = authState.get().profile
  followed = userId
  arriving = true
  changeAuth({ ended: null })
  if (before && before.id !== userId) changeAuth({ profile: null, loading: true })
  await claimCacheOwner(userId)
  if (followed !== userId) return
  arriving = false
  await showLastSeen(userId)
  await requestProfile(db, userId)
}

/** The session has gone. What it showed goes as well. */
function leave(db: BackendClient) {
  if (!followed) return
  const left = followed
  followed = null
  endAdding()
  const byHand = isAtWork()
  wipeAfterSignOut({ signedOut: byHand ? left : undefined })
  const others = authState.get().accounts.some(({ id }) => id !== left)
  changeAuth({ profile: null, loading: others && !isTyping(), ended: byHand ? null : left })
  if (!byHand) void signInSaved(db)
}

/** Takes over what the stored session says. */
export function follow(db: BackendClient) {
  const session = readStoredSession()
  if (!session) return leave(db)
  const { id } = session.user
  const from = addingFrom()
  if (from?.id === id && !isAtWork()) return void keepAccount(from)
  if (from && from.id !== id) endAdding()
  if (followed === id && arriving) return
  void (followed === id && cacheOwner() === id ? requestProfile(db, id) : welcome(db, id))
}

function start(db: BackendClient) {
  const userId = readStoredSession()?.user.id
  const kept = userId && cacheOwner() === userId ? keptProfile(userId) : null
  if (userId && kept) {
    followed = userId
    shareStorage()
    changeAuth({ profile: kept })
  } else if (userId) {
    changeAuth({ loading: true })
    void welcome(db, userId)
    // Whoever can't be found out may at least sign in.
    later(PATIENCE_MS, () => {
      if (followed === userId) changeAuth({ loading: false })
    })
  } else {
    if (cacheOwner()) wipeAfterSignOut({ keepInvite: true })
    changeAuth({ loading: savedAccountIds().length > 0 })
    void signInSaved(db)
  }
  void reloadAccounts()
}

export function followSession(db: BackendClient) {
  start(db)
  // The library waits for its listeners: this one starts work and returns.
  db.auth.onAuthStateChange((event, session) => {
    if (event === 'TOKEN_REFRESHED') noteRefresh()
    if (session || event !== 'INITIAL_SESSION') follow(db)
  })
  for (const key of [authStorageKey(), OWNER_KEY]) if (key) onStoredElsewhere(key, () => follow(db))
  onStoredElsewhere(PROFILE_KEY, () => showStored(followed))
  onNetworkBack(() => {
    if (!followed) void signInSaved(db)
    else if (!authState.get().profile) void requestProfile(db, followed)
  })
  watchHere(here => {
    if (here && followed) checkProfile(db, followed)
  })
  checkUserOften(db)
}
