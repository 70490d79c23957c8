import { useEffect, useRef } from 'react'
import { keepPending, type PendingKey } from '@/lib/links/pending'
import { router } from '@/router/router'
import { useAuth } from './auth'

/**
 * For the screen of a public link: false while nobody is signed in. Then the link waits until somebody is; null isn't
 * worth it. Whoever signs out while they look at it leaves nothing to the next person.
 */
export function useLinkAllowed(key: PendingKey, link: string | null): boolean {
  const { loading, profile } = useAuth()
  const stays = loading || profile !== null
  const seen = useRef(false)
  useEffect(() => {
    if (profile) seen.current = true
    if (stays) return
    if (link && !seen.current) keepPending(key, link)
    router.replace('/')
  }, [stays, profile, key, link])
  return profile !== null
}
