import { useEffect } from 'react'
import { keepPending, type PendingKey } from '@/lib/links/pending'
import { router } from '@/router/router'
import { useAuth } from './auth'

/**
 * For the screen of a public link: false while nobody is signed in. Then the link waits until somebody is; null isn't
 * worth it.
 */
export function useLinkAllowed(key: PendingKey, link: string | null): boolean {
  const { loading, profile } = useAuth()
  const stays = loading || profile !== null
  useEffect(() => {
    if (stays) return
    if (link) keepPending(key, link)
    router.replace('/')
  }, [stays, key, link])
  return profile !== null
}
