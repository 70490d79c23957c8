import { onAccountLeft } from '@/lib/messenger/account-scope'
import { later } from '@/lib/timers'

const COLLECT_MS = 800
const SLICE_MS = 8

type Job = () => void

const collected = new Map<string, Job>()
const queue: Job[] = []
let stopCollecting: (() => void) | null = null
let stopWriting: (() => void) | null = null

/** Writes after a moment. Of all the jobs for one key only the last one then runs. */
export function writeSoon(key: string, write: Job) {
  collected.set(key, write)
  stopCollecting ??= later(COLLECT_MS, () => {
    stopCollecting = null
    const jobs = [...collected.values()]
    collected.clear()
    writeNext(...jobs)
  })
}

/** Writes after what is being written. Storage blocks the page, so it gets a turn between the slices. */
export function writeNext(...jobs: Job[]) {
  queue.push(...jobs)
  stopWriting ??= later(0, writeSlice)
}

function writeSlice() {
  const start = performance.now()
  while (queue.length && performance.now() - start < SLICE_MS) {
    try {
      queue.shift()!()
    } catch (error) {
      console.warn('[cache] not stored', error)
    }
  }
  stopWriting = queue.length ? later(0, writeSlice) : null
}

/** What still waits would land in the storage of whoever comes next. */
export function dropWrites() {
  stopCollecting?.()
  stopWriting?.()
  stopCollecting = stopWriting = null
  collected.clear()
  queue.length = 0
}

onAccountLeft(dropWrites)
