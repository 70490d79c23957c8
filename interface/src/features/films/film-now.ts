import { useContext, useState } from 'react'
import { createStore, type Store } from '@/lib/store'
import { BodyContext } from '@/ui/chat/chat-body'
import { perChat } from '@/ui/chat/parts'
import type { Film } from './VideoViewer'

/** The film that is open over a chat: it plays on when its message scrolls away. */
export const filmIn = perChat(() => createStore<Film | null>(null))

/** Where a bubble opens its film; outside of chats it has to show it itself. */
export function useFilmNow(): { now: Store<Film | null>; own: boolean } {
  const body = useContext(BodyContext)
  const [own] = useState(() => createStore<Film | null>(null))
  return body ? { now: filmIn(body), own: false } : { now: own, own: true }
}
