import type { BackendClient } from '@/lib/backend/client'
import { cleanNames } from '@/lib/text/safety'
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

/** Hears changes of rows on a channel of its own, named after `topic` ("messages:<id>"). The answer leaves it. */
export function openLive(
  db: BackendClient,
  topic: string,
  wishes: readonly RowWish[],
  reports: LiveReports = {},
): () => void {
  const channel = db.channel(freshTopic(`kiv:${topic}`))
  for (const { hear, ...wish } of wishes) {
    channel.on('postgres_changes', { schema: 'public', ...wish } as never, (change: { new: Row; old: Row }) =>
      hear(cleanNames(change.new), cleanNames(change.old)),
    )
  }
  channel.subscribe(followStatus(reports))
  return () => void db.removeChannel(channel)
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
