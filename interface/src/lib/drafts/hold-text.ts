import { cacheOwner, parkedKey, savedAccountIds } from '@/lib/accounts/owner'
import { storage } from '@/lib/storage/storage'
import { storeSafely } from './last-writes'
import { commitDrafts, readDraft, storedAt, writeDraft } from './texts'

/** To the account that wrote them, which may lie parked or have signed out by now. */
function giveBackTo(owner: string | null, key: string, words: string) {
  const join = (typed: string) => (typed.trim() ? `${words}\n${typed}` : words)
  if (owner === cacheOwner()) {
    writeDraft(key, join(readDraft(key)))
    commitDrafts()
  } else if (owner && savedAccountIds().includes(owner)) {
    const place = storedAt(key)
    storeSafely(place, join(storage.get(parkedKey(owner, place)) ?? ''), owner)
  }
}

/**
 * Keeps words on their way: should the page be left before they have arrived, they are in the composer the next time.
 * The answer lets go. When they are refused and another account is here by then, it gives them back first.
 */
export function holdText(key: string, words: string) {
  const owner = cacheOwner()
  const listening = new AbortController()
  const giveBack = () => giveBackTo(owner, key, words)
  window.addEventListener('pagehide', giveBack, { signal: listening.signal })
  return { giveBack, letGo: () => listening.abort() }
}
