import { currentText } from '@/i18n/i18n'
import { dropAllParked } from '@/lib/accounts/areas'
import {
  faceOf,
  findAccount,
  forgetAccount,
  forgetAccounts,
  listAccounts,
  MAX_ACCOUNTS,
  refreshAccountProfile,
} from '@/lib/accounts/saved'
import { switchSession } from '@/lib/accounts/switch'
import { type BackendClient, backendClient, createSideClient } from '@/lib/backend/client'
import { forgetStoredSession, readStoredSession } from '@/lib/backend/session'
import { forgetDeviceKey } from '@/lib/calls/device-key'
import { commitDrafts } from '@/lib/drafts/texts'
import { isLocked, resetAppLock } from '@/lib/lock/lock'
import type { Profile } from '@/lib/messenger/records/person'
import { forgetPushToken } from '@/lib/push/push'
import { forgetSecret } from '@/lib/secret/forget-secret'
import { boundedWait } from '@/lib/timers'
import { dropOwnPhoto } from '@/lib/wallpaper/wallpaper'
import { hangUpAll } from '@/providers/messenger/held-calls'
import { endAdding, startAdding } from './adding'
import { forgetDemoPerson, keepDemoPerson } from './demo'
import { runAuthOp } from './operations'
import { follow, signInSaved } from './session'
import { keepAccount, reloadAccounts, showEdited } from './shown-profile'
import { authState, changeAuth } from './state'

const ALL_OTHERS_MS = 8000

/** A client of its own for a session; null when the server can't be reached or has ended it. */
async function clientFor(refreshToken: string): Promise<BackendClient | null> {
  const side = createSideClient()
  const answer = await side?.auth.refreshSession({ refresh_token: refreshToken })
  return answer?.data.session ? side : null
}

/** Ends a session where this page doesn't hold it any more. */
async function endOnServer(userId: string, signedIn: Promise<BackendClient | null>) {
  await boundedWait(forgetDeviceKey(signedIn, userId))
  const side = await signedIn
  if (side) await boundedWait(side.auth.signOut({ scope: 'local' }))
}

async function signOutHere(db: BackendClient) {
  hangUpAll()
  const session = readStoredSession()
  const userId = authState.get().profile?.id ?? session?.user.id
  endAdding()
  const forget = (then?: () => unknown) => boundedWait(userId ? forgetAccount(userId, then) : listAccounts())
  async function leave() {
    let waits = true
    // In one step: another tab keeps whoever is signed in, and takes one from the list when nobody is.
    await forget(() => waits && forgetStoredSession())
    waits = false
    // Before the server is asked: whoever closes the window now stays signed out.
    forgetStoredSession()
    follow(db)
  }
  const left = leave()
  // What is still to be ended there has a client that outlives the page's session.
  const signedIn = left.then(() => session && clientFor(session.refresh_token))
  const secrets = userId ? boundedWait(forgetSecret(userId, signedIn)) : Promise.resolve()
  const pushed = boundedWait(left.then(() => forgetPushToken(signedIn)))
  if (session)
    void Promise.all([secrets, pushed])
      .then(() => endOnServer(session.user.id, signedIn))
      .catch(() => {})
  await left
  // Without a session the client asks nobody, and tells the other tabs.
  await boundedWait(db.auth.signOut({ scope: 'local' }))
  const others = await forget()
  // A list that can't be read may hold others: then nothing of theirs goes.
  if (others?.length === 0) {
    dropAllParked()
    dropOwnPhoto()
    // While it is locked, whoever asked for this opens it once there is nothing left to see behind it.
    if (!isLocked()) resetAppLock()
  }
  await signInSaved(db)
}

function leaveDemo() {
  forgetDemoPerson()
  dropOwnPhoto()
  if (!isLocked()) resetAppLock()
}

/** Of an account that was deleted. Whoever has come in its place by then stays. */
export async function leaveDeleted(userId: string | undefined) {
  const here = readStoredSession()?.user.id
  if (!userId || !here || here === userId) return logout()
  await boundedWait(forgetSecret(userId, Promise.resolve(null)))
  await forgetAccount(userId)
  await reloadAccounts()
}

/** Signs out of the account that is shown. The next saved one whose keys still work takes its place. */
export async function logout() {
  const db = backendClient
  if (db) await runAuthOp(() => signOutHere(db))
  else leaveDemo()
}

/**
 * Signs out of every account on this device, with or without a network. True once none of them has a session
 * stored here any more.
 */
export async function logoutDevice(): Promise<boolean> {
  const db = backendClient
  if (!db) {
    leaveDemo()
    return true
  }
  return runAuthOp(async () => {
    const userId = authState.get().profile?.id ?? readStoredSession()?.user.id
    const others = ((await boundedWait(listAccounts())) ?? []).filter(({ id }) => id !== userId)
    const forgotten = await forgetAccounts()
    changeAuth({ accounts: [] })
    const othersEnded = Promise.allSettled(
      others.map(async ({ id, refreshToken }) => {
        const signedIn = clientFor(refreshToken)
        await boundedWait(forgetSecret(id, signedIn))
        await endOnServer(id, signedIn)
      }),
    )
    await signOutHere(db)
    await boundedWait(othersEnded, ALL_OTHERS_MS)
    return forgotten && !readStoredSession()
  })
}

/** True once the other account is on its way; false when there was nothing to do. */
export async function switchAccount(userId: string): Promise<boolean> {
  const { profile, switchingTo } = authState.get()
  const db = backendClient
  if (!db || switchingTo || profile?.id === userId) return false
  changeAuth({ switchingTo: userId })
  try {
    const account = await findAccount(userId)
    if (!account) return false
    const settled = async () => {
      hangUpAll()
      if (profile) await keepAccount(profile)
    }
    const { kind } = await runAuthOp(() => switchSession(db.auth, account, { settled }))
    if (kind === 'switched') return true
    const { accountExpired, accountSwitchOffline } = currentText().auth
    if (kind === 'offline') throw new Error(accountSwitchOffline)
    await forgetAccount(userId)
    await reloadAccounts()
    throw new Error(accountExpired)
  } finally {
    changeAuth({ switchingTo: null })
    // The present session may have ended meanwhile.
    if (!readStoredSession()) void signInSaved(db)
  }
}

/** Opens the sign-in for one more account. The present one stays signed in until the other is there. */
export async function addAccount() {
  const { profile, accounts } = authState.get()
  if (!backendClient || !profile) return
  if (accounts.length >= MAX_ACCOUNTS) throw new Error(currentText().auth.accountsFull)
  await keepAccount(profile)
  commitDrafts()
  startAdding()
}

export function cancelAddAccount() {
  const profile = endAdding()
  if (profile) changeAuth({ profile })
}

/** Shows a profile that the server has just stored. */
export async function applyProfile(profile: Profile) {
  if (!backendClient) return keepDemoPerson(profile)
  showEdited(profile)
  if (await refreshAccountProfile(faceOf(profile)).catch(() => false)) await reloadAccounts()
}

/** Lays what the server has just stored over the shown profile: several changes may be on their way at once. */
export async function patchProfile(changes: Partial<Profile>) {
  const { profile } = authState.get()
  if (profile) await applyProfile({ ...profile, ...changes })
}
