/*
 * Keeps the messages that replies quote when the chat itself hasn't loaded them. `want` queues ids
 * and a timer starts `load`, which fetches what is queued in one call; `keep` and `hear` bring in
 * messages and changes known from elsewhere. They share one map of entries, and `get` turns an
 * entry into what a reply can show. A second timer announces when a quoted message expires. The
 * store must be disposed when its chat closes.
 */
import { serverNow } from '@/lib/server-time'
import { later } from '@/lib/timers'
import type { MessageChange, MessagePatch } from './areas/messages'
import { patchedFields, withoutExpired } from './chat-merge'
import type { KnownParent } from './history-rows'
import { isDraft } from './ids'
import type { MessageView } from './records/message'

/**
 * Waits after the first, second and third failure; a fourth finds no wait and ends in 'failed'.
 */
const RETRY_MS = [1500, 4000, 10_000]
const ASK_AGAIN_MS = 30_000
/**
 * Browser timers hold at most 2,147,483,647 ms and fire at once beyond that. A later expiry is
 * reached in several steps, as armExpiry arms itself again.
 */
const LONGEST_TIMER_MS = 2_000_000_000

/**
 * An id goes from queued to loading, then to ok or gone, or after a failure back to queued until
 * its tries are used up.
 */
type Entry =
  | { state: 'queued'; attempts: number }
  | { state: 'loading'; attempts: number }
  | { state: 'ok'; message: MessageView }
  | { state: 'gone' }
  | { state: 'failed'; at: number }

/** The messages that replies point to and that aren't loaded; what is still being sent is known to nobody else. */
export function missingParents(messages: readonly MessageView[]): string[] {
  const loaded = new Set(messages.map(({ id }) => id))
  const wanted = messages.flatMap(({ replyToId }) => replyToId || [])
  return [...new Set(wanted)].filter(id => !loaded.has(id) && !isDraft(id))
}

/** Fetches single messages, many at a time, and remembers them. `changed` tells that some have come. */
export function createParentStore(fetch: (ids: string[]) => Promise<MessageView[]>, changed: () => void) {
  const entries = new Map<string, Entry>()
  let disposed = false
  let stopWaiting: (() => void) | undefined
  let stopExpiry = () => {}

  /** The words of a message whose time is over don't live on in its answers. */
  function armExpiry() {
    stopExpiry()
    const ends = [...entries.values()].map(entry =>
      entry.state === 'ok' ? Date.parse(entry.message.expiresAt ?? '') : Number.NaN,
    )
    // A missing date parses to NaN and fails the comparison, as do times already past; with
    // nothing left, the minimum is infinity and no timer is set.
    const next = Math.min(...ends.filter(end => end > serverNow()))
    if (disposed || next === Number.POSITIVE_INFINITY) return
    stopExpiry = later(Math.min(next - serverNow() + 50, LONGEST_TIMER_MS), () => {
      changed()
      armExpiry()
    })
  }

  function schedule(ms: number) {
    // What is scheduled already takes all that waits, but a new question doesn't wait for a retry.
    if (disposed || (stopWaiting && ms)) return
    stopWaiting?.()
    stopWaiting = later(ms, () => {
      // Must be cleared before loading, or a retry scheduled after a failure would take this
      // finished timer for a waiting one and never run.
      stopWaiting = undefined
      void load()
    })
  }

  async function load() {
    const asked: [id: string, attempts: number][] = []
    for (const [id, entry] of entries)
      if (entry.state === 'queued') {
        asked.push([id, entry.attempts])
        // Marks the id as taken, so that a load started meanwhile doesn't ask for it too.
        entries.set(id, { ...entry, state: 'loading' })
      }
    try {
      const answer = await fetch(asked.map(([id]) => id))
      if (disposed) return
      const found = new Map(answer.map(message => [message.id, message]))
      for (const [id] of asked) {
        // Deleted while it was on its way.
        if (entries.get(id)?.state === 'gone') continue
        const message = found.get(id)
        entries.set(id, message ? { state: 'ok', message } : { state: 'gone' })
      }
      changed()
      armExpiry()
    } catch {
      const waits: number[] = []
      for (const [id, attempts] of asked) {
        const wait = RETRY_MS[attempts]
        if (wait !== undefined) waits.push(wait)
        entries.set(
          id,
          wait === undefined
            ? { state: 'failed', at: Date.now() }
            : { state: 'queued', attempts: attempts + 1 },
        )
      }
      // The shortest wait serves the whole queue: with 'a' due in 4000 ms and 'b' in 1500, both go
      // out after 1500.
      if (waits.length) schedule(Math.min(...waits))
    }
  }

  return {
    want(ids: readonly string[]) {
      let asks = false
      for (const id of ids) {
        const entry = entries.get(id)
        const rested = entry?.state === 'failed' && Date.now() - entry.at >= ASK_AGAIN_MS
        // Skips empty ids and those already known, under way or gone; a failed one passes after
        // its rest and gets four new tries.
        if (!id || (entry && !rested)) continue
        entries.set(id, { state: 'queued', attempts: 0 })
        asks = true
      }
      if (asks) schedule(0)
    },
    /** These were loaded until now. */
    keep(messages: readonly MessageView[]) {
      for (const message of messages) entries.set(message.id, { state: 'ok', message })
      if (messages.length) armExpiry()
    },
    /** What became of messages. */
    hear(changes: readonly (MessageChange | MessagePatch)[]) {
      const known = changes.flatMap(change => {
        const entry = entries.get(change.id)
        // Holds for queued and loading entries too: load no longer picks up the first, and skips
        // the answer for the second.
        if (change.deleted && entry) entries.set(change.id, { state: 'gone' })
        else if (entry?.state === 'ok')
          entries.set(change.id, { ...entry, message: { ...entry.message, ...patchedFields(change) } })
        else return []
        return change
      })
      if (!known.length) return
      changed()
      armExpiry()
    },
    get(id: string): KnownParent {
      const entry = entries.get(id)
      if (!entry) return undefined
      // Expiry is checked at each reading, so the words disappear even if the timer is late.
      if (entry.state === 'ok') return withoutExpired([entry.message])[0] ?? 'gone'
      return entry.state === 'gone' ? 'gone' : 'pending'
    },
    // A fetch under way can't be stopped, but its answer is dropped; the flag also keeps new
    // timers from starting.
    dispose() {
      disposed = true
      stopWaiting?.()
      stopExpiry()
    },
  }
}

export type ParentStore = ReturnType<typeof createParentStore>
