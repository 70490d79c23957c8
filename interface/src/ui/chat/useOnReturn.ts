import { useEffect, useEffectEvent, useRef } from 'react'
import { useFocused } from '@/router/router'

/** When another screen no longer lies over the chat. */
export function useOnReturn(run: () => void) {
  const focused = useFocused()
  const before = useRef(focused)
  const back = useEffectEvent(run)
  useEffect(() => {
    const isBack = focused && !before.current
    before.current = focused
    if (isBack) back()
  }, [focused])
}
