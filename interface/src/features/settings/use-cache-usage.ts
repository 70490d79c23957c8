import { useCallback, useEffect, useState } from 'react'
import { later } from '@/lib/timers'
import { useFocused } from '@/router/router'
import { type CacheUsage, cacheSize } from './cache'

/** Reading all that is stored must not hold up the screen on its way in. */
const SETTLE_MS = 300

/** Measured each time the screen comes to the front; null until then. */
export function useCacheUsage() {
  const focused = useFocused()
  const [usage, setUsage] = useState<CacheUsage | null>(null)
  const measure = useCallback(async () => setUsage(await cacheSize()), [])
  useEffect(() => (focused ? later(SETTLE_MS, measure) : undefined), [focused, measure])
  return { usage, measure }
}
