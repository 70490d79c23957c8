/*
 * Shows a GIF in a message as a poster, with a playing clip over it while it is in view and has
 * one of the limited turns. Two stores are shared by all bubbles: which one is loud, so that there
 * is one at most, and which films turned out to have sound. A press repairs a broken film, then
 * switches the sound or starts and stops the play, depending on what is known of the film. The
 * address is looked up first, and nothing plays until it is there.
 */
import { useEffect, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { callAudioBusy, recordingAudioBusy, useRecordingAudio } from '@/lib/audio/focus'
import { liveFileUrl, refreshFileUrl } from '@/lib/backend/files'
import { haptics } from '@/lib/haptics'
import type { Attachment } from '@/lib/messenger/records/message'
import { createStore, useStore } from '@/lib/store'
import { whenAnswered } from '@/lib/timers'
import { showToast } from '@/lib/toast'
import { useAppearance } from '@/theme/appearance'
import { Icon } from '@/ui/kit/Icon'
import { useUncovered } from '@/ui/kit/modal-stack'
import { useOutOfSight } from '@/ui/kit/out-of-sight'
import { Picture } from '@/ui/kit/Picture'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import { Clip } from './Clip'
import css from './films.module.css'
import { keyOfRestart, usePlayingTurn } from './playing-board'
import { Uploading } from './Uploading'

/** The one that is heard. */
const loud = createStore<string | null>(null)
/** Those that turned out to have sound. */
const sounding = createStore<ReadonlySet<string>>(new Set())

type Props = {
  id: string
  /** The message's time: the newest play. "~" where there is none. */
  createdAt: string
  video: Attachment
  size: { width: number; height: number }
  progress?: number
  onCancel?: () => void
  /** When it is known already. */
  hasSound?: boolean
}

/** Plays without end and without a sound, like a picture. */
export function GifBubble({ id, createdAt, video, size, progress = 1, onCancel, hasSound }: Props) {
  const { chat, stickerSound } = useI18n().text
  const { gifAutoplay } = useAppearance()
  const frame = useRef<HTMLDivElement>(null)
  const inView = useInView(frame)
  const outOfSight = useOutOfSight()
  const [started, start] = useState(false)
  const [restart, setRestart] = useState<string | null>(null)
  const { source, broken, fail, mend } = useSource(video.url)
  // A GIF without an address, or with a broken one, must not want a turn: it would keep another
  // from playing.
  const wants = inView && !outOfSight && source !== null && !broken && (gifAutoplay || started)
  // A restart key begins with "~" and so sorts after a time that begins with a digit: a pressed
  // GIF goes before newer messages.
  const turn = usePlayingTurn(id, wants ? (restart ?? createdAt) : null)
  // While a recording runs nothing plays, but the turn is kept, so the same GIFs go on afterwards.
  const playing = useRecordingAudio() ? false : turn
  // Keyed by the file, not the message: once one bubble has heard sound, others with the same GIF
  // show the button too.
  const sound = video.objectId ?? video.url
  const sounds = useStore(sounding, all => all.has(sound)) || hasSound === true
  const isLoud = useStore(loud, now => now === id)
  const uncovered = useUncovered()
  const uploading = progress < 1
  // Reads `loud` without depending on it: `toggleSound` may set it before the turn has come, and
  // that choice must last until `playing` turns true.
  useEffect(() => {
    if (!(playing && uncovered) && loud.get() === id) loud.set(null)
  }, [id, playing, uncovered])
  useEffect(
    () => () => {
      // Another bubble may be the loud one by now; its sound is left alone.
      if (loud.get() === id) loud.set(null)
    },
    [id],
  )

  function toFront() {
    start(true)
    setRestart(keyOfRestart())
  }
  function toggleSound() {
    if (isLoud) return loud.set(null)
    if (callAudioBusy() || recordingAudioBusy()) return showToast({ text: stickerSound.busy })
    haptics.select()
    // The loud one has to be playing, so it asks for a turn as the newest.
    toFront()
    loud.set(id)
  }
  function press() {
    if (broken) mend()
    if (sounds && !uploading) toggleSound()
    else if (!gifAutoplay && playing) start(false)
    else toFront()
  }
  return (
    <div ref={frame} className={css.video} style={size}>
      <Pressable className={css.open} accessibilityLabel={chat.gif} onPress={press}>
        <Poster key={video.posterUrl} video={video} />
        {playing && source && (
          <Clip
            source={source}
            isLoud={isLoud}
            onError={fail}
            onSound={() => sounding.set(new Set([...sounding.get(), sound]))}
          />
        )}
        {!playing && !uploading && (
          <span className={css.play}>
            {source ? <Icon name={broken ? 'refresh' : 'play'} size={24} /> : <Spinner />}
          </span>
        )}
        <span className={css.chip}>{chat.gif}</span>
      </Pressable>
      {playing && sounds && !uploading && (
        <Pressable
          className={css.corner}
          accessibilityLabel={isLoud ? stickerSound.gifSoundOff : stickerSound.gifSoundOn}
          hitSlop={6}
          onPress={toggleSound}
        >
          <Icon name={isLoud ? 'volume-high' : 'volume-mute'} size={16} />
        </Pressable>
      )}
      {uploading && <Uploading progress={progress} onCancel={onCancel} />}
    </div>
  )
}

/** Without a line the browser would draw a broken picture. What the panel has shown is still there. */
function Poster({ video: { posterUrl, previewUrl } }: { video: Attachment }) {
  const [missed, miss] = useState(0)
  // Absent addresses are dropped first, so index 0 is the preview where there is no poster. Past
  // the last one `src` is undefined and nothing is drawn.
  const src = [posterUrl, previewUrl].filter(Boolean)[missed]
  return src && <Picture className={css.poster} src={src} onError={() => miss(missed + 1)} />
}

/** Its address as it works now; null while that is looked up. */
function useSource(url: string) {
  const [source, setSource] = useState<string | null>(null)
  // By its address: one's own GIF has another one once the server has told it.
  const [broken, setBroken] = useState<string>()
  const [tries, setTries] = useState(0)
  useEffect(() => {
    // The first look-up may use the address at hand; after `mend` a fresh one is asked for.
    const ask = tries ? refreshFileUrl : liveFileUrl
    return whenAnswered(
      ask(url),
      live => setSource(live ?? url),
      () => setSource(url),
    )
  }, [url, tries])
  return {
    source,
    broken: source !== null && source === broken,
    fail: () => setBroken(source ?? undefined),
    mend() {
      // Forgotten first, because the new look-up may give the same address, which would count as
      // broken at once. The null source shows the spinner meanwhile.
      setBroken(undefined)
      setSource(null)
      setTries(n => n + 1)
    },
  }
}

function useInView(element: { current: HTMLElement | null }) {
  const [seen, see] = useState(false)
  useEffect(() => {
    // Several changes can come in one call; the last is how it stands now.
    const observer = new IntersectionObserver(entries => see(entries.at(-1)!.isIntersecting))
    observer.observe(element.current!)
    return () => observer.disconnect()
  }, [element])
  return seen
}
