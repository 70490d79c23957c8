import { parkedKey } from '@/lib/accounts/owner'
import { later, passedSince } from '@/lib/timers'
import type { Database } from './database'
import { onAnyStoredElsewhere, storage, storedChars, tellStored } from './storage'

// A browser writes `storage` to the disk once a minute at most, and some six minutes later for each megabyte. When it is
// killed before, the latest writes are gone, so copies of them lie in a database meanwhile. That `storage` has a write
// proves nothing: a page that was only loaded anew finds it there as well.

/** The longest that the disk can take. */
const SAFE_MS = 3_600_000

type Write = { owner: string; key: string; text: string | null }
/** `turn` counts the writes. Endless: the next page puts it back anyway, as it found no room or has no turn yet. */
type Copy = Write & { turn: number; at: number }

type Options = {
  run: Database
  /** Where `storage` notes the last turn that it has. */
  turnKey: string
  /** Whose writes these are, where an account finds another one's under the same keys. */
  owner?: () => string
  /** False: there is no room. */
  set?: (key: string, text: string) => boolean
  /** For what is large and stays as it is: it can lie apart in the table, under a name that begins with `APART`. */
  pack?: (text: string, table: IDBObjectStore) => string
  unpack?: (text: string) => string | Promise<string>
  /** Lists that come back although newer ones were written: whoever hears of it adds what is new once more. */
  isMended?: (key: string) => boolean
}

/** Whose writes are the device's own, whichever account is here. */
export const DEVICE = '*'

/** After the names of all copies. */
export const APART = '~'

const nameOf = ({ owner, key }: Write) => `${owner} ${key}`
const same = (text: string) => text

export function createLastWrites({
  run,
  turnKey,
  owner = () => '',
  set = (key, text) => storage.set(key, text),
  pack = same,
  unpack = same,
  isMended = () => false,
}: Options) {
  /** Names of what was written before the last page's writes were back: those are older. */
  let early: string[] | null = []
  /** Those of them that have found room. */
  const uncounted = new Set<string>()
  const left = new Set<string>()
  let waiting = false

  const lastTurn = () => Number(storage.get(turnKey)) || 0

  function nextTurn(): number {
    const turn = lastTurn() + 1
    storage.set(turnKey, String(turn))
    return turn
  }

  function placeOf({ owner: whose, key }: Write): string {
    // A key that names its account stays where it is.
    const isHere = whose === DEVICE || whose === owner() || (whose && key.includes(whose))
    return isHere ? key : parkedKey(whose, key)
  }

  function put(write: Write, counts = true): boolean {
    const { owner: whose, key, text } = write
    const place = placeOf(write)
    // A tab that holds it for want of room hears only that something goes which was there.
    if (text === null && !storedChars(place)) storage.set(place, '')
    if (text === null) storage.remove(place)
    const fits = text === null || set(place, text)
    if (!fits) storage.hold(place, text)
    const turn = fits && counts ? nextTurn() : Number.POSITIVE_INFINITY
    uncounted[fits && !counts ? 'add' : 'delete'](nameOf(write))
    void run('readwrite', table => {
      const copy: Copy = { owner: whose, key, text: text && pack(text, table), turn, at: Date.now() }
      return table.put(copy, nameOf(write))
    })
    dropOldSoon()
    return fits
  }

  const copies = (table: IDBObjectStore) => table.getAll(IDBKeyRange.upperBound(APART)) as IDBRequest<Copy[]>

  function dropOldSoon() {
    if (waiting) return
    waiting = true
    later(SAFE_MS, () => {
      waiting = false
      void dropOld()
    })
  }

  const dropOld = () =>
    run('readwrite', table => {
      const asked = copies(table)
      asked.onsuccess = () => {
        const last = lastTurn()
        for (const copy of asked.result)
          if (copy.turn <= last && passedSince(copy.at) >= SAFE_MS) table.delete(nameOf(copy))
      }
      return asked
    })

  /** Or they would come back over a newer one whose copy was lost with its page. */
  const countEarly = () =>
    run('readwrite', table => {
      const asked = copies(table)
      asked.onsuccess = () => {
        for (const copy of asked.result)
          if (uncounted.delete(nameOf(copy))) table.put({ ...copy, turn: nextTurn() }, nameOf(copy))
      }
      return asked
    })

  async function restore(): Promise<boolean> {
    /** Another tab may be quicker, and somebody write in it. */
    const elsewhere = new Set<string | null>()
    const stopHearing = onAnyStoredElsewhere(key => elsewhere.add(key))
    const known = (await run('readonly', copies)) ?? []
    const stored = lastTurn()
    const missing = known.filter(({ turn }) => turn > stored).sort((a, b) => (a.turn < b.turn ? -1 : 1))
    for (const copy of missing) {
      const text = copy.text && (await unpack(copy.text))
      const isOlder = early!.includes(nameOf(copy)) && !isMended(copy.key)
      if (isOlder || elsewhere.has(placeOf(copy)) || left.has(copy.owner)) continue
      put({ ...copy, text })
    }
    early = null
    if (uncounted.size) void countEarly()
    stopHearing()
    for (const { key } of missing) tellStored(key)
    if (known.length) void dropOld()
    return missing.length > 0
  }

  return {
    /** Null removes the key. False: this page alone has it, and the next ones until there is room for it. */
    store(key: string, text: string | null, whose = owner()): boolean {
      const write = { owner: whose, key, text }
      early?.push(nameOf(write))
      // Or the next page would take as many of the last writes for stored.
      return put(write, !early)
    },
    /** Settles once the last writes are back in `storage`, and whoever hears of other tabs knows; true when some were missing. */
    restored: restore(),
    /** For a sign-out. */
    forget(whose = owner()) {
      left.add(whose)
      const name = nameOf({ owner: whose, key: '', text: null })
      void run('readwrite', table => table.delete(IDBKeyRange.bound(name, `${name}\uffff`)))
    },
  }
}
