import { useSyncExternalStore } from 'react'
import { serverClock, serverNow } from '@/lib/server-time'
import { appActive } from './app-active'
import { dayKey } from './media-kinds/people'
import { later } from './timers'

const MINUTE = 60_000

/** Right after each full minute: midnight is one. */
function watchClock(passed: () => void) {
  let stopMinute = () => {}
  const wait = () => {
    stopMinute = later(MINUTE - (serverNow() % MINUTE) + 50, () => {
      passed()
      wait()
    })
  }
  wait()
  const stopActive = appActive.subscribe(passed)
  const stopServer = serverClock.subscribe(passed)
  return () => {
    stopMinute()
    stopActive()
    stopServer()
  }
}

/** What `read` gives, also when nothing but the time has changed: "today", or "3 minutes ago". */
export const useByClock = <T extends string | null>(read: () => T) =>
  useSyncExternalStore(watchClock, read, read)

/** Another text at midnight, and for whoever has travelled. */
export const today = () => `${dayKey(serverNow())} ${new Date().getTimezoneOffset()}`

/** What says "yesterday" has to be written again when it changes. */
export const useToday = () => useByClock(today)
