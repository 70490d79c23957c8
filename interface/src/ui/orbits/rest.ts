import { appActive } from '@/lib/app-active'
import { desktopWindowState, watchDesktopWindow } from '@/lib/desktop/desktop'
import { later } from '@/lib/timers'

// Beside another window that one works in, rings that turn all day would cost more than the whole app.
const UNTOUCHED_MS = 10_000
const TOUCHES = ['pointermove', 'pointerdown', 'wheel', 'keydown', 'focus'] as const

let touchedAt = 0
let stopWaiting: (() => void) | undefined

// Orbits stand in every row: each asking for itself would draw them all anew whenever the window is hidden.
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

for (const name of TOUCHES) addEventListener(name, touch, { capture: true, passive: true })
appActive.subscribe(touch)
watchDesktopWindow(touch)
touch()
