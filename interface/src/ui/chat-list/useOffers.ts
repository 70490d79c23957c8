import { useEffect, useState } from 'react'
import { COMMON_CHAT_HANDLE } from '@/lib/build-flags'
import type { ChannelCard } from '@/lib/messenger/areas/channels'
import { later } from '@/lib/timers'
import { useMessenger } from '@/providers/messenger/context'

const LATER_MS = 200

/** Channels to look into, and while the person has nobody to write to, the chat where all meet. */
export function useOffers(aloneHere: boolean) {
  const api = useMessenger()
  const [featured, setFeatured] = useState<readonly ChannelCard[]>([])
  const [common, setCommon] = useState<ChannelCard | null>(null)

  useEffect(() => {
    let current = true
    // After the list itself; nobody misses them when they don't come.
    const stop = later(LATER_MS, () =>
      api.featuredChannels().then(
        list => current && setFeatured(list),
        () => {},
      ),
    )
    return () => {
      stop()
      current = false
    }
  }, [api])

  const known = common !== null
  useEffect(() => {
    if (!aloneHere || known) return
    let current = true
    api.findChannel(COMMON_CHAT_HANDLE).then(
      card => current && setCommon(card?.joined ? null : card),
      () => {},
    )
    return () => {
      current = false
    }
  }, [api, aloneHere, known])

  return { featured, common, dropCommon: () => setCommon(null) }
}
