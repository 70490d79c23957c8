/*
 * Marks a chat as the visible conversation and reports it open, again at each beat, while the
 * person is here and reads aren't blocked. The count per chat is shared by all screens of this
 * module, so leaving one of two screens doesn't close the chat.
 */
import { useEffect } from 'react'
import { isHere, watchHere } from '@/lib/here'
import { createPresenceBeacon } from '@/lib/messenger/presence-beacon'
import { setVisibleConversation, visibleConversation } from '@/lib/push/visible'
import { readsBlocked, watchReadsGate } from '@/lib/reads-gate'
import { every } from '@/lib/timers'
import { useMessenger } from '@/providers/messenger/context'

const BEAT_MS = 30_000

const beacon = createPresenceBeacon()
/** How many screens show each chat now. */
const shown = new Map<string, number>()

/** Tells the server that the person looks at this chat, so that it sends no notifications of it. */
export function useChatPresence(id: string) {
  const api = useMessenger()
  useEffect(() => {
    let stopBeat: (() => void) | undefined
    const beat = () => void beacon.open(id, () => api.chatOpen(id))
    const close = () => {
      // Another chat may have taken the mark by now; then it keeps it.
      if (visibleConversation() === id) setVisibleConversation(null)
      void beacon.close(id, () => api.chatClosed(id))
    }
    const count = (by: number) => {
      const screens = (shown.get(id) ?? 0) + by
      if (screens) shown.set(id, screens)
      else shown.delete(id)
      return screens
    }
    const looks = () => isHere() && !readsBlocked()
    const stop = () => {
      stopBeat?.()
      stopBeat = undefined
    }
    const start = () => {
      // Both watchers can lead here while a beat runs. A second timer would replace the first
      // one's stop function, and the first would never end.
      if (stopBeat) return
      setVisibleConversation(id)
      beat()
      stopBeat = every(BEAT_MS, beat)
    }
    const turn = () => {
      if (looks()) return start()
      // Locked before it was ever told open.
      if (isHere() && !stopBeat) return
      stop()
      close()
    }

    count(1)
    if (looks()) start()
    const stops = [watchHere(turn), watchReadsGate(turn)]
    return () => {
      for (const end of stops) end()
      stop()
      // From 2 screens to 1 the chat stays open, and one beat goes out at once.
      if (!count(-1)) close()
      else if (looks()) beat()
    }
  }, [api, id])
}
