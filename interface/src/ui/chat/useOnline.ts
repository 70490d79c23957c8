import { useEffect, useState } from 'react'
import { isOnline } from '@/lib/media-kinds/people'
import { later } from '@/lib/timers'

const ONLINE_MS = 90_000

/** Whether somebody was here just now; turns false by itself, without news of them. */
export function useOnline(lastSeen?: string | null): boolean {
  const [, setChecks] = useState(0)
  const online = isOnline(lastSeen)
  useEffect(() => {
    if (!online || !lastSeen) return
    const left = new Date(lastSeen).getTime() + ONLINE_MS + 500 - Date.now()
    return later(Math.max(1000, left), () => setChecks(n => n + 1))
  }, [online, lastSeen])
  return online
}
