import { useState } from 'react'
import css from './AvatarVideo.module.css'

type Props = {
  uri: string
  /** Cut to a circle. */
  round?: boolean
  fit?: 'cover' | 'contain'
}

/** Plays silently over the picture that it lies on, from its first frame on. */
export function AvatarVideo({ uri, round, fit = 'cover' }: Props) {
  const [drawn, draw] = useState<string>()
  const look = [css.video, round && css.round, fit === 'contain' && css.whole, drawn === uri && css.drawn]
  return (
    <video
      key={uri}
      className={look.filter(Boolean).join(' ')}
      src={uri}
      muted
      loop
      autoPlay
      playsInline
      aria-hidden
      onPlaying={() => draw(uri)}
    />
  )
}
