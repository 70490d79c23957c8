import { appActive } from '@/lib/app-active'
import type { BackendClient } from '@/lib/backend/client'
import { onSessionDoubt } from '@/lib/backend/session'
import { boundedWait, createAlarms, every, passedSince } from '@/lib/timers'
import { authState } from './state'

const SOON_MS = 3000
const EVERY_MS = 300_000
const APART_MS = 30_000
const LONGEST_WAIT_MS = 2000

let running = 0
let checking: Promise<unknown> | null = null
let triedAt = 0
let refreshedAt = 0

/** Somebody is signing in or out here. */
export const isAtWork = () => running > 0

/** Runs what changes the session. No check of the person comes in between: its answer could end the new session. */
export async function runAuthOp<T>(act: () => Promise<T>): Promise<T> {
  running += 1
  try {
    if (checking) await boundedWait(checking, LONGEST_WAIT_MS)
    return await act()
  } finally {
    running -= 1
  }
}

export function noteRefresh() {
  refreshedAt = Date.now()
}

/** Asks the accounts service who this is. When the session has ended, the client library drops it. */
function check(db: BackendClient, doubtful = false) {
  if (checking || running) return
  triedAt = Date.now()
  // A window that is still starting knows nobody yet, and its session may have ended.
  if (!doubtful && (!authState.get().profile || passedSince(refreshedAt) < EVERY_MS)) return
  checking = db.auth.getUser().catch(() => {})
  void checking.then(() => {
    checking = null
  })
}

export function checkUserOften(db: BackendClient) {
  const alarms = createAlarms()
  let person: string | undefined
  const checkSoon = () => {
    alarms.stop('soon')
    alarms.set('soon', SOON_MS, () => check(db))
  }
  authState.subscribe(() => {
    const { profile } = authState.get()
    if (profile && profile.id !== person) checkSoon()
    person = profile?.id
  })
  if (authState.get().profile) checkSoon()
  every(EVERY_MS, () => check(db))
  appActive.subscribe(() => {
    if (appActive.get() && passedSince(triedAt) >= APART_MS) checkSoon()
  })
  onSessionDoubt(() => check(db, true))
}
