/*
 * Turns four kinds of return (a shown window, an active app, a network that is back, a rejoined
 * live channel) and a regular tick into calls of `catchUp.run` and, after longer gaps, of
 * `reload`. `watch` sets the listeners up and gives back one function that stops them all, while
 * `resync` is called from outside. Both share `returnedAt`, `resyncedAt` and `stopWaiting`, so
 * that a reload after a return also cancels a resync reload that is still waiting.
 */
import { appActive, inForeground } from '@/lib/app-active'
import { realtimeHealthy } from '@/lib/backend/health'
import { isDesktopApp, watchDesktopWindow } from '@/lib/desktop/desktop'
import { onNetworkBack } from '@/lib/net-wake'
import { every, later, passedSince } from '@/lib/timers'
import type { CatchUp } from './catch-up'

const TICK_MS = 15_000
const HEALTHY_MS = 60_000
const RESYNC_MS = 60_000
const AFTER_RETURN_MS = 10_000

const LONG_HIDDEN_MS = 60_000
const BLINK_MS = 3000
const BLINK_AGE_MS = 15_000

const SHORT_LEAVE_MS = 20_000
const SECOND_LOOK_MS = 8000
const RELOAD_LATEST_MS = 4000

/** Decides when to look for what was missed, and when so much may be missing that the history is read anew. */
export function createReturns(catchUp: CatchUp, reload: () => void) {
  let returnedAt = 0
  let resyncedAt = 0

  let stopWaiting = () => {}

  function reloadAfterReturn() {
    stopWaiting()
    returnedAt = Date.now()
    reload()
  }

  function reloadAfterResync() {
    resyncedAt = Date.now()
    reload()
  }

  function watchWindow(): () => void {
    let hiddenAt = 0
    return watchDesktopWindow(state => {
      if (state === 'hidden') hiddenAt = Date.now()
      if (state !== 'shown') return
      // Stays 0 when the window was not hidden before. After 2 s away only an old catch-up is
      // repeated, after 10 s it runs in any case, and after 70 s the history is reloaded as well.
      const away = hiddenAt && passedSince(hiddenAt)
      hiddenAt = 0
      if (away > BLINK_MS) void catchUp.run(true)
      else if (catchUp.age() > BLINK_AGE_MS) void catchUp.run()
      if (away > LONG_HIDDEN_MS) reloadAfterReturn()
    })
  }

  /** Whichever comes first: what was missed has come, or it takes too long. */
  function reloadOnce(caughtUp: Promise<void>): () => void {
    let waits = true
    const once = () => {
      if (waits) reloadAfterReturn()
      stop()
    }
    const stopLimit = later(RELOAD_LATEST_MS, once)
    const stop = () => {
      // Cleared before anything else can call `once`, so the timer and the promise together reload
      // one time at most.
      waits = false
      stopLimit()
    }
    void caughtUp.then(once)
    return stop
  }

  function watchApp(): () => void {
    let leftAt = 0
    let stopLook = () => {}
    let stopReload = () => {}
    const stop = appActive.subscribe(() => {
      stopLook()
      if (!appActive.get()) {
        leftAt = Date.now()
        return
      }
      const caughtUp = catchUp.run(true)
      if (leftAt && passedSince(leftAt) < SHORT_LEAVE_MS) {
        stopLook = later(SECOND_LOOK_MS, () => void catchUp.run(true))
        return
      }
      stopReload()
      stopReload = reloadOnce(caughtUp)
    })
    return () => {
      stopLook()
      stopReload()
      stop()
    }
  }

  return {
    /** The live channel has joined again. Reactions and votes that it missed come only with the whole history. */
    resync() {
      void catchUp.run()
      if (passedSince(returnedAt) < AFTER_RETURN_MS) return
      stopWaiting()
      const rested = passedSince(resyncedAt)
      // With the last resync reload 20 s ago, the next one waits 40 s. A further resync meanwhile
      // replaces that timer and doesn't add another.
      if (rested < RESYNC_MS) stopWaiting = later(RESYNC_MS - rested, reloadAfterResync)
      else reloadAfterResync()
    },
    watch(): () => void {
      const tick = () => {
        if (inForeground() && !(realtimeHealthy() && catchUp.age() < HEALTHY_MS)) void catchUp.run()
      }
      const stops = [
        every(TICK_MS, tick),
        watchApp(),
        isDesktopApp() ? watchWindow() : () => {},
        onNetworkBack(() => {
          if (appActive.get()) void catchUp.run(true)
        }),
        catchUp.stop,
        () => stopWaiting(),
      ]
      return () => {
        for (const stop of stops) stop()
      }
    },
  }
}
