import { type RefObject, useEffect, useEffectEvent, useLayoutEffect, useMemo } from 'react'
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

type Escape = { openedAt: number; undo: (event: KeyboardEvent) => boolean }

const escapes = new Set<Escape>()
let opened = 0

function onKey(event: KeyboardEvent) {
  if (event.key !== 'Escape' || event.repeat || isComposing(event) || event.defaultPrevented) return
  if (document.querySelector('[aria-modal="true"], [role="alertdialog"]')) return
  const newestFirst = [...escapes].sort((a, b) => b.openedAt - a.openedAt)
  if (newestFirst.some(({ undo }) => undo(event))) event.preventDefault()
}

/**
 * Escape undoes one level of what lies on top: whatever opened last is asked first, and the first step that answers
 * true ends the walk. While a field has the focus, only steps whose `container` holds it may run.
 */
export function useEscapeSteps(
  steps: readonly BackStep[],
  on: boolean,
  container?: RefObject<HTMLElement | null>,
) {
  const focused = useFocused()
  // Counted while drawing, where whatever lies inside comes after what is around it.
  const openedAt = useMemo(() => (on ? ++opened : 0), [on])
  const undo = useEffectEvent(({ target }: KeyboardEvent) => {
    if (!focused || (isEditable(target) && !container?.current?.contains(target))) return false
    return steps.some(step => step())
  })
  // What one sees already hears the key.
  useLayoutEffect(() => {
    if (!openedAt) return
    const own = { openedAt, undo: (event: KeyboardEvent) => undo(event) }
    escapes.add(own)
    // The same listener counts once.
    window.addEventListener('keydown', onKey, true)
    return () => {
      escapes.delete(own)
      if (!escapes.size) window.removeEventListener('keydown', onKey, true)
    }
  }, [openedAt])
}

/** For menus that are no `AppModal`, while they are open. */
export function useCloseOnBack(open: boolean, close: () => void) {
  const focused = useFocused()
  const step = useEffectEvent(() => {
    if (focused) close()
    return focused
  })
  useEffect(() => (open ? catchBack(() => step()) : undefined), [open])
}

/** The back button of a phone would walk these steps; no window of ours has one. */
export function useBackSteps(_steps: readonly BackStep[]) {}
