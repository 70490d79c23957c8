import { useLayoutEffect, useRef } from 'react'
import { useAuth } from '@/providers/auth/auth'
import { cards } from '@/router/cards'
import { router, useSegments } from '@/router/router'

/** Where a person may stay without being signed in, by the first part of the route. */
const OPEN_SEGMENTS = ['index', 'recovery', 'restore', 'u', 'c', 'j', 'g', 'browser', '+not-found']

/** Sends whoever isn't signed in to the start, also when they come back to a screen of before. */
export function AuthGuard() {
  const { loading, profile } = useAuth()
  const segments = useSegments()
  const shown = useRef<string>(undefined)
  // Before the screen is seen.
  useLayoutEffect(() => {
    const [first] = segments
    if (!loading && !profile && first !== undefined && !OPEN_SEGMENTS.includes(first)) router.reset('/')
  }, [loading, profile, segments])
  useLayoutEffect(() => {
    const left = shown.current !== undefined && shown.current !== profile?.id
    shown.current = profile?.id
    if (!left) return
    // Or the screens of the account that was left would stand there, and take words, until the next one has loaded.
    cards.set([])
    router.reset('/')
  }, [profile])
  return null
}
