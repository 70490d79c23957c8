import { useEffect, useState } from 'react'
import { isHere, watchHere } from '@/lib/here'
import { TOKEN_RULE } from '@/lib/links/invite'
import { PENDING_CHANNEL_KEY, PENDING_INVITE_KEY, PENDING_JOIN_KEY, takePending } from '@/lib/links/pending'
import { useStore } from '@/lib/store'
import { useAuth } from '@/providers/auth/auth'
import { router, stack, useSegments } from '@/router/router'

function openPending(me: string) {
  const id = takePending(PENDING_INVITE_KEY, me)
  if (id) return router.push({ pathname: '/u/[id]', params: { id } })
  const handle = takePending(PENDING_CHANNEL_KEY, me)
  if (handle) return router.push({ pathname: '/c/[handle]', params: { handle } })
  const token = takePending(PENDING_JOIN_KEY, me)
  if (token && TOKEN_RULE.test(token)) router.push({ pathname: '/j/[token]', params: { token } })
}

/** Opens a link of before the sign-in, once the person is at their chats and has their recovery words. */
export function usePendingLink() {
  const me = useAuth().profile?.id
  const atHome = useSegments()[0] === '(tabs)'
  const recovers = useStore(stack, screens => screens.some(({ route }) => route === 'recovery'))
  // Another tab is at its chats while the words are written down in this one.
  const [here, setHere] = useState(isHere)
  useEffect(() => watchHere(setHere), [])
  useEffect(() => {
    if (me && atHome && !recovers && here) openPending(me)
  }, [me, atHome, recovers, here])
}
