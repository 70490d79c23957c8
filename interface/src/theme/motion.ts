import { createContext, useContext } from 'react'
import { createStore, useStore } from '@/lib/store'
import { later } from '@/lib/timers'

/** No animation has a native driver to run on. */
export const NATIVE_ANIM = false

const system = typeof matchMedia === 'undefined' ? null : matchMedia('(prefers-reduced-motion: reduce)')
let appOff = false

export const reduceMotion = createStore(false)
const decide = () => {
  reduceMotion.set(appOff || system?.matches === true)
  // Style sheets ask for `:root[data-still]`.
  globalThis.document?.documentElement.toggleAttribute('data-still', reduceMotion.get())
}
system?.addEventListener('change', decide)
decide()

/** The person's own switch; the system's wish counts beside it. */
export function setAppMotionOff(off: boolean) {
  appOff = off
  decide()
}

/** Whether views should skip, shorten or freeze their animations. */
export const useReduceMotion = () => useStore(reduceMotion)

/** True around scenes that nobody sees, and around small ones that only show how they look. */
export const SceneStillContext = createContext(false)

/** Whether a scene shows its still pose. */
export function useSceneCalm() {
  const still = useContext(SceneStillContext)
  return useReduceMotion() || still
}

/**
 * Brings a value to its target even if the animation never reports its end. `start` runs the animation and
 * calls `finished` only when it came through, not when it was stopped; the answer lets go of both ways.
 */
export function animateTo<T>(
  value: { set(value: T): void },
  target: T,
  start: (finished: () => void) => void,
  fallbackMs: number,
): () => void {
  let over = false
  const arrive = () => {
    if (!over) value.set(target)
    over = true
  }
  start(arrive)
  const stopTimer = later(fallbackMs, arrive)
  return () => {
    over = true
    stopTimer()
  }
}
