import { useCallback, useEffect, useMemo, useState } from 'react'
import { accountScope } from '@/lib/messenger/account-scope'
import type { AvatarItem } from '@/lib/messenger/areas/account'
import { whenAnswered } from '@/lib/timers'
import { useMessenger } from './context'

export type GalleryOf = { person: string } | { conversation: string }

/** Stands for the picture of somebody whose gallery is empty or not there yet. It can't be changed. */
export const PLACEHOLDER = 'main'

const placeholder = (url: string): AvatarItem => ({
  id: PLACEHOLDER,
  url,
  videoUrl: null,
  durationMs: null,
  main: true,
  createdAt: '',
})

/** The pictures of a person or a conversation, the main one first. `fallback` is the one that others know. */
export function useAvatarGallery(of: GalleryOf | null, fallback?: string | null) {
  const api = useMessenger()
  const key = of && Object.entries(of).join()
  const [held, hold] = useState<{ key: string; items: AvatarItem[] } | null>(null)
  const [turn, setTurn] = useState(0)

  // Another main picture means another gallery.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key says whose it is, and each turn asks again
  useEffect(() => {
    if (!of || !key) return
    const stillMine = accountScope(api)
    return whenAnswered(api.listAvatars(of), items => stillMine() && hold({ key, items }))
  }, [api, key, turn, fallback])

  const loaded = held !== null && held.key === key
  const known = loaded ? held.items : null
  const items = useMemo(
    () => (known?.length ? known : fallback ? [placeholder(fallback)] : []),
    [known, fallback],
  )
  return { items, loaded, reload: useCallback(() => setTurn(last => last + 1), []) }
}
