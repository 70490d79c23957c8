import { type RefObject, useEffect, useState } from 'react'
import { endSearch } from '@/lib/desk-bus'
import { useEscapeSteps } from '@/router/back'

/** Escape in the list ends its search: a chat may have opened later, and would close in its place. */
export function EndSearch({ pane }: { pane: RefObject<HTMLElement | null> }) {
  const [inside, setInside] = useState(false)
  useEffect(() => {
    const look = () => setInside(pane.current?.contains(document.activeElement) ?? false)
    look()
    document.addEventListener('focusin', look)
    return () => document.removeEventListener('focusin', look)
  }, [pane])
  const end = () => {
    endSearch()
    return true
  }
  useEscapeSteps([end], inside)
  return null
}
