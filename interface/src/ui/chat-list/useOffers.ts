import { useEffect, useState } from 'react'
import { COMMON_CHAT_HANDLE } from '@/lib/build-flags'
import type { ChannelCard } from '@/lib/messenger/areas/channels'
import { later, whenAnswered } from '@/lib/timers'
import { useMessenger } from '@/providers/messenger/context'

const LATER_MS = 200
const PATIENCE_MS = 3000
const NONE: readonly ChannelCard[] = []

/** Channels to look into, and while the person has nobody to write to, the chat where all meet. */
export function useOffers(aloneHere: boolean) {
  const api = useMessenger()
  const [featured, setFeatured] = useState<readonly ChannelCard[]>()
  const [common, setCommon] = useState<ChannelCard | null>()
  const [waited, setWaited] = useState(false)

  useEffect(() => {
    // After the list itself; nobody misses them when they don't come.
    let stop = later(LATER_MS, () => {
      stop = whenAnswered(api.featuredChannels(), setFeatured)
    })
    return () => stop()
  }, [api])

  const known = !!common
  useEffect(() => {
    if (!aloneHere || known) return
    return whenAnswered(api.findChannel(COMMON_CHAT_HANDLE), card => setCommon(card?.joined ? null : card))
  }, [api, aloneHere, known])

  useEffect(() => (aloneHere ? later(PATIENCE_MS, () => setWaited(true)) : undefined), [aloneHere])

  return {
    featured: featured ?? NONE,
    common,
    /** Whoever comes anew would otherwise read another text first, and its buttons would move. */
    coming: aloneHere && !waited && (!featured || common === undefined),
    dropCommon: () => setCommon(null),
  }
}
