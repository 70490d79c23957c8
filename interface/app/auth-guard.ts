import { useLayoutEffect, useRef } from 'react'
import { readStoredSession } from '@/lib/backend/session'
import { useAuth } from '@/providers/auth/auth'
import { cards } from '@/router/cards'
import { router, stack, useSegments } from '@/router/router'
import type { Href, Place } from '@/router/routes'
import { topOf } from '@/router/stack'

/** Where a person may stay without being signed in, by the first part of the route. */
const OPEN_SEGMENTS = ['index', 'recovery', 'restore', 'u', 'c', 'j', 'g', 'browser', '+not-found']

/** Sends whoever isn't signed in to the start, also when they come back to a screen of before. */
export function AuthGuard() {
  const { loading, profile } = useAuth()
  const segments = useSegments()
  const shown = useRef<string>(undefined)
  const asked = useRef<{ place: Place; by: string }>(undefined)
  // Before the screen is seen.
  useLayoutEffect(() => {
    const [first] = segments
    if (loading || profile || first === undefined || OPEN_SEGMENTS.includes(first)) return
    const by = readStoredSession()?.user.id
    if (by && !shown.current) asked.current = { place: topOf(stack.get()), by }
    router.reset('/')
  }, [loading, profile, segments])
  // On a slow line the start has given up waiting for the account that is signed in here.
  useLayoutEffect(() => {
    if (!profile || !asked.current) return
    const { place, by } = asked.current
    asked.current = undefined
    if (profile.id === by && !segments.length)
      router.reset({ pathname: `/${place.route}`, params: place.params } as Href)
  }, [profile, segments])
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
