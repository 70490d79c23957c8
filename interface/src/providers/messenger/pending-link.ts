import { useEffect } from 'react'
import { TOKEN_RULE } from '@/lib/links/invite'
import { PENDING_CHANNEL_KEY, PENDING_INVITE_KEY, PENDING_JOIN_KEY, takePending } from '@/lib/links/pending'
import { useStore } from '@/lib/store'
import { useAuth } from '@/providers/auth/auth'
import { router, stack, useSegments } from '@/router/router'

function openPending() {
  const id = takePending(PENDING_INVITE_KEY)
  if (id) return router.push({ pathname: '/u/[id]', params: { id } })
  const handle = takePending(PENDING_CHANNEL_KEY)
  if (handle) return router.push({ pathname: '/c/[handle]', params: { handle } })
  const token = takePending(PENDING_JOIN_KEY)
  if (token && TOKEN_RULE.test(token)) router.push({ pathname: '/j/[token]', params: { token } })
}

/** Opens a link of before the sign-in, once the person is at their chats and has their recovery words. */
export function usePendingLink() {
  const { profile } = useAuth()
  const atHome = useSegments()[0] === '(tabs)'
  const recovers = useStore(stack, screens => screens.some(({ route }) => route === 'recovery'))
  useEffect(() => {
    if (profile && atHome && !recovers) openPending()
  }, [profile, atHome, recovers])
}
