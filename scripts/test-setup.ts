import { afterAll, vi } from 'vitest'

const { setTimeout, setInterval } = globalThis
const started = new Set<NodeJS.Timeout>()
/** A page's timer that fires after its file would find no page any more. */
const noted =
  (start: typeof setTimeout) =>
  (...given: Parameters<typeof setTimeout>) => {
    const timer = start(...given)
    started.add(timer)
    return timer
  }
if ('document' in globalThis)
  Object.assign(globalThis, {
    setTimeout: noted(setTimeout),
    setInterval: noted(setInterval as typeof setTimeout),
  })

// Test files follow each other in one process: what one leaves behind, like a stopped clock, would hang the next.
afterAll(() => {
  vi.useRealTimers()
  Object.assign(globalThis, { setTimeout, setInterval })
  for (const timer of started) clearTimeout(timer)
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
  globalThis.localStorage?.clear()
  vi.resetModules()
})
