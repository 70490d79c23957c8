import { useEffect, useRef, useState } from 'react'
import type { ChatPrivacy } from '@/lib/messenger/areas/privacy'
import { followPrivacy } from '@/lib/messenger/follow-privacy'
import { onNetworkBack } from '@/lib/net-wake'
import { useMessenger } from '@/providers/messenger/context'
import { useOnReturn } from './useOnReturn'

/** How a chat is protected; null while nobody knows. */
export function usePrivacy(id: string): ChatPrivacy | null {
  const api = useMessenger()
  const [privacy, tell] = useState<ChatPrivacy | null>(null)
  const followed = useRef<ReturnType<typeof followPrivacy>>(undefined)
  useEffect(() => {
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
