import type { BackendClient } from '@/lib/backend/client'
import { slowLink } from '@/lib/net/link-quality'
import { cleanNames } from '@/lib/text/safety'
import { later, passedSince } from '@/lib/timers'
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

/** What shows may have been asked for so long before its channel was opened. */
const READ_BEFORE_MS = 3000
const SLOWLY_READ_MS = 20_000

type LiveReports = {
  /** Changes may have been lost, before it worked or in a break: read anew. */
  missed?(): void
  /** It works for the first time, in place of the first `missed`. */
  joined?(late: boolean): void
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

/** How long nothing had changed of what this channel hears when it joined. A server that doesn't say may have told others. */
function quietFor({ joinPush }: ReturnType<BackendClient['channel']>): number {
  const answer = joinPush.receivedResp as { response?: { quiet_ms?: number } } | null
  return answer?.response?.quiet_ms ?? 0
}

/** Hears changes of rows on a channel of its own, named after `topic` ("messages:<id>"). The answer leaves it. */
export function openLive(
  db: BackendClient,
  topic: string,
  wishes: readonly RowWish[],
  { missed, joined }: LiveReports = {},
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
  const openedAt = Date.now()
  let hasJoined = false
  channel.subscribe(status => {
    if (status !== 'SUBSCRIBED') return
    const readBefore = slowLink() ? SLOWLY_READ_MS : READ_BEFORE_MS
    const late = hasJoined || quietFor(channel) <= passedSince(openedAt) + readBefore
    if (joined && !hasJoined) joined(late)
    else if (late) missed?.()
    hasJoined = true
  })
  return () => {
    left = true
    void db.removeChannel(channel)
  }
}
