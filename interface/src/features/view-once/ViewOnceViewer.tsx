/*
 * Shows one look in a modal and reports back through callbacks, while the look itself belongs to
 * the caller. Until there is an address only the spinner shows; then Photo or Film gets it and
 * calls onShown once the picture has loaded or the film is playing. The caller answers with an
 * endsAt, at which Left takes the place of the spinner and counts down to onClose. A press on the
 * screen closes it too.
 */
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { stopPlayback } from '@/features/playback/entry'
import { useI18n } from '@/i18n/i18n'
import { playbackOwner, setPlaybackAudio } from '@/lib/audio/focus'
import { createPlayer } from '@/lib/audio/player'
import { titleBarInset } from '@/lib/desktop/desktop'
import { every } from '@/lib/timers'
import { useRestInTray } from '@/ui/films/use-film'
import { AppModal } from '@/ui/kit/AppModal'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import { type Look, lastsUntilClosed } from './looking'
import css from './view-once.module.css'

/**
 * Shorter than a second, so that the number shown lags behind the clock by about a quarter of a
 * second at most.
 */
const TICK_MS = 250

type Props = {
  look: Look | null
  onShown: () => void
  onFailed: () => void
  onClose: () => void
}

/** What can be seen once, over the whole window, until its time is over or the person looks away. */
export function ViewOnceViewer({ look, ...on }: Props) {
  const { vanish } = useI18n().text
  return (
    <AppModal visible={look !== null} accessibilityLabel={vanish.viewOnce} onRequestClose={on.onClose}>
      {look && <Media {...on} look={look} />}
    </AppModal>
  )
}

function Media({ look, onClose, ...on }: Props & { look: Look }) {
  const { common } = useI18n().text
  const { address, kind, endsAt } = look
  const screen = useRef<HTMLElement>(null)
  useLayoutEffect(() => screen.current!.focus(), [])
  return (
    <Pressable ref={screen} className={css.viewer} accessibilityLabel={common.done} onPress={onClose}>
      {address &&
        (kind === 'video' ? <Film address={address} {...on} /> : <Photo address={address} {...on} />)}
      {endsAt === null ? <Spinner size={36} /> : <Left look={look} endsAt={endsAt} onOver={onClose} />}
      <span className={css.close} style={{ marginTop: titleBarInset() }}>
        <Icon name="close" size={26} />
      </span>
    </Pressable>
  )
}

type MediaProps = Pick<Props, 'onShown' | 'onFailed'> & { address: string }

const Photo = ({ address, onShown, onFailed }: MediaProps) => (
  <img className={css.media} src={address} alt="" onLoad={onShown} onError={onFailed} />
)

/** Plays once, with nothing to press. */
function Film({ address, onShown, onFailed }: MediaProps) {
  const film = useRef<HTMLVideoElement>(null)
  useRestInTray(film)
  useEffect(() => {
    const player = createPlayer(address, film.current!)
    const owner = playbackOwner('video')
    setPlaybackAudio(owner, true)
    void stopPlayback()
    void player.play()
    // Runs when the film goes or its address changes: without it the audio would stay claimed and
    // the player unreleased.
    return () => {
      setPlaybackAudio(owner, false)
      player.release()
    }
  }, [address])
  return (
    // biome-ignore lint/a11y/useMediaCaption: nobody has written down what is said in it
    <video
      ref={film}
      className={css.media}
      playsInline
      disablePictureInPicture
      onPlaying={onShown}
      onError={onFailed}
    />
  )
}

function Left({ look, endsAt, onOver }: { look: Look; endsAt: number; onOver: () => void }) {
  const { text, fill } = useI18n()
  // Calls the newest onOver without making it a dependency, so a parent that passes a new function
  // doesn't start the effect again.
  const over = useEffectEvent(onOver)
  // Rounded up, so 0 comes only when the time is really over: 2100 ms left reads 3, 100 ms reads
  // 1. endsAt must be on the clock of performance.now(), as set in shows.
  const secondsLeft = () => Math.max(0, Math.ceil((endsAt - performance.now()) / 1000))
  const [left, setLeft] = useState(secondsLeft)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the time is read anew at each turn
  useEffect(() => every(TICK_MS, () => setLeft(secondsLeft())), [endsAt])
  // Also runs on mounting, so a look whose end has already passed closes at once.
  useEffect(() => {
    if (!left) over()
  }, [left])
  // Changes only the icon and the words. The countdown runs on unseen and still closes such a
  // look, whose lastsMs is above 60 000 and at most 300 000.
  const stays = lastsUntilClosed(look)
  return (
    <span className={css.left} style={{ marginTop: titleBarInset() }}>
      <Icon name={stays ? 'eye-outline' : 'timer-outline'} size={18} />
      {stays ? text.vanish.viewOnceUntilClosed : fill(text.vanish.viewOnceLeft, { count: left })}
    </span>
  )
}
