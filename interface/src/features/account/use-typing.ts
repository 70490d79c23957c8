import { useEffect } from 'react'
import { noteTyping } from '@/providers/auth/session'

/** While somebody signs in by hand, no saved account takes the screen from under them. */
export function useTyping(on = true) {
  useEffect(() => {
    noteTyping(on)
    return () => noteTyping(false)
  }, [on])
}
