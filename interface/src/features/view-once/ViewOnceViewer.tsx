import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { stopPlayback } from '@/features/playback/entry'
import { useI18n } from '@/i18n/i18n'
import { playbackOwner, setPlaybackAudio } from '@/lib/audio/focus'
import { createPlayer } from '@/lib/audio/player'
import { titleBarInset } from '@/lib/desktop/desktop'
import { useStore } from '@/lib/store'
import { every } from '@/lib/timers'
import { useBody } from '@/ui/chat/chat-body'
import { AppModal } from '@/ui/kit/AppModal'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import { failToShow, type Look, lastsUntilClosed, lookAway, lookIn, shows } from './looking'
import css from './view-once.module.css'

const TICK_MS = 250

/** What can be seen once, over the whole window, until its time is over or the person looks away. */
export function ViewOnceViewer() {
  const { vanish } = useI18n().text
  const body = useBody()
  const look = useStore(lookIn(body))
  const isOpen = look !== null
  useLayoutEffect(() => (isOpen ? body.open('viewOnce', () => lookAway(body)) : undefined), [body, isOpen])
  useEffect(() => () => lookAway(body), [body])
  return (
    <AppModal visible={isOpen} accessibilityLabel={vanish.viewOnce} onRequestClose={() => lookAway(body)}>
      {look && <Media look={look} />}
    </AppModal>
  )
}

function Media({ look }: { look: Look }) {
  const { common } = useI18n().text
  const body = useBody()
  const { address, kind, endsAt } = look
  const what = { onShown: () => shows(body), onFailed: () => failToShow(body) }
  return (
    <Pressable className={css.viewer} accessibilityLabel={common.done} onPress={() => lookAway(body)}>
      {address &&
        (kind === 'video' ? <Film address={address} {...what} /> : <Photo address={address} {...what} />)}
      {endsAt === null ? <Spinner size={36} /> : <Left look={look} endsAt={endsAt} />}
      <span className={css.close} style={{ marginTop: titleBarInset() }}>
        <Icon name="close" size={26} />
      </span>
    </Pressable>
  )
}

type MediaProps = { address: string; onShown: () => void; onFailed: () => void }

const Photo = ({ address, onShown, onFailed }: MediaProps) => (
  <img className={css.media} src={address} alt="" onLoad={onShown} onError={onFailed} />
)

/** Plays once, with nothing to press. */
function Film({ address, onShown, onFailed }: MediaProps) {
  const film = useRef<HTMLVideoElement>(null)
  useEffect(() => {
    const player = createPlayer(address, film.current!)
    const owner = playbackOwner('video')
    setPlaybackAudio(owner, true)
    void stopPlayback()
    void player.play()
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

function Left({ look, endsAt }: { look: Look; endsAt: number }) {
  const { text, fill } = useI18n()
  const body = useBody()
  const secondsLeft = () => Math.max(0, Math.ceil((endsAt - performance.now()) / 1000))
  const [left, setLeft] = useState(secondsLeft)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the time is read anew at each turn
  useEffect(() => every(TICK_MS, () => setLeft(secondsLeft())), [endsAt])
  useEffect(() => {
    if (!left) lookAway(body)
  }, [body, left])
  const stays = lastsUntilClosed(look)
  return (
    <span className={css.left} style={{ marginTop: titleBarInset() }}>
      <Icon name={stays ? 'eye-outline' : 'timer-outline'} size={18} />
      {stays ? text.vanish.viewOnceUntilClosed : fill(text.vanish.viewOnceLeft, { count: left })}
    </span>
  )
}
