/*
 * Starts from the kept privacy of a chat, then follows it. Each accepted answer goes to both the
 * cache and the state. A network that is back and a return to the screen both call `again` on the
 * current following.
 */
import { useEffect, useRef, useState } from 'react'
import { accountScope } from '@/lib/messenger/account-scope'
import type { ChatPrivacy } from '@/lib/messenger/areas/privacy'
import { type KnownPrivacy, keepPrivacy, keptPrivacy } from '@/lib/messenger/cache/privacies'
import { followPrivacy } from '@/lib/messenger/follow-privacy'
import { onNetworkBack } from '@/lib/net-wake'
import { sameValue } from '@/lib/same-value'
import { useMessenger } from '@/providers/messenger/context'
import { useOnReturn } from './useOnReturn'

/** How a chat is protected, or was when that was last known. */
export function usePrivacy(id: string | undefined): KnownPrivacy {
  const api = useMessenger()
  const [privacy, show] = useState(() => (id === undefined ? undefined : keptPrivacy(id)))
  const followed = useRef<ReturnType<typeof followPrivacy>>(undefined)
  useEffect(() => {
    if (id === undefined) return
    const stillMine = accountScope(api)
    const tell = (now: ChatPrivacy | null) => {
      // An answer that comes after the account has changed must reach neither the cache nor the
      // screen.
      if (!stillMine()) return
      keepPrivacy(id, now)
      // Here undefined means not known yet, while null is an answer. An equal answer keeps the old
      // object, which spares a render.
      show(before => (before !== undefined && sameValue(before, now) ? before : now))
    }
    const following = followPrivacy(api, id, tell)
    followed.current = following
    const stopNetwork = onNetworkBack(following.again)
    return () => {
      stopNetwork()
      following.stop()
    }
  }, [api, id])
  useOnReturn(() => followed.current?.again())
  return privacy
}
