/*
 * Plays one GIF as a looping video that starts muted, and reports once per source whether it seems
 * to have sound. Turning it loud takes the audio focus and rewinds the film; turning it quiet or
 * unmounting gives the focus back. The film gets its drawn style at the first `playing` event.
 */
import { useEffect, useRef, useState } from 'react'
import { playbackOwner, setPlaybackAudio } from '@/lib/audio/focus'
import { later } from '@/lib/timers'
import { playQuietly, useFilmSource } from '@/ui/films/use-film'
import css from './films.module.css'

const HEARD_AFTER_MS = 1500

/** What browsers tell of a film's sound, each in its own way. */
type Heard = HTMLVideoElement & {
  webkitAudioDecodedByteCount?: number
  mozHasAudio?: boolean
  audioTracks?: { length: number }
}

/**
 * The counter is zero until some sound has been decoded, hence the wait before asking.
 */
const hasAudio = ({ webkitAudioDecodedByteCount, mozHasAudio, audioTracks }: Heard) =>
  Boolean(webkitAudioDecodedByteCount || mozHasAudio || audioTracks?.length)

type ClipProps = { source: string; isLoud: boolean; onError: () => void; onSound: () => void }

/** A GIF while it plays. */
export function Clip({ source, isLoud, onError, onSound }: ClipProps) {
  const film = useRef<HTMLVideoElement>(null)
  const [drawn, draw] = useState(false)
  useFilmSource(film, source)
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked once a clip
  useEffect(() => later(HEARD_AFTER_MS, () => film.current && hasAudio(film.current) && onSound()), [source])
  useEffect(() => {
    const node = film.current!
    node.muted = !isLoud
    if (!isLoud) return
    const owner = playbackOwner('video')
    setPlaybackAudio(owner, true)
    node.currentTime = 0
    playQuietly(node)
    // Runs before the next change of `isLoud` and on unmount, so the focus isn't kept by a silent
    // clip.
    return () => setPlaybackAudio(owner, false)
  }, [isLoud])
  return (
    <video
      ref={film}
      className={`${css.clip} ${drawn ? css.drawn : ''}`}
      muted
      loop
      autoPlay
      playsInline
      onPlaying={() => draw(true)}
      onError={onError}
    />
  )
}
