/*
 * Turns window events into calls on `motion`, and into `start` when a press or key may begin a
 * round. The listeners exist only while the screen is focused and no modal lies over it; otherwise
 * the motion is told to wait. The handlers are effect events, so they read the current phase
 * without the listeners being attached again.
 */
import { type RefObject, useEffect, useEffectEvent } from 'react'
import { isLocked } from '@/lib/lock/lock'
import { useStore } from '@/lib/store'
import { useFocused } from '@/router/router'
import { topModal } from '@/ui/kit/modal-stack'
import type { Motion } from './motion'

export type Phase = 'ready' | 'play' | 'over'

const TOP_BAND = 56
const ARROWS: Record<string, number> = { ArrowLeft: -1, ArrowRight: 1 }
const CONTROLS = 'button, a, input, textarea, [role="dialog"]'

/**
 * `closest` also catches a press on an icon inside a button.
 */
const isOnControl = ({ target }: Event) => target instanceof Element && target.closest(CONTROLS) !== null

/** Mouse, finger and keys, while the game is in front; meanwhile the heart waits. */
export function useControls(motion: RefObject<Motion | null>, phase: Phase, start: () => void) {
  const isCovered = useStore(topModal) !== null
  const inFront = useFocused() && !isCovered

  const point = useEffectEvent((event: PointerEvent) => {
    const presses = event.type === 'pointerdown'
    const byMouse = event.pointerType === 'mouse'
    // A mouse aims by hovering in every phase; a finger aims when it presses, or moves during
    // play, and does nothing once the game is over.
    if (isLocked() || (!byMouse && phase === 'over')) return
    if (byMouse || presses || phase === 'play') motion.current?.aim(event.clientX)
    if (presses && phase === 'ready' && event.clientY >= TOP_BAND && !isOnControl(event)) start()
  })
  const press = useEffectEvent((event: KeyboardEvent) => {
    const starts = event.key === ' ' || event.key === 'Enter'
    // Unlike a pointer, a key also starts from 'over'. A focused control keeps its own Space and
    // Enter.
    if (!starts || phase === 'play' || event.repeat || isLocked() || isOnControl(event)) return
    event.preventDefault()
    start()
  })

  useEffect(() => {
    motion.current?.wait(!inFront)
    if (!inFront) return
    // Arrows held now, summed into a direction: left and right together give -1 + 1 = 0, and
    // releasing right leaves -1.
    const held = new Set<string>()
    const steer = () => motion.current?.steer([...held].reduce((sum, each) => sum + ARROWS[each]!, 0))
    // Another window hears of the key's release.
    const letGo = () => {
      held.clear()
      steer()
    }
    const key = (event: KeyboardEvent) => {
      if (event.key in ARROWS && !isLocked()) {
        event.preventDefault()
        if (event.type === 'keydown') held.add(event.key)
        else held.delete(event.key)
        steer()
      } else if (event.type === 'keydown') press(event)
    }
    const aim = (event: PointerEvent) => point(event)
    const listening = new AbortController()
    const { signal } = listening
    for (const name of ['keydown', 'keyup'] as const) window.addEventListener(name, key, { signal })
    window.addEventListener('blur', letGo, { signal })
    for (const name of ['pointerdown', 'pointermove'] as const) window.addEventListener(name, aim, { signal })
    // One abort removes all five listeners.
    return () => listening.abort()
  }, [inFront, motion])
}
