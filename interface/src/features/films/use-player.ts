import { type RefObject, useEffect, useRef, useState } from 'react'
import { stopPlayback } from '@/features/playback/entry'
import { playbackOwner, setPlaybackAudio } from '@/lib/audio/focus'
import { soundAlone } from '@/lib/audio/player'
import { refreshFileUrl } from '@/lib/backend/files'
import { playQuietly, useFilmSource, useRestInTray } from '@/ui/films/use-film'

/** Errors in a row that a new link may mend. */
const MOST_LINKS = 3
/** So far it must get with a new link for that to count as playing again. */
const GOES_ON_S = 0.5
const AT_END_S = 0.3

type Phase = 'loading' | 'playing' | 'paused' | 'failed'

/** A film with its sound: where it is, and what can be done with it. */
export function usePlayer(film: RefObject<HTMLVideoElement | null>, uri: string) {
  const [address, setAddress] = useState(uri)
  const [phase, setPhase] = useState<Phase>('loading')
  const [time, setTime] = useState(0)
  const [duration, setDuration] = useState(0)
  const [owner] = useState(() => playbackOwner('video'))
  /** How often its link has been renewed, and where it had stopped. */
  const trouble = useRef({ links: 0, at: 0 })
  const gone = useRef(false)
  /** From its start until it is paused: whoever stalls doesn't silence another tab once more. */
  const endTurn = useRef<() => void>(null)
  useFilmSource(film, address)
  useRestInTray(film)
  useEffect(() => {
    gone.current = false
    return () => {
      gone.current = true
      endTurn.current?.()
      setPlaybackAudio(owner, false)
    }
  }, [owner])

  function enter(next: Phase) {
    setPhase(next)
    setPlaybackAudio(owner, next === 'playing')
    if (next === 'playing') {
      void stopPlayback()
      endTurn.current ??= soundAlone(() => film.current?.pause())
    } else if (next !== 'loading') {
      endTurn.current?.()
      endTurn.current = null
    }
  }
  async function recover() {
    const { links } = trouble.current
    if (gone.current) return
    if (links >= MOST_LINKS) return enter('failed')
    trouble.current = { links: links + 1, at: time }
    enter('loading')
    const fresh = await refreshFileUrl(uri).catch(() => undefined)
    if (gone.current) return
    if (fresh === undefined) return enter('failed')
    if (fresh && fresh !== address) setAddress(fresh)
    else film.current!.load()
  }
  const isOver = duration > 0 && duration - time < AT_END_S
  return {
    phase,
    time,
    duration,
    isOver: phase === 'paused' && isOver,
    toggle() {
      const node = film.current!
      // Also one that loads after a jump: it plays as soon as it can.
      if (!node.paused) return node.pause()
      if (isOver) node.currentTime = 0
      playQuietly(node)
    },
    seek(seconds: number) {
      setTime(seconds)
      film.current!.currentTime = seconds
    },
    events: {
      onLoadedMetadata() {
        const node = film.current!
        if (Number.isFinite(node.duration)) setDuration(node.duration)
        if (trouble.current.at) node.currentTime = trouble.current.at
        playQuietly(node)
      },
      onDurationChange() {
        const { duration } = film.current!
        if (Number.isFinite(duration)) setDuration(duration)
      },
      onTimeUpdate() {
        const { currentTime } = film.current!
        if (!film.current!.error && currentTime) setTime(currentTime)
        if (currentTime > trouble.current.at + GOES_ON_S) trouble.current = { links: 0, at: 0 }
      },
      onPlaying: () => enter('playing'),
      onPause: () => enter('paused'),
      onCanPlay: () => setPhase(now => (now === 'loading' && film.current!.paused ? 'paused' : now)),
      onWaiting: () => enter('loading'),
      onError: () => void recover(),
    },
  }
}
