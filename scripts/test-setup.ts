import { afterAll, vi } from 'vitest'

// Test files follow each other in one process: what one leaves behind, like a stopped clock, would hang the next.
afterAll(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
  globalThis.localStorage?.clear()
  vi.resetModules()
})
