/*
 * Draws the time, a slider and the length of a film. While the pointer holds the slider, its place
 * goes to the parent as `scrub` and the film stays where it is; letting go seeks once and clears
 * `scrub`. Changes without a pointer, as from the keyboard, seek at once.
 */
import { type CSSProperties, useRef } from 'react'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import type { usePlayer } from './use-player'
import css from './VideoViewer.module.css'

type TrackProps = {
  player: ReturnType<typeof usePlayer>
  /** Where the finger is, as a part of the film. */
  scrub: number | null
  onScrub: (part: number | null) => void
}

/** How far the film is, and the way to another place in it. */
export function Track({ player: { time, duration, seek }, scrub, onScrub }: TrackProps) {
  const { callDuration } = useFormat()
  const { chat } = useI18n().text
  // Until the length is known it is 0, and dividing by it would give NaN.
  const part = scrub ?? (duration ? time / duration : 0)
  const written = (seconds: number) => callDuration(Math.max(0, Math.floor(seconds)))
  const held = useRef(false)
  const release = () => {
    held.current = false
    // A scrub of 0.5 in a film of 120 seconds seeks to 60. A press that moved nothing left `scrub`
    // null and seeks nowhere.
    if (scrub !== null && duration) seek(scrub * duration)
    onScrub(null)
  }
  return (
    <div className={css.bottom}>
      <span>{written(part * duration)}</span>
      <input
        className={css.track}
        type="range"
        min={0}
        max={1}
        step="any"
        value={part}
        aria-label={chat.videoTitle}
        aria-valuetext={written(part * duration)}
        style={{ '--part': `${part * 100}%` } as CSSProperties}
        onPointerDown={({ button }) => {
          // Only the main button drags.
          held.current = button === 0
        }}
        onPointerMove={({ buttons }) => held.current && !buttons && release()}
        onPointerUp={release}
        onPointerCancel={release}
        onChange={({ target }) => {
          if (held.current) onScrub(Number(target.value))
          else if (duration) seek(Number(target.value) * duration)
        }}
      />
      <span>{written(duration)}</span>
    </div>
  )
}
