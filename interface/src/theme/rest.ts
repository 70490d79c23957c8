import { appActive } from '@/lib/app-active'
import { desktopWindowState, watchDesktopWindow } from '@/lib/desktop/desktop'
import { later } from '@/lib/timers'

// Beside another window that one works in, rings that turn all day would cost more than the whole app.
const UNTOUCHED_MS = 10_000
const TOUCHES = ['pointermove', 'pointerdown', 'wheel', 'keydown', 'focus'] as const

let touchedAt = 0
let stopWaiting: (() => void) | undefined

/** Style sheets ask for `:root[data-resting]`: views that each asked for themselves would all be drawn anew. */
function tell() {
  const seen = appActive.get() && desktopWindowState() === 'shown'
  const left = seen ? touchedAt + UNTOUCHED_MS - performance.now() : 0
  document.documentElement.toggleAttribute('data-resting', left <= 0)
  stopWaiting?.()
  stopWaiting = left > 0 ? later(left, tell) : undefined
}

function touch() {
  touchedAt = performance.now()
  if (!stopWaiting) tell()
}

/** Whoever comes back to the window finds it awake. */
function turn() {
  touchedAt = performance.now()
  tell()
}

/** What only adorns stands still while nobody sees or touches the window. */
export function restWhenUntouched() {
  for (const name of TOUCHES) addEventListener(name, touch, { capture: true, passive: true })
  appActive.subscribe(turn)
  watchDesktopWindow(turn)
  turn()
}
