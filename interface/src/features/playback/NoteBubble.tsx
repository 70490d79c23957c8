/*
 * Draws a video note in a message, and hosts the playing film while this note is the current one.
 * At rest it shows the poster, the length and a play sign; once current, `Film` claims the picture
 * through `showFilm` and `SeekStrip` lets the person move through it. Uploading and unplayable
 * notes get a cover. The press itself is left to `onPlay`.
 */
import { useLayoutEffect, useRef, useState } from 'react'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { useStore } from '@/lib/store'
import { useFocused } from '@/router/router'
import { Icon } from '@/ui/kit/Icon'
import { Picture } from '@/ui/kit/Picture'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import { noteSide } from '@/ui/message/bubble-sizes'
import type { MediaProps } from '@/ui/message/kinds'
import { showFilm } from './film'
import css from './playback.module.css'
import { playback, playbackClock, unplayable } from './playing'
import { useScrub } from './useScrub'

/** With less of it in view the tile shows it. */
const SEEN_FROM = 0.25

/** Whether enough of it is in view; at first it counts as seen, since it was just pressed. */
function useSeen(place: { readonly current: HTMLElement | null }) {
  const [seen, see] = useState(true)
  useLayoutEffect(() => {
    // It reports when the visible share crosses the threshold, and several crossings can come in
    // one call. Only the last entry tells how things stand now.
    const observer = new IntersectionObserver(
      entries => see(entries.at(-1)!.intersectionRatio >= SEEN_FROM),
      { threshold: SEEN_FROM },
    )
    observer.observe(place.current!)
    return () => observer.disconnect()
  }, [place])
  return seen
}

function Film() {
  const place = useRef<HTMLDivElement>(null)
  const seen = useSeen(place)
  const focused = useFocused()
  // The film is claimed only while the bubble is in view and its screen is focused. What
  // `showFilm` returns becomes the effect's cleanup, so it runs when either ends or the bubble
  // goes. As a layout effect this happens before the browser paints.
  useLayoutEffect(() => (seen && focused ? showFilm('bubble', place.current!) : undefined), [seen, focused])
  return <div ref={place} />
}

function SeekStrip() {
  const { chat } = useI18n().text
  const { position, duration } = useStore(playbackClock)
  const { share, area } = useScrub({ label: chat.videoNote, position, duration })
  // A share from `useScrub` goes before the clock, so the strip follows the hand while it is held.
  // Otherwise 15 of 60 seconds gives 0.25, drawn as 25%; an unknown duration gives 0.
  const heard = share ?? (duration > 0 ? Math.min(1, position / duration) : 0)
  return (
    <div className={css.strip} data-held={share === undefined ? undefined : ''} {...area}>
      <span style={{ width: `${100 * heard}%` }} />
    </div>
  )
}

export function NoteBubble({ message, first, sizes, onPlay, onCancelUpload }: MediaProps) {
  // A message without progress counts as fully uploaded.
  const { id, uploadProgress = 1, status } = message
  const { text, fill } = useI18n()
  const { chat } = text
  const { callDuration } = useFormat()
  // Null means that another note, or none, is current. `playing` is asked first, so it wins if
  // `loading` is set as well.
  const state = useStore(playback, ({ current, playing, loading }) => {
    if (current?.id !== id) return null
    return playing ? 'playing' : loading ? 'loading' : 'paused'
  })
  const broken = useStore(unplayable, ids => ids.has(id))
  const uploading = uploadProgress < 1
  // A paused note doesn't rest: it keeps its film and strip, and the poster and length stay away.
  // While it loads, the poster lies with the film until there is something to see.
  const rests = state === null
  const side = noteSide(sizes)
  return (
    <div className={css.note} style={{ width: side, height: side }}>
      {!rests && <Film />}
      {(rests || state === 'loading') && first.posterUrl && (
        <Picture className={css.poster} src={first.posterUrl} />
      )}
      <Pressable
        className={css.whole}
        accessibilityLabel={chat.videoNote}
        disabled={uploading || status === 'pending' || !onPlay}
        onPress={onPlay}
      >
        {state !== 'playing' && !uploading && !broken && (
          <span className={css.sign}>
            {state === 'loading' ? (
              <Spinner size={26} />
            ) : (
              <Icon className={css.playSign} name="play" size={26} />
            )}
          </span>
        )}
      </Pressable>
      {rests && !uploading && first.durationMs ? (
        <span className={css.chip}>{callDuration(Math.round(first.durationMs / 1000))}</span>
      ) : null}
      {!rests && <SeekStrip />}
      {uploading && (
        <div className={css.cover}>
          <Spinner size={26} />
          {fill(chat.uploading, { percent: Math.round(100 * uploadProgress) })}
          {onCancelUpload && (
            <Pressable className={css.end} accessibilityLabel={chat.cancelUpload} onPress={onCancelUpload}>
              <Icon name="close" size={20} color="#fff" />
            </Pressable>
          )}
        </div>
      )}
      {broken && rests && (
        <div className={css.cover} style={{ pointerEvents: 'none' }}>
          {chat.videoUnavailable}
        </div>
      )}
    </div>
  )
}
