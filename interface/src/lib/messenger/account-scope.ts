import { cacheOwner } from '@/lib/accounts/owner'
import type { MessengerApi } from './api'

const builtFor = new WeakMap<MessengerApi, string | null>()
const forgetters = new Set<() => void>()

/** Whose data the page's storage holds; null while nobody is signed in. */
let owner: string | null = null
let epoch = 0

/**
 * Take it before a request and ask it after every `await` whose answer goes into shared memory or storage:
 *
 *     const stillMine = accountScope(api)
 *     const rows = await api.listConversations()
 *     if (stillMine()) writeConversations(rows)
 *
 * Otherwise one account's chats end up in another's storage when the person switches in between.
 */
export function accountScope(api: MessengerApi): () => boolean {
  const taken = epoch
  const mine = !builtFor.has(api) || builtFor.get(api) === owner
  return () => mine && taken === epoch && !hasPassedOver()
}

/** Another tab has given the storage to somebody else, and this one was too busy to hear of it. */
export function hasPassedOver(): boolean {
  const now = cacheOwner()
  return owner !== null && now !== null && now !== owner
}

/** Whose data the page holds. */
export const accountHere = () => owner

/** Rises whenever answers still on their way stop counting. */
export const areaEpoch = () => epoch

/** Says whose requests an API object makes, before anybody gets to use it. */
export function nameAccount(api: MessengerApi, accountId: string | null) {
  builtFor.set(api, accountId)
  passArea(accountId)
}

/**
 * The page's storage passes to another account. Call it before the stored keys are moved: the new API object comes
 * only later. Back to the same account, it does nothing.
 */
export function passArea(accountId: string | null) {
  if (accountId === owner) return
  const left = owner
  owner = accountId
  epoch += 1
  // Before the first sign-in memory holds only what was read for the account that now appears.
  if (left === null) return
  for (const forget of [...forgetters]) {
    try {
      forget()
    } catch (error) {
      console.error('[account] something of the account that was left stays in memory', error)
    }
  }
}

/** The account stays, but its stored data is wiped: what it has asked for must not bring it back. */
export function refuseAnswers() {
  epoch += 1
}

/**
 * Registers how a module empties what it remembers for one account; the answer takes it back. It must write nothing:
 * the storage may be another account's by then.
 */
export function onAccountLeft(forget: () => void): () => void {
  forgetters.add(forget)
  return () => void forgetters.delete(forget)
}
