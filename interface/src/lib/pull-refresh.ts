import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { type Clock, pageClock } from './timers'

export const PULL_MIN_MS = 450
export const PULL_LIMIT_MS = 12_000
export const PULL_HOLD_MS = 3000

type Options = {
  /** The spinner shows at least so long, or nobody would see that anything happened. */
  minMs?: number
  /** A refresh that hangs longer is not waited for. */
  limitMs?: number
  /** How long a finger on the list keeps the spinner after the refresh. */
  holdMs?: number
  clock?: Pick<Clock, 'now' | 'later'>
}

/** Decides how long the spinner of a list stays that was pulled down; one refresh at a time. */
export function createPull(
  setRefreshing: (on: boolean) => void,
  { minMs = PULL_MIN_MS, limitMs = PULL_LIMIT_MS, holdMs = PULL_HOLD_MS, clock = pageClock }: Options = {},
) {
  type Pull = { at: number; done: boolean; readyAt: number | null; stops: (() => void)[] }
  let current: Pull | null = null
  let dragging = false

  function drop() {
    for (const stop of current?.stops ?? []) stop()
    current = null
  }

  function tryToEnd(pull: Pull) {
    if (current !== pull || !pull.done) return
    const again = (ms: number) => pull.stops.push(clock.later(ms, () => tryToEnd(pull)))
    const now = clock.now()
    if (now - pull.at < minMs) return void again(minMs - (now - pull.at))
    pull.readyAt ??= now
    if (dragging && now - pull.readyAt < holdMs) return void again(holdMs - (now - pull.readyAt))
    drop()
    setRefreshing(false)
  }

  function finish(pull: Pull) {
    if (pull.done) return
    pull.done = true
    tryToEnd(pull)
  }

  return {
    /** False: another refresh runs, and `work` isn't called. */
    pull(work: () => unknown): boolean {
      if (current) return false
      const pull: Pull = { at: clock.now(), done: false, readyAt: null, stops: [] }
      current = pull
      setRefreshing(true)
      pull.stops.push(clock.later(limitMs, () => finish(pull)))
      const settled = () => finish(pull)
      new Promise(resolve => resolve(work())).then(settled, settled)
      return true
    },
    dragStart() {
      dragging = true
    },
    dragEnd() {
      dragging = false
      if (current) tryToEnd(current)
    },
    dispose() {
      dragging = false
      drop()
    },
  }
}

const nothing = () => {}

/** For a list that can be pulled down to refresh: whether its spinner shows, and what starts it. */
export function usePullRefresh(work: () => unknown, { minMs }: Pick<Options, 'minMs'> = {}) {
  const [refreshing, setRefreshing] = useState(false)
  const [controller] = useState(() => createPull(setRefreshing, { minMs }))
  const latest = useRef(work)
  useLayoutEffect(() => {
    latest.current = work
  })
  useEffect(
    () => () => {
      controller.dispose()
      setRefreshing(false)
    },
    [controller],
  )
  const [onRefresh] = useState(() => () => void controller.pull(() => latest.current()))
  return { refreshing, onRefresh, onScrollBeginDrag: nothing, onScrollEndDrag: nothing }
}
