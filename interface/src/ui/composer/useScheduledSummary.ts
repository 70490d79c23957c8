import { useCallback, useEffect, useRef, useState } from 'react'
import { useAppActive } from '@/lib/app-active'
import type { MessengerApi } from '@/lib/messenger/api'
import type { ScheduledSummary } from '@/lib/messenger/areas/scheduled'
import { ownNews } from '@/lib/messenger/news'
import { summaryRefreshDelay } from '@/lib/messenger/send-later'
import { onNetworkBack } from '@/lib/net-wake'
import { serverNow } from '@/lib/server-time'
import { createStore } from '@/lib/store'
import { later } from '@/lib/timers'
import { useFocused } from '@/router/router'

const scheduled = createStore(0)

/** More waits than before, or less: every count is asked for anew. */
export const tellScheduled = () => scheduled.set(scheduled.get() + 1)

/** How many of my messages wait in a chat to be sent. Undefined: not known yet. */
export function useScheduledSummary(api: MessengerApi, conversationId: string | undefined, enabled: boolean) {
  const [answer, setAnswer] = useState<{ id: string; summary: ScheduledSummary | null }>()
  const [inFront, active] = [useFocused(), useAppActive()]
  const latest = useRef(0)

  const refresh = useCallback(async () => {
    if (!enabled || !conversationId) return
    const turn = ++latest.current
    const summary = await api.scheduledSummary(conversationId).catch(() => undefined)
    if (summary === undefined || turn !== latest.current) return
    // Mostly nothing waits, and the composer of each chat that opens would be drawn once more to say so.
    setAnswer(before => (before || summary?.count ? { id: conversationId, summary } : before))
  }, [api, conversationId, enabled])

  useEffect(() => {
    if (inFront && active) void refresh()
  }, [refresh, inFront, active])
  useEffect(() => scheduled.subscribe(() => void refresh()), [refresh])
  // What was due meanwhile has gone out.
  useEffect(() => onNetworkBack(() => void refresh()), [refresh])
  useEffect(() => {
    if (inFront && active) return ownNews.on(chat => (chat ?? conversationId) === conversationId && refresh())
  }, [refresh, conversationId, inFront, active])

  const summary = answer?.id === conversationId ? (answer?.summary ?? undefined) : undefined
  // After each answer, also one that says the same: what is due in days is asked for again before it goes out.
  useEffect(() => {
    const delay = summaryRefreshDelay(summary?.next ?? null, serverNow())
    return delay === null ? undefined : later(delay, () => void refresh())
  }, [summary, refresh])

  return { summary, refresh }
}
