import { openDatabase } from '@/lib/storage/database'
import { storage } from '@/lib/storage/storage'
import { later } from '@/lib/timers'

// A browser writes `storage` to the disk only every few seconds. When it is killed before, the words typed last are
// gone, so they lie in a database as well until then.

const SAFE_MS = 10_000

type Write = { key: string; text: string | null; at: number }

const run = openDatabase('velmo-last-drafts', 'writes')
let waiting = false

/** Null removes the key. */
export function storeSafely(key: string, text: string | null) {
  put(key, text)
  void run('readwrite', writes => writes.put({ key, text, at: Date.now() } satisfies Write, key))
  dropOldSoon()
}

function put(key: string, text: string | null) {
  if (text === null) storage.remove(key)
  else storage.set(key, text)
}

function dropOldSoon() {
  if (waiting) return
  waiting = true
  later(SAFE_MS, async () => {
    waiting = false
    const isOld = ({ at }: Write) => Date.now() - at >= SAFE_MS
    const known = await run<Write[]>('readwrite', writes => {
      const asked = writes.getAll()
      asked.onsuccess = () => {
        for (const write of asked.result) if (isOld(write)) writes.delete(write.key)
      }
      return asked
    })
    if (known?.some(write => !isOld(write))) dropOldSoon()
  })
}

async function restore(): Promise<boolean> {
  const writes = (await run<Write[]>('readonly', records => records.getAll())) ?? []
  const missing = writes.filter(({ key, text }) => storage.get(key) !== text)
  for (const { key, text } of missing) put(key, text)
  if (writes.length) dropOldSoon()
  return missing.length > 0
}

/** Settles once the last writes are back in `storage`; true when some were missing. */
export const restored = restore()

/** What lies there is another account's from now on. */
export function forgetLastWrites() {
  void run('readwrite', writes => writes.clear())
}
