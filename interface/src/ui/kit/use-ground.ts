import { type RefObject, useEffect } from 'react'
import { useFocused } from '@/router/router'
import { focusLatestStop, noteGround } from './TabStop'

/** What fills a screen has the keyboard until a control takes it, and again when that control is gone. */
export function useGround(area: RefObject<HTMLElement | null>) {
  const focused = useFocused()
  useEffect(() => {
    // Page keys scroll what has the focus, and Tab goes on from there. A control that has it keeps it.
    const { activeElement } = document
    // What was pressed to come here keeps it for a moment, though it is covered.
    const isFree = activeElement?.contains(area.current) || activeElement?.closest('[inert]')
    if (focused && isFree) area.current!.focus({ preventScroll: true })
  }, [area, focused])
  useEffect(() => {
    const ground = area.current!
    let last: Element | null = null
    const note = ({ target }: FocusEvent) => {
      last = target as Element
    }
    // The button that leads to the next step goes with its own.
    const follow = new MutationObserver(() => {
      if (!last || last.isConnected) return
      last = null
      queueMicrotask(focusLatestStop)
    })
    follow.observe(ground, { childList: true, subtree: true })
    ground.addEventListener('focusin', note)
    const forget = noteGround(ground)
    return () => {
      follow.disconnect()
      ground.removeEventListener('focusin', note)
      forget()
    }
  }, [area])
}
