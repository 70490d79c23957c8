import { useEffect, useRef } from 'react'
import { useAuth } from '@/providers/auth/auth'
import { router, useSegments } from '@/router/router'

/** Where a person may stay without being signed in, by the first part of the route. */
const OPEN_SEGMENTS = ['index', 'recovery', 'restore', 'u', 'c', 'j', 'g', 'browser', '+not-found']

/** Sends whoever isn't signed in to the start, once until somebody signs in again. */
export function AuthGuard() {
  const { loading, profile } = useAuth()
  const segments = useSegments()
  const sent = useRef(false)
  useEffect(() => {
    if (loading) return
    if (profile) {
      sent.current = false
      return
    }
    const [first] = segments
    if (first === undefined || OPEN_SEGMENTS.includes(first) || sent.current) return
    sent.current = true
    router.reset('/')
  }, [loading, profile, segments])
  return null
}
