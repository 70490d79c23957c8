import { useEffect } from 'react'
import { holdForTyping } from '@/providers/auth/session'

/** While somebody signs in by hand, no saved account takes the screen from under them. */
export function useTyping(on = true) {
  useEffect(() => (on ? holdForTyping() : undefined), [on])
}
