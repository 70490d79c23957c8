import { appActive } from './app-active'

/** The display stays on until the answer is called. Browsers let go of it whenever the page is hidden. */
export function keepScreenOn(): () => void {
  let held: Promise<WakeLockSentinel | undefined> | undefined
  const release = () => {
    void held?.then(lock => lock?.release())
    held = undefined
  }
  const hold = () => {
    release()
    if (appActive.get()) held = navigator.wakeLock?.request('screen').catch(() => undefined)
  }
  const stop = appActive.subscribe(hold)
  hold()
  return () => {
    stop()
    release()
  }
}
