import { type PointerEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { later } from '@/lib/timers'
import { AppModal } from '@/ui/kit/AppModal'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import { usePlayer } from './use-player'
import css from './VideoViewer.module.css'

export type Film = {
  uri: string
  /** Absent in a protected chat. */
  onSave?: () => void
  onShowInChat?: () => void
}

type Props = { film: Film | null; onClose: () => void }

/** A film over the whole window. */
export function VideoViewer({ film, onClose }: Props) {
  const { chat } = useI18n().text
  return (
    <AppModal
      visible={film !== null}
      transparent
      animationType="fade"
      accessibilityLabel={chat.videoTitle}
      onRequestClose={onClose}
    >
      {film && <Viewer {...film} onClose={onClose} />}
    </AppModal>
  )
}

const RATES = [1, 1.5, 2]
const CONTROLS_MS = 3000

function Viewer({ uri, onSave, onShowInChat, onClose }: Film & { onClose: () => void }) {
  const { chat } = useI18n().text
  const film = useRef<HTMLVideoElement>(null)
  const button = useRef<HTMLElement>(null)
  const player = usePlayer(film, uri)
  const { phase } = player
  const [scrub, setScrub] = useState<number | null>(null)
  const [rate, setRate] = useState(1)
  const controls = useControls(phase === 'playing' && scrub === null)
  const swipe = useSwipeDown(onClose, controls.toggle)
  useLayoutEffect(() => button.current!.focus(), [])

  function nextRate() {
    const next = RATES[(RATES.indexOf(rate) + 1) % RATES.length]!
    setRate(next)
    // A new link loads with the default one.
    Object.assign(film.current!, { defaultPlaybackRate: next, playbackRate: next })
  }
  const playing = phase === 'playing'
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: whatever one does brings the controls back
    <div
      className={`${css.layer} ${controls.shown ? '' : css.bare}`}
      onPointerMove={event => event.pointerType === 'mouse' && controls.show()}
      onKeyDown={controls.show}
      {...swipe.layer}
    >
      <video ref={film} className={css.film} playsInline {...player.events} />
      <div className={css.touch} {...swipe.touch} />
      <div className={css.top}>
        <Pressable className={css.round} accessibilityLabel={chat.videoClose} onPress={onClose}>
          <Icon name="close" size={22} />
        </Pressable>
        <span className={css.tools}>
          <Rate rate={rate} onPress={nextRate} />
          {onSave && (
            <Pressable className={css.round} accessibilityLabel={chat.saveVideo} onPress={onSave}>
              <Icon name="download-outline" size={22} />
            </Pressable>
          )}
          {onShowInChat && (
            <Pressable
              className={css.round}
              accessibilityLabel={chat.showInChat}
              onPress={() => {
                onClose()
                onShowInChat()
              }}
            >
              <Icon name="chatbubble-outline" size={22} />
            </Pressable>
          )}
        </span>
      </div>
      {phase === 'failed' ? (
        <p className={css.failed} role="alert">
          <Icon name="alert-circle-outline" size={40} />
          {chat.videoUnavailable}
        </p>
      ) : (
        <Pressable
          ref={button}
          className={`${css.play} ${phase === 'loading' ? css.loading : ''}`}
          accessibilityLabel={playing ? chat.pauseVideo : chat.playVideo}
          onPress={() => {
            controls.show()
            player.toggle()
          }}
        >
          {phase === 'loading' ? (
            <Spinner size={36} />
          ) : (
            <Icon name={playing ? 'pause' : player.isOver ? 'refresh' : 'play'} size={36} />
          )}
        </Pressable>
      )}
      <Track player={player} scrub={scrub} onScrub={setScrub} />
    </div>
  )
}

function Rate({ rate, onPress }: { rate: number; onPress: () => void }) {
  const { locale } = useI18n()
  return (
    <Pressable className={css.rate} onPress={onPress}>
      {rate.toLocaleString(locale)}×
    </Pressable>
  )
}

/** They go away by themselves while the film runs. */
function useControls(leaves: boolean) {
  const [shown, setShown] = useState(true)
  const [asked, ask] = useState(0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: whoever asks for them has them for the whole time again
  useEffect(
    () => (shown && leaves ? later(CONTROLS_MS, () => setShown(false)) : undefined),
    [shown, leaves, asked],
  )
  return {
    shown,
    show() {
      setShown(true)
      ask(n => n + 1)
    },
    toggle: () => setShown(!shown),
  }
}

type TrackProps = {
  player: ReturnType<typeof usePlayer>
  /** Where the finger is, as a part of the film. */
  scrub: number | null
  onScrub: (part: number | null) => void
}

function Track({ player: { time, duration, seek }, scrub, onScrub }: TrackProps) {
  const { callDuration } = useFormat()
  const { chat } = useI18n().text
  const part = scrub ?? (duration ? time / duration : 0)
  const written = (seconds: number) => callDuration(Math.max(0, Math.floor(seconds)))
  const held = useRef(false)
  const release = () => {
    held.current = false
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
        style={{ '--part': `${part * 100}%` } as React.CSSProperties}
        onPointerDown={() => {
          held.current = true
        }}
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

const TAP_PX = 6
const CLOSES_PX = 120
/** In pixels a millisecond. */
const CLOSES_SPEED = 1.2
const GONE_PX = 900
const SLIDE_MS = 180
const FAINT_AT_PX = 400

/** The film follows a finger downwards, and closes when that went far or fast enough. */
function useSwipeDown(onClose: () => void, onTap: () => void) {
  const start = useRef<{ x: number; y: number } | null>(null)
  const last = useRef({ y: 0, at: 0, speed: 0 })
  const [down, setDown] = useState(0)
  const [slides, slide] = useState(false)
  const [closing, close] = useState(false)
  // biome-ignore lint/correctness/useExhaustiveDependencies: it closes once
  useEffect(() => (closing ? later(SLIDE_MS, onClose) : undefined), [closing])

  function end({ clientX, clientY }: PointerEvent) {
    const from = start.current
    start.current = null
    if (!from) return
    const [x, y] = [clientX - from.x, clientY - from.y]
    slide(true)
    if (Math.abs(x) < TAP_PX && Math.abs(y) < TAP_PX) onTap()
    const leaves = y > CLOSES_PX || (y > TAP_PX && last.current.speed > CLOSES_SPEED)
    setDown(leaves ? GONE_PX : 0)
    close(leaves)
  }
  return {
    layer: {
      style: {
        '--down': `${down}px`,
        opacity: 1 - 0.8 * Math.min(1, down / FAINT_AT_PX),
        transition: slides ? `opacity ${SLIDE_MS}ms` : undefined,
      } as React.CSSProperties,
      'data-slides': slides || undefined,
    },
    touch: {
      onPointerDown(event: PointerEvent) {
        if (event.button !== 0 || closing) return
        event.currentTarget.setPointerCapture(event.pointerId)
        start.current = { x: event.clientX, y: event.clientY }
        last.current = { y: event.clientY, at: event.timeStamp, speed: 0 }
        slide(false)
      },
      onPointerMove({ clientY, timeStamp }: PointerEvent) {
        if (!start.current) return
        const passed = timeStamp - last.current.at
        if (passed > 0)
          last.current = { y: clientY, at: timeStamp, speed: (clientY - last.current.y) / passed }
        const y = clientY - start.current.y
        setDown(y > TAP_PX ? y : 0)
      },
      onPointerUp: end,
      onPointerCancel() {
        start.current = null
        slide(true)
        setDown(0)
      },
    },
  }
}
