import { later } from '@/lib/timers'

const ENDS_MS = 2000

/** An import is read as a whole, a while after the last that was heard of it. */
export function createImportEar(tell: () => void) {
  let stop = () => {}
  return {
    hear() {
      stop()
      stop = later(ENDS_MS, tell)
    },
    stop: () => stop(),
  }
}
