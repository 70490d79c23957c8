import { useEffect } from 'react'
import { createStore, useStore } from '@/lib/store'

/** More at once would cost too much. */
const AT_ONCE = 4

/** The GIFs that want to play, with what they are sorted by. */
const waiting = new Map<string, string>()
const playing = createStore<ReadonlySet<string>>(new Set())

function choose() {
  const latest = [...waiting].sort(([, a], [, b]) => (a < b ? 1 : -1)).slice(0, AT_ONCE)
  playing.set(new Set(latest.map(([id]) => id)))
}

/** Whether it may play: the newest do. `key`: the message's time, or null while it doesn't want to. */
export function usePlayingTurn(id: string, key: string | null): boolean {
  useEffect(() => {
    if (key === null) return
    waiting.set(id, key)
    choose()
    return () => {
      waiting.delete(id)
      choose()
    }
  }, [id, key])
  return useStore(playing, all => all.has(id)) && key !== null
}

/** Comes after every time, so that what the person starts plays before all others. */
export const keyOfRestart = () => `~${Date.now()}`
