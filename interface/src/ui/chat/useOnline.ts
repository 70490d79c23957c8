import { useEffect, useState } from 'react'
import { isOnline, ONLINE_MS } from '@/lib/media-kinds/people'
import { serverClock, serverNow } from '@/lib/server-time'
import { useStore } from '@/lib/store'
import { later } from '@/lib/timers'

/** Whether somebody was here just now; turns false by itself, without news of them. */
export function useOnline(lastSeen?: string | null): boolean {
  const [, setChecks] = useState(0)
  const clock = useStore(serverClock)
  const online = isOnline(lastSeen)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another clock, another wait
  useEffect(() => {
    if (!online || !lastSeen) return
    const left = new Date(lastSeen).getTime() + ONLINE_MS + 500 - serverNow()
    return later(Math.max(1000, left), () => setChecks(n => n + 1))
  }, [online, lastSeen, clock])
  return online
}
