import { haptics } from '@/lib/haptics'
import { later } from '@/lib/timers'
import { dropHold } from '@/ui/kit/hold'
import { type GridSpec, moveItem, scrollStep, slotAt, slotOrigin } from './geometry'

const HOLD_MS = 220
const MOUSE_PX = 5
/** A finger that moves further before it has held long enough scrolls. */
const FINGER_PX = 10

type Drag = {
  key: string
  tile: HTMLElement
  scroller: HTMLElement
  grid: GridSpec
  order: readonly string[]
  /** The tile has been lifted. */
  onLift(): void
  onOrder(order: readonly string[]): void
  onDrop(from: number, to: number): void
}

/**
 * Follows one press on a tile: pressed → lifted → dropped. A mouse lifts by moving, a finger by holding still. The
 * answer gives it up.
 */
export function startDrag(press: PointerEvent, drag: Drag): () => void {
  const { key, tile, scroller, grid, onLift, onOrder, onDrop } = drag
  const over = new AbortController()
  const from = drag.order.indexOf(key)
  const origin = slotOrigin(from, grid)
  const scrolled = scroller.scrollTop
  const isMouse = press.pointerType === 'mouse'
  let { order } = drag
  let state: 'pressed' | 'lifted' = 'pressed'
  let last = { x: press.clientX, y: press.clientY }
  let frame = 0

  const moved = () => ({ x: last.x - press.clientX, y: last.y - press.clientY })

  function place() {
    const { x: dx, y: dy } = moved()
    const x = origin.x + dx
    const y = origin.y + dy + scroller.scrollTop - scrolled
    tile.style.translate = `${x}px ${y}px`
    const at = order.indexOf(key)
    const slot = slotAt(x + grid.tile / 2, y + grid.tile / 2, order.length, grid)
    if (slot === at) return y
    order = moveItem(order, at, slot)
    haptics.select()
    onOrder(order)
    return y
  }

  /** For as long as the tile is held near an edge. */
  function scroll() {
    const y = place()
    const step = scrollStep(y - scroller.scrollTop + grid.tile / 2, scroller.clientHeight)
    if (step) scroller.scrollTop += step
    frame = requestAnimationFrame(scroll)
  }

  function lift() {
    state = 'lifted'
    // The same finger would open the tile's menu.
    dropHold()
    haptics.tap()
    onLift()
    scroll()
  }

  function end() {
    // The next press gives up this one, which would drop its tile once more.
    if (over.signal.aborted) return
    over.abort()
    stopHold()
    cancelAnimationFrame(frame)
    if (state !== 'lifted') return
    // It may have come further since the last frame.
    place()
    onDrop(from, order.indexOf(key))
  }

  const stopHold = isMouse ? () => {} : later(HOLD_MS, lift)
  const { signal } = over
  const mine = (run: (event: PointerEvent) => void) => (event: PointerEvent) => {
    if (event.pointerId === press.pointerId) run(event)
  }
  const move = mine(event => {
    last = { x: event.clientX, y: event.clientY }
    if (state === 'lifted') return
    const { x, y } = moved()
    const far = Math.hypot(x, y)
    if (isMouse && far >= MOUSE_PX) lift()
    if (!isMouse && far > FINGER_PX) end()
  })
  window.addEventListener('pointermove', move, { signal })
  window.addEventListener('pointerup', mine(end), { signal })
  window.addEventListener('pointercancel', mine(end), { signal })
  // The browser would scroll instead.
  const hold = (event: TouchEvent) => {
    if (state === 'lifted') event.preventDefault()
  }
  window.addEventListener('touchmove', hold, { signal, passive: false })
  return end
}
