import { desktopBridge } from './desktop/desktop'
import { every, later, passedSince } from './timers'

type Listener = (reason: string) => void

const TICK_MS = 2000
const ASLEEP_MS = 6000
const AWAY_MS = 5000
const QUIET_MS = 10_000

const listeners = new Set<Listener>()
let started = false
let backAt = 0
let quietSince = 0
let failedAt = 0
let answeredAt = 0

/** Runs each time the network seems to be back, with the reason; the answer ends it. */
export function onNetworkBack(back: Listener): () => void {
  if (!started) watch()
  started = true
  // Of its own, so that one function can listen twice.
  const listener: Listener = reason => back(reason)
  listeners.add(listener)
  return () => listeners.delete(listener)
}

/** Ends early when the network is back. */
export const pauseOrNetwork = (ms: number) =>
  new Promise<void>(done => {
    const end = () => {
      stopTimer()
      stopNetwork()
      done()
    }
    const stopTimer = later(ms, end)
    const stopNetwork = onNetworkBack(end)
  })

/** When the network last seemed to come back; 0 before. */
export const networkBackAt = () => backAt

function tell(reason: string) {
  backAt = Date.now()
  for (const listener of [...listeners]) {
    try {
      listener(reason)
    } catch (error) {
      console.warn('[net-wake]', error)
    }
  }
}

/** For signs that come in bursts. */
function tellOnce(reason: string) {
  if (passedSince(quietSince) < QUIET_MS) return
  quietSince = Date.now()
  tell(reason)
}

function watch() {
  globalThis.addEventListener?.('online', () => tell('online'))
  desktopBridge().onNetworkReset?.(reason => tell(String(reason)))
  if (typeof document === 'undefined') return

  let ticked = Date.now()
  every(TICK_MS, () => {
    const late = Date.now() - ticked - TICK_MS
    ticked = Date.now()
    if (late > ASLEEP_MS && document.visibilityState === 'visible') tellOnce('nap')
  })

  let left = 0
  addEventListener('blur', () => {
    left = Date.now()
  })
  addEventListener('focus', () => {
    if (left && passedSince(left) > AWAY_MS) tellOnce('focus')
    left = 0
  })
}

/** A request hung: have all connections made anew, unless a later one was answered. */
export function askNetworkReset(reason: string, startedAt = Date.now()) {
  if (answeredAt > startedAt) return
  const { resetNetwork } = desktopBridge()
  if (resetNetwork) resetNetwork(reason)
  else tellOnce(reason)
}

export function noteRequestFailed(startedAt: number) {
  if (answeredAt <= startedAt) failedAt = Date.now()
}

export function noteRequestOk() {
  answeredAt = Date.now()
  const failed = failedAt
  failedAt = 0
  // The desktop shell tells of it by itself.
  if (!failed || backAt >= failed || desktopBridge().onNetworkReset) return
  quietSince = Date.now()
  tell('recovered')
}
