import { uniqueNow } from '@/lib/messenger/clock'
import { openDatabase } from '@/lib/storage/database'
import { storage } from '@/lib/storage/storage'
import { later } from '@/lib/timers'

// A browser writes `storage` to the disk only every few seconds. When it is killed before, the words typed last are
// gone, so they lie in a database as well until then.

const SAFE_MS = 10_000
/** Time of the last write that `storage` holds. Only later ones are missing there: the database may lag behind. */
const STORED_KEY = 'velmo.drafts.stored'

type Write = { key: string; text: string | null; at: number }

const run = openDatabase('velmo-last-drafts', 'writes')
let waiting = false

/** Null removes the key. */
export function storeSafely(key: string, text: string | null) {
  const write: Write = { key, text, at: uniqueNow() }
  put(write)
  void run('readwrite', writes => writes.put(write, key))
  dropOldSoon()
}

function put({ key, text, at }: Write) {
  if (text === null) storage.remove(key)
  else if (!storage.set(key, text)) return
  storage.set(STORED_KEY, String(at))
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
  const stored = Number(storage.get(STORED_KEY))
  const missing = writes.filter(({ at }) => at > stored).sort((a, b) => a.at - b.at)
  for (const write of missing) put(write)
  if (writes.length) dropOldSoon()
  return missing.length > 0
}

/** Settles once the last writes are back in `storage`; true when some were missing. */
export const restored = restore()

/** What lies there is another account's from now on. */
export function forgetLastWrites() {
  void run('readwrite', writes => writes.clear())
}
