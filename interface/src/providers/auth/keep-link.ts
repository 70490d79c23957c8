import { useEffect, useRef } from 'react'
import { keepPending, type PendingKey } from '@/lib/links/pending'
import { goBack } from '@/router/back'
import { useFocused } from '@/router/router'
import { useAuth } from './auth'

/**
 * For the screen of a public link: false while nobody is signed in. Then the link waits until somebody is; null isn't
 * worth it. Whoever signs out while they look at it leaves nothing to the next person, and whose session has ended finds
 * it again.
 */
export function useLinkAllowed(key: PendingKey, link: string | null): boolean {
  const { loading, profile, ended } = useAuth()
  const me = profile?.id
  const seenBy = useRef<string>(undefined)
  const focused = useFocused()
  useEffect(() => {
    seenBy.current = me ?? seenBy.current
    if (me) return
    const whose = seenBy.current ?? ended ?? undefined
    // At once: another account that is kept here may come in between.
    if (link && (whose ? whose === ended : !loading)) keepPending(key, link, whose)
    // Back to the form, if somebody types there.
    if (!loading && focused) goBack('/')
  }, [me, loading, ended, key, link, focused])
  return profile !== null
}
