import { isPlain } from '@/lib/messenger/untrusted'
import { serverNow } from '@/lib/server-time'
import { later } from '@/lib/timers'
import { storage } from './storage'

const WRITE_AFTER_MS = 1500

type Options = {
  key: string
  limit: number
  /** When a stored entry stops counting, in ms since 1970; anything but a later time: it can't be used. */
  endOf(entry: unknown): unknown
}

/** Entries by name that outlive the page for a time. The newest stay; a burst of changes is written once. */
export function createKeptMap<Entry>({ key, limit, endOf }: Options) {
  /** Oldest first. */
  let entries: Map<string, Entry> | undefined
  let callOff: (() => void) | undefined

  function isLive(entry: unknown): entry is Entry {
    const end = endOf(entry)
    return typeof end === 'number' && end > serverNow()
  }

  function all(): Map<string, Entry> {
    if (!entries) {
      const stored = storage.getJson<unknown>(key, null)
      const read = Object.entries(isPlain(stored) ? stored : {})
      entries = new Map(read.filter((entry): entry is [string, Entry] => isLive(entry[1])))
    }
    return entries
  }

  function write() {
    callOff = undefined
    entries = new Map([...all()].slice(-limit))
    storage.setJson(key, Object.fromEntries(entries))
  }

  /** Forgets what the page remembers; the storage keeps it. */
  function forget() {
    callOff?.()
    callOff = undefined
    entries = undefined
  }

  return {
    get(name: string): Entry | undefined {
      const entry = all().get(name)
      if (isLive(entry)) return entry
      all().delete(name)
    },
    set(name: string, entry: Entry) {
      all().delete(name)
      all().set(name, entry)
      callOff ??= later(WRITE_AFTER_MS, write)
    },
    delete(name: string) {
      if (all().delete(name)) callOff ??= later(WRITE_AFTER_MS, write)
    },
    forget,
    clear() {
      forget()
      storage.remove(key)
    },
  }
}
