import { createStore } from '@/lib/store'

/** What plays, for whoever shows it; `player` alone changes it. */

export type PlaybackItem = {
  /** The message's. */
  id: string
  kind: 'voice' | 'music' | 'note'
  url: string
  /** At the file service. */
  objectId?: string
  mime?: string
  durationMs?: number
  conversationId: string
  /** The topic in it, as addresses name it. */
  where?: string
  title: string
}

export type Playback = {
  current: PlaybackItem | null
  playing: boolean
  /** It is to play and doesn't sound yet. */
  loading: boolean
  rate: number
}

export const playback = createStore<Playback>({ current: null, playing: false, loading: false, rate: 1 })

/** In seconds; ticks while something plays, so only what shows time asks for it. */
export const playbackClock = createStore({ position: 0, duration: 0 })

/** Ids of messages that turned out to hold nothing that plays. */
export const unplayable = createStore<ReadonlySet<string>>(new Set())

/** The playing note is seen in its chat. */
export const noteInChat = createStore(false)
