import { type RefObject, useEffect, useEffectEvent } from 'react'
import { isComposing, isEditable } from '@/lib/keys'
import { catchBack, router, useFocused } from './router'
import type { Href } from './routes'

/** Undoes one level of a screen; answers whether there was something to undo. */
export type BackStep = () => boolean

/** For screens that a link can open as well: without anything to go back to, they give way to `fallback`. */
export function goBack(fallback: Href = '/(tabs)/chats') {
  if (router.canGoBack()) router.back()
  else router.replace(fallback)
}

/**
 * Escape undoes the innermost level of the screen in front: the first step that answers true ends the walk.
 * While a field has the focus, only steps whose `container` holds it may run.
 */
export function useEscapeSteps(
  steps: readonly BackStep[],
  on: boolean,
  container?: RefObject<HTMLElement | null>,
) {
  const focused = useFocused()
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.repeat || isComposing(event) || event.defaultPrevented) return
    if (!focused || document.querySelector('[aria-modal="true"], [role="alertdialog"]')) return
    if (isEditable(event.target) && !container?.current?.contains(event.target)) return
    if (steps.some(step => step())) event.preventDefault()
  })
  useEffect(() => {
    if (!on) return
    const listen = (event: KeyboardEvent) => onKey(event)
    window.addEventListener('keydown', listen, true)
    return () => window.removeEventListener('keydown', listen, true)
  }, [on])
}

/** For menus that are no `AppModal`, while they are open. */
export function useCloseOnBack(open: boolean, close: () => void) {
  const latest = useEffectEvent(close)
  useEffect(() => {
    if (!open) return
    return catchBack(() => {
      latest()
      return true
    })
  }, [open])
}

/** The back button of a phone would walk these steps; no window of ours has one. */
export function useBackSteps(_steps: readonly BackStep[]) {}
