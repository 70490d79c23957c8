import { later } from './timers'

/**
 * Work that is wanted again and again: the first wish is met at once, those that come meanwhile or soon after share
 * one run. Two never run together.
 */
export function createPace(work: () => Promise<unknown>, gapMs: () => number): () => void {
  let running = false
  let wanted = false
  let resting = false

  function wish() {
    wanted = true
    if (running || resting) return
    wanted = false
    running = true
    resting = true
    later(gapMs(), () => {
      resting = false
      if (wanted) wish()
    })
    const end = () => {
      running = false
      if (wanted) wish()
    }
    work().then(end, end)
  }
  return wish
}
