import { useLayoutEffect, useRef } from 'react'

/** Whoever works by keyboard comes back to the control they left from. */
export function useFocusReturn(focused: boolean) {
  const section = useRef<HTMLElement>(null)
  const left = useRef<HTMLElement | null>(null)
  useLayoutEffect(() => {
    if (!focused) return
    const { activeElement } = document
    const isFree = activeElement === document.body || activeElement?.closest('[inert]')
    // On a phone a focused field would bring up the keyboard.
    if (isFree && matchMedia('(hover: hover)').matches) left.current?.focus({ preventScroll: true })
    return () => {
      const active = document.activeElement as HTMLElement | null
      left.current = section.current?.contains(active) ? active : null
    }
  }, [focused])
  return section
}
