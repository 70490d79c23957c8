import { useEffect, useEffectEvent, useMemo, useSyncExternalStore } from 'react'
import { appActive, inForeground } from '@/lib/app-active'
import { watchDesktopWindow } from '@/lib/desktop/desktop'
import { createViewTracker, type ViewTracker } from '@/lib/feed/view-tracker'
import { isDraft } from '@/lib/messenger/ids'
import type { MessageView } from '@/lib/messenger/records/message'
import { readsBlocked, watchReadsGate } from '@/lib/reads-gate'
import type { Store } from '@/lib/store'
import { every, later } from '@/lib/timers'
import { useMessenger } from './context'

const REFRESH_MS = 15_000
const FIRST_MARK_MS = 300
const FIRST_MARKS = 6

const isSeen = () => inForeground() && !readsBlocked()

function watchSeen(changed: () => void): () => void {
  const stops = [appActive.subscribe(changed), watchDesktopWindow(changed), watchReadsGate(changed)]
  return () => {
    for (const stop of stops) stop()
  }
}

/**
 * Asks every 15 s for the counts of what is in view. While the screen isn't in front (`enabled`), the window is hidden
 * or the app locked, the tracker sends nothing at all.
 */
export function useViewRefresh(tracker: ViewTracker, send: (ids: string[]) => unknown, enabled: boolean) {
  const seen = useSyncExternalStore(watchSeen, isSeen) && enabled
  const refresh = useEffectEvent(() => {
    const ids = tracker.visibleIds()
    if (ids.length) send(ids)
  })
  useEffect(() => {
    tracker.hold(!seen)
    return seen ? every(REFRESH_MS, refresh) : undefined
  }, [tracker, seen])
}

/** How many have seen each post, by its id. */
export type ViewCounts = Readonly<Record<string, number>>

type Message = Pick<MessageView, 'id' | 'system'>

const postsOf = (messages: readonly Message[]) =>
  messages.filter(({ id, system }) => !system && !isDraft(id)).map(({ id }) => id)

type Chat = {
  /** Views are counted here, and the chat is in front. */
  counts: boolean
  /** Oldest first. */
  messages: readonly Message[]
  /** Those that one can read now. */
  inView: readonly Message[]
}

/** Tells which posts of an open chat are seen. The counts go into a store, so that each draws its own post alone. */
export function useViewCounts(viewCounts: Store<ViewCounts>, { counts, messages, inView }: Chat) {
  const api = useMessenger()
  const { tracker, send } = useMemo(() => {
    async function send(ids: string[]) {
      const answer = await api.seePosts(ids)
      const before = viewCounts.get()
      const changed = answer.filter(({ id, views }) => before[id] !== views)
      if (!changed.length) return
      viewCounts.set({ ...before, ...Object.fromEntries(changed.map(({ id, views }) => [id, views])) })
    }
    return { tracker: createViewTracker(send), send }
  }, [api, viewCounts])
  useViewRefresh(tracker, send, counts)

  useEffect(() => {
    if (counts) tracker.setVisible(postsOf(inView))
  }, [tracker, counts, inView])

  const newest = postsOf(messages).at(-1)
  const markNewest = useEffectEvent(() => {
    // Whoever reads further up hasn't seen them.
    if (tracker.visibleIds().includes(newest!)) tracker.mark(postsOf(messages).slice(-FIRST_MARKS))
  })
  useEffect(() => (counts && newest ? later(FIRST_MARK_MS, markNewest) : undefined), [counts, newest])
}
