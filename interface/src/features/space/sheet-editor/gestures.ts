import { haptics } from '@/lib/haptics'
import { later } from '@/lib/timers'
import type { CellPos } from '../sheet/cells'
import type { Rect } from './sizes'

export type Point = { clientX: number; clientY: number }

type Grid = {
  cellAt: (point: Point) => CellPos | null
  onTap: (cell: CellPos, byFinger: boolean) => void
  onRangeStart: (cell: CellPos) => void
  onRangeMove: (cell: CellPos) => void
  onRangeEnd: () => void
  /** Scrolls by a step. */
  nudge: (dx: number, dy: number) => void
  /** What is seen of the cells, in the window. */
  frame: () => Rect
}

const LONG_PRESS_MS = 420
const MOVED = 10
const EDGE = 28
const STEP = 20

const towards = (at: number, start: number, size: number) =>
  at < start + EDGE ? -STEP : at > start + size - EDGE ? STEP : 0

/** At the edge of what is seen a drag goes on beyond it. */
export function nudgeAt({ clientX, clientY }: Point, { frame, nudge }: Pick<Grid, 'frame' | 'nudge'>) {
  const { left, top, width, height } = frame()
  const [dx, dy] = [towards(clientX, left, width), towards(clientY, top, height)]
  if (width && (dx || dy)) nudge(dx, dy)
}

/**
 * Turns presses into taps and ranges. A mouse or pen selects as soon as it drags; a finger scrolls, and selects after
 * a long press. The answer ends it.
 */
export function watchPresses(area: HTMLElement, grid: Grid): () => void {
  let press: PointerEvent | null = null
  let selecting = false
  let stopWaiting = () => {}
  const over = new AbortController()

  const isFinger = (event: PointerEvent) => event.pointerType === 'touch'

  function select() {
    const cell = press && grid.cellAt(press)
    if (!cell) return
    selecting = true
    area.setPointerCapture(press!.pointerId)
    grid.onRangeStart(cell)
  }

  function end(): PointerEvent | null {
    stopWaiting()
    const ended = press
    press = null
    if (!selecting) return ended
    selecting = false
    grid.onRangeEnd()
    return null
  }

  function down(event: PointerEvent) {
    if (event.button !== 0 || !event.isPrimary) return
    end()
    press = event
    if (isFinger(event))
      stopWaiting = later(LONG_PRESS_MS, () => {
        haptics.select()
        select()
      })
  }

  function move(event: PointerEvent) {
    if (!press || event.pointerId !== press.pointerId) return
    if (!selecting) {
      if (Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY) < MOVED) return
      if (isFinger(event)) return void end()
      select()
      if (!selecting) return
    }
    const cell = grid.cellAt(event)
    if (cell) grid.onRangeMove(cell)
    nudgeAt(event, grid)
  }

  function up(event: PointerEvent) {
    if (event.pointerId !== press?.pointerId) return
    const tapped = end()
    const cell = tapped && (grid.cellAt(event) ?? grid.cellAt(tapped))
    if (cell) grid.onTap(cell, isFinger(event))
  }

  // Until a range is begun the page may scroll.
  const hold = (event: Event) => {
    if (selecting) event.preventDefault()
  }

  const { signal } = over
  area.addEventListener('pointerdown', down, { signal })
  area.addEventListener('pointermove', move, { signal })
  area.addEventListener('pointerup', up, { signal })
  area.addEventListener('pointercancel', () => void end(), { signal })
  area.addEventListener('touchmove', hold, { signal, passive: false })
  area.addEventListener('contextmenu', hold, { signal })
  return () => {
    end()
    over.abort()
  }
}
