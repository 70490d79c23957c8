import { useEffect, useState } from 'react'
import { type Store, useStore } from '@/lib/store'
import { later } from '@/lib/timers'
import { useFocused } from '@/router/router'
import { lazySheet } from '@/ui/kit/lazy-view'
import type { Film } from './VideoViewer'

const VideoViewer = lazySheet(
  async () => (await import('./VideoViewer')).VideoViewer,
  ({ film, onClose }) => film && onClose,
)

/** As long as the photos' viewer waits. */
const WARM_MS = 1500

type Props = {
  now: Store<Film | null>
  /** It can't be saved any more: the chat is protected. */
  locked?: boolean
}

/** Shows the film of a store, until another screen comes over this one. */
export function OpenFilm({ now, locked = false }: Props) {
  const film = useStore(now)
  const focused = useFocused()
  const [wanted, want] = useState(false)
  useEffect(() => later(WARM_MS, VideoViewer.warm), [])
  if (film && !wanted) want(true)
  useEffect(() => {
    if (film && !focused) now.set(null)
  }, [now, film, focused])
  const shown = film && locked ? { ...film, onSave: undefined } : film
  return wanted && <VideoViewer film={focused ? shown : null} onClose={() => now.set(null)} />
}
