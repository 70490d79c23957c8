import { createStore } from './store'
import { every } from './timers'

/** Whether the person looks at this page: it is visible and has the keyboard focus. */
export function isHere(): boolean {
  if (typeof document === 'undefined') return true
  try {
    return document.visibilityState !== 'hidden' && (document.hasFocus?.() ?? true)
  } catch {
    return true
  }
}

const here = createStore(true)
let watching = false
let stopAsking: (() => void) | undefined

function ask() {
  here.set(isHere())
  // With the focus in an embedded page, this one is not told when the person leaves the window.
  const inFrame = here.get() && document.activeElement?.tagName === 'IFRAME'
  if (inFrame) stopAsking ??= every(1000, ask)
  else {
    stopAsking?.()
    stopAsking = undefined
  }
}

function startWatching() {
  if (watching || typeof document === 'undefined') return
  watching = true
  document.addEventListener('visibilitychange', ask)
  window.addEventListener('focus', ask)
  window.addEventListener('blur', ask)
  ask()
}

/** Tells every change of `isHere`. */
export function watchHere(changed: (here: boolean) => void): () => void {
  startWatching()
  return here.subscribe(() => changed(here.get()))
}
