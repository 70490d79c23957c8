import { useSyncExternalStore } from 'react'
import { appActive } from './app-active'
import { dayKey } from './media-kinds/people'
import { every } from './timers'

function watchClock(passed: () => void) {
  const stops = [every(60_000, passed), appActive.subscribe(passed)]
  return () => {
    for (const stop of stops) stop()
  }
}

const read = () => dayKey(Date.now())

/** Changes at midnight: what says "yesterday" has to be written again. */
export const useToday = () => useSyncExternalStore(watchClock, read, read)
