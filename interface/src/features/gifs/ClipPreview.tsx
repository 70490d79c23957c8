/*
 * Plays the chosen piece of a probed film or GIF over and over. A GIF is drawn as a picture and
 * ignores the cut; another kind becomes a video that starts muted and is held inside the cut by
 * seeking. Its sound is on only while the person wants it and nothing is being recorded.
 */
import { useEffect, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import {
  callAudioBusy,
  playbackOwner,
  recordingAudioBusy,
  setPlaybackAudio,
  useRecordingAudio,
} from '@/lib/audio/focus'
import type { ProbedGif } from '@/lib/gifs/source'
import type { TrimWindow } from '@/lib/media/trim'
import { stopStickerSound } from '@/lib/sticker-sounds/play'
import { playQuietly, useFilmSource } from '@/ui/films/use-film'
import { Icon } from '@/ui/kit/Icon'
import { Picture } from '@/ui/kit/Picture'
import { Pressable } from '@/ui/kit/Pressable'
import css from './gifs.module.css'

/** A film may begin a little before the place that was asked for. */
const EARLY = 0.3

type Props = { gif: ProbedGif; cut: TrimWindow }

/** The chosen piece, over and over. */
export function ClipPreview({ gif: { kind, source, width, height }, cut }: Props) {
  // A missing or zero size gives 16:9. Otherwise the ratio is held between 0.6 and 1.9, so 1080 by
  // 1920 (0.5625) gets a 0.6 box.
  const aspect = width && height ? Math.min(Math.max(width / height, 0.6), 1.9) : 16 / 9
  return (
    <div className={css.clip} style={{ aspectRatio: aspect }}>
      {kind === 'gif' ? <Picture src={source.uri} /> : <Film address={source.uri} cut={cut} />}
    </div>
  )
}

function Film({ address, cut: { start, length } }: { address: string; cut: TrimWindow }) {
  const { stickerSound } = useI18n().text
  const film = useRef<HTMLVideoElement>(null)
  const [wanted, want] = useState(false)
  // The hook stands before `wanted` so that it runs on each render; swapped, `&&` would skip it
  // while the sound is off and break the order of hooks.
  const isLoud = !useRecordingAudio() && wanted
  useFilmSource(film, address)
  const toStart = () => {
    film.current!.currentTime = start
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: it jumps when the piece moves
  useEffect(toStart, [start])
  // The cleanup gives the audio back under the same owner, both when the sound goes off and when
  // the film is taken down.
  useEffect(() => {
    film.current!.muted = !isLoud
    if (!isLoud) return
    stopStickerSound()
    const owner = playbackOwner('video')
    setPlaybackAudio(owner, true)
    return () => setPlaybackAudio(owner, false)
  }, [isLoud])
  return (
    <>
      <video
        ref={film}
        muted
        loop
        autoPlay
        playsInline
        onLoadedMetadata={toStart}
        onCanPlay={({ currentTarget }) => playQuietly(currentTarget)}
        onTimeUpdate={({ currentTarget: { currentTime } }) => {
          // `loop` restarts at the end of the film, not of the piece. With start 4 and length 3 it
          // jumps back after 7 s or before 3.7 s; without that slack, a seek landing slightly
          // early would cause another one.
          if (currentTime > start + length || currentTime < start - EARLY) toStart()
        }}
      />
      <Pressable
        className={css.loud}
        accessibilityLabel={wanted ? stickerSound.gifSoundOff : stickerSound.gifSoundOn}
        onPress={() => want(!wanted && !callAudioBusy() && !recordingAudioBusy())}
      >
        <Icon name={isLoud ? 'volume-high' : 'volume-mute'} size={18} />
      </Pressable>
    </>
  )
}
