import { useLayoutEffect } from 'react'
import { useAuth } from '@/providers/auth/auth'
import { router, useSegments } from '@/router/router'

/** Where a person may stay without being signed in, by the first part of the route. */
const OPEN_SEGMENTS = ['index', 'recovery', 'restore', 'u', 'c', 'j', 'g', 'browser', '+not-found']

/** Sends whoever isn't signed in to the start, also when they come back to a screen of before. */
export function AuthGuard() {
  const { loading, profile } = useAuth()
  const segments = useSegments()
  // Before the screen is seen.
  useLayoutEffect(() => {
    const [first] = segments
    if (!loading && !profile && first !== undefined && !OPEN_SEGMENTS.includes(first)) router.reset('/')
  }, [loading, profile, segments])
  return null
}
