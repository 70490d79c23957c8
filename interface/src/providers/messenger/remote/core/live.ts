import type { BackendClient } from '@/lib/backend/client'
import { cleanNames } from '@/lib/text/safety'
import { later } from '@/lib/timers'
import { freshTopic } from '@/providers/messenger/fresh-topic'

// biome-ignore lint/suspicious/noExplicitAny: rows are whatever the backend's tables hold
export type Row = Record<string, any>

export type RowWish = {
  event: 'INSERT' | 'UPDATE' | 'DELETE' | '*'
  table: string
  /** As in "conversation_id=eq.…". */
  filter?: string
  /** `old` is empty but after an update or a deletion, `row` after a deletion. */
  hear(row: Row, old: Row): void
}

/** When joining takes longer, what was read meanwhile may be old by then. */
const LATE_MS = 1000

type LiveReports = {
  /** It works for the first time. */
  joined?(): void
  /** It works again, or only after a while: what happened meanwhile is lost, so read it anew. */
  returned?(): void
}

const MOMENT_MS = 100
const AT_ONCE = 5
let heard = 0
let waiting: (() => void)[] = []

/**
 * Others can change things faster than a page can draw them. Of one moment the first few are told singly, and all
 * that follow together, so that they are drawn once.
 */
function hearInTime(tell: () => void) {
  if (!heard) later(MOMENT_MS, endMoment)
  heard += 1
  if (heard > AT_ONCE) waiting.push(tell)
  else tell()
}

function endMoment() {
  const all = waiting
  waiting = []
  heard = all.length && AT_ONCE
  if (!all.length) return
  later(MOMENT_MS, endMoment)
  // One that fails takes no other with it.
  for (const tell of all) queueMicrotask(tell)
}

/** Hears changes of rows on a channel of its own, named after `topic` ("messages:<id>"). The answer leaves it. */
export function openLive(
  db: BackendClient,
  topic: string,
  wishes: readonly RowWish[],
  reports: LiveReports = {},
): () => void {
  const channel = db.channel(freshTopic(`kiv:${topic}`))
  let left = false
  for (const { hear, ...wish } of wishes) {
    channel.on('postgres_changes', { schema: 'public', ...wish } as never, (change: { new: Row; old: Row }) =>
      hearInTime(() => {
        if (!left) hear(cleanNames(change.new), cleanNames(change.old))
      }),
    )
  }
  channel.subscribe(followStatus(reports))
  return () => {
    left = true
    void db.removeChannel(channel)
  }
}

/** Tells a first join from a return, for whoever opens a channel without `openLive`. */
export function followStatus({ joined, returned }: LiveReports): (status: string) => void {
  const began = performance.now()
  let state: 'new' | 'joined' | 'broken' = 'new'
  return status => {
    if (status !== 'SUBSCRIBED') {
      state = 'broken'
      return
    }
    const isLate = !joined && performance.now() - began > LATE_MS
    if (state === 'broken' || (state === 'new' && isLate)) returned?.()
    if (state === 'new') joined?.()
    state = 'joined'
  }
}
