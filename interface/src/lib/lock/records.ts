import { forgetLastWrites, storeSafely } from '@/lib/drafts/last-writes'
import { DEVICE } from '@/lib/storage/last-writes'
import { storage } from '@/lib/storage/storage'
import { type LockConfig, readConfig, writeConfig } from './config'
import { checkpointFailures, type LockFailures, NO_FAILURES, readFailures } from './failures'
import { moment } from './moment'

const CONFIG = 'velmo.lock.config'
const HASH = 'velmo.lock.hash'
const FAILS = 'velmo.lock.fails'

let config: LockConfig | null = null
let failures = NO_FAILURES
/**
 * How they lay in the storage when they were last looked at. After a write that failed that is the old text, and
 * what this page knows stays in force.
 */
const seen: Record<string, string | null> = { [CONFIG]: null, [FAILS]: null }

function changed(key: string): boolean {
  const text = storage.mustGet(key)
  if (text === seen[key]) return false
  seen[key] = text
  return true
}

/** A code that was set a minute before the power goes must be there at the next start. */
const keep = (key: string, text: string) => storage.set(key, text) && storeSafely(key, text, DEVICE)

/** What is stored of the lock, as this page knows it; every other tab changes it too. */
export const lockRecords = () => ({ config, failures })

/** Call it before anything is decided. What can't be read stays as it was. */
export function readRecords() {
  try {
    if (changed(CONFIG)) config = readConfig(seen[CONFIG]!)
    // A wait that began elsewhere goes on from here.
    if (changed(FAILS)) failures = checkpointFailures(readFailures(seen[FAILS]!), moment())
  } catch {
    // The storage may answer the next time.
  }
}
readRecords()

/** Null: nothing is stored. Throws when the storage can't be read. */
export const readVerifier = () => storage.mustGet(HASH)

export function keepFailures(next: LockFailures) {
  failures = next
  if (next.fails) keep(FAILS, JSON.stringify(next))
  else if (storage.get(FAILS) !== null) storeSafely(FAILS, null, DEVICE)
  seen[FAILS] = storage.get(FAILS)
}

export function keepConfig(next: LockConfig): boolean {
  config = next
  const kept = keep(CONFIG, writeConfig(next))
  seen[CONFIG] = storage.get(CONFIG)
  return kept
}

/** Both or neither: a pad for four digits can't open what wants six. */
export function keepPasscode(verifier: string, next: LockConfig): boolean {
  const [before, old] = [storage.get(HASH), config]
  if (!keep(HASH, verifier)) return false
  if (keepConfig(next)) return true
  config = old
  // As long as the one it replaces, so a full storage takes it; if not, better no lock than one for good.
  if (!old || before === null || !keep(HASH, before)) forgetRecords()
  return false
}

export function forgetRecords() {
  config = seen[CONFIG] = null
  // In this order, or another tab may find a lock without its code.
  for (const key of [CONFIG, HASH]) storage.remove(key)
  keepFailures(NO_FAILURES)
  forgetLastWrites(DEVICE)
}

/** Other tabs' changes. */
export function watchRecords(tell: () => void): () => void {
  const hear = ({ key }: StorageEvent) => {
    if (key !== null && ![CONFIG, HASH, FAILS].includes(key)) return
    readRecords()
    tell()
  }
  window.addEventListener('storage', hear)
  return () => window.removeEventListener('storage', hear)
}
