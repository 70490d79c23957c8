import {
  CLOSED_ONCE_KEY,
  greetedKeys,
  INVITER_ASKED_KEY,
  PERSON_NOTES_KEY,
  restoreAccountArea,
  SECRET_ROOM_KEY,
  switchAccountArea,
} from '@/lib/accounts/areas'
import { cacheOwner, noteOwner, savedAccountIds, wasLeft } from '@/lib/accounts/owner'
import { forgetAllLinks } from '@/lib/backend/signed-links'
import { commitDrafts, forgetDrafts } from '@/lib/drafts/texts'
import { forgetAllUnsent } from '@/lib/drafts/unsent-texts'
import { waitForLock } from '@/lib/in-turn'
import { dropPending } from '@/lib/links/pending'
import { passArea } from '@/lib/messenger/account-scope'
import { forgetChats } from '@/lib/messenger/cache/chats'
import { storage } from '@/lib/storage/storage'
import { later, pause } from '@/lib/timers'
import { forgetContactNames } from '@/providers/messenger/contact-names'

// The page's storage holds the chats and drafts of one person at a time, for all tabs.

export const PROFILE_KEY = 'velmo.profile'
const AGAIN_MS = 5000
/** What was answered in notifications (`lib/push/actions`, `replies`). */
const NOTIFICATION_LEDGERS = ['velmo.push-actions', 'velmo.reply.ledger']

type Wipe = {
  /** A link that waits for the next person stays. */
  keepInvite?: boolean
  /** Who has signed out by hand: another tab takes their session for ended, and keeps its link for them. */
  signedOut?: string
}

function wipeLocalData({ keepInvite = false }: Wipe = {}) {
  if (!keepInvite) dropPending()
  forgetAllLinks()
  forgetChats()
  forgetDrafts()
  const small = [PERSON_NOTES_KEY, SECRET_ROOM_KEY, CLOSED_ONCE_KEY, INVITER_ASKED_KEY]
  for (const key of [...small, ...NOTIFICATION_LEDGERS, ...greetedKeys()]) storage.remove(key)
  forgetContactNames()
}

let callOff = () => {}

export function wipeAfterSignOut(options?: Wipe) {
  wipeLocalData(options)
  noteOwner(null)
  storage.remove(PROFILE_KEY)
  callOff()
  // Views that closed only now may have written once more.
  callOff = later(AGAIN_MS, () => {
    if (!wasLeft()) return
    wipeLocalData({ keepInvite: true })
    if (options?.signedOut) dropPending(options.signedOut)
  })
}

function take(userId: string) {
  const left = cacheOwner()
  if (left === userId) return passArea(userId)
  if (left && savedAccountIds().includes(left)) switchAccountArea(left, userId)
  else {
    if (left || wasLeft()) wipeLocalData({ keepInvite: true })
    if (left) forgetAllUnsent(left)
    passArea(userId)
    restoreAccountArea(userId)
  }
  noteOwner(userId)
}

// Each tab that may write into the storage holds a share of one lock. Whoever moves the stored keys waits until the
// others have let go, or a chat would land in the storage of the wrong account.

const LOCK = 'velmo-area'
const PATIENCE_MS = 3000
/** Until the other tabs see what was written. */
const SPREAD_MS = 100

let letGo = () => {}

/** From now on this tab writes what belongs to the owner. */
export function shareStorage() {
  letGo()
  const held = new Promise<void>(done => {
    letGo = done
  })
  void globalThis.navigator?.locks?.request(LOCK, { mode: 'shared' }, () => held)
}

/** Settles once the storage holds this person's data, as they left it. */
export async function claimCacheOwner(userId: string) {
  commitDrafts()
  passArea(null)
  letGo()
  await new Promise<void>(done => {
    const run = () => {
      take(userId)
      done()
    }
    if (!globalThis.navigator?.locks) return run()
    const moveAlone = async () => {
      run()
      await pause(SPREAD_MS)
    }
    // A tab that hangs must not keep the person out.
    waitForLock(LOCK, PATIENCE_MS, moveAlone, run)
  })
  shareStorage()
}
