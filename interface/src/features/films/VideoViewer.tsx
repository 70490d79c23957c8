/*
 * Plays one film in a modal, with controls for closing, speed, saving, finding the message and
 * moving through the film. `VideoViewer` mounts the inner `Viewer` only while there is a film, so
 * speed and scrubbing start anew each time it opens. `usePlayer` drives the video element and
 * tells its phase; that phase decides which button is drawn and whether the controls may hide.
 * Keys, the mouse and presses on the play button bring the controls back and restart their time.
 */
import { type KeyboardEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import type { MessageView } from '@/lib/messenger/records/message'
import { later } from '@/lib/timers'
import { AppModal } from '@/ui/kit/AppModal'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import { Track } from './Track'
import { usePlayer } from './use-player'
import { useSwipeDown } from './use-swipe-down'
import css from './VideoViewer.module.css'

export type Film = {
  uri: string
  /** Of an open chat: it closes with it. */
  message?: MessageView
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
/** In seconds. */
const STEPS: Record<string, number> = { ArrowLeft: -5, ArrowDown: -5, ArrowRight: 5, ArrowUp: 5 }

function Viewer({ uri, onSave, onShowInChat, onClose }: Film & { onClose: () => void }) {
  const { chat } = useI18n().text
  const film = useRef<HTMLVideoElement>(null)
  const button = useRef<HTMLElement>(null)
  const player = usePlayer(film, uri)
  const { phase } = player
  const [scrub, setScrub] = useState<number | null>(null)
  const [rate, setRate] = useState(1)
  // While paused, loading, failed or being scrubbed, the film doesn't let the controls leave by
  // themselves.
  const controls = useControls(phase === 'playing' && scrub === null)
  const swipe = useSwipeDown(onClose, controls.toggle)
  const exit = useRef<HTMLElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: what can't be played has no button for it
  useLayoutEffect(() => (button.current ?? exit.current)!.focus(), [phase === 'failed'])

  function nextRate() {
    // Goes round: 1, 1.5, 2, and from index 2 back to (2 + 1) % 3 = 0, which is 1 again.
    const next = RATES[(RATES.indexOf(rate) + 1) % RATES.length]!
    setRate(next)
    // A new link loads with the default one.
    Object.assign(film.current!, { defaultPlaybackRate: next, playbackRate: next })
  }
  function onKeyDown(event: KeyboardEvent<HTMLElement>) {
    // Before the checks below, so that any key shows the controls, even one that is not handled
    // here.
    controls.show()
    const { key, target } = event
    // With these they are the browser's: Back, or the next window.
    if (event.altKey || event.ctrlKey || event.metaKey) return
    const step = STEPS[key]
    // Space does nothing on the slider by itself, so there it pauses. On a button it must stay the
    // button's own press.
    const pauses = key === ' ' && (target as Element).matches('input')
    if (!step && !pauses) return
    // Otherwise an arrow on the slider would move it as well as seek.
    event.preventDefault()
    // Kept within the film: 3 seconds in, a step of -5 goes to 0 and not to -2.
    if (step) player.seek(Math.min(player.duration, Math.max(0, player.time + step)))
    else if (!event.repeat) player.toggle()
  }
  const playing = phase === 'playing'
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: whatever one does brings the controls back
    <div
      className={`${css.layer} ${controls.shown ? '' : css.bare}`}
      onPointerMove={event => event.pointerType === 'mouse' && controls.show()}
      onKeyDown={onKeyDown}
      {...swipe.layer}
    >
      <video ref={film} className={css.film} playsInline {...player.events} />
      <div className={css.touch} {...swipe.touch} />
      <div className={css.top}>
        <Pressable ref={exit} className={css.round} accessibilityLabel={chat.videoClose} onPress={onClose}>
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
                // The player closes first, as it lies over the chat that is about to show the
                // message.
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
          accessibilityLabel={phase === 'paused' ? chat.playVideo : chat.pauseVideo}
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
  const { locale, text } = useI18n()
  // The locale decides the decimal sign: 1.5 is written "1,5" where a comma is used.
  const written = `${rate.toLocaleString(locale)}×`
  return (
    <Pressable
      className={css.rate}
      accessibilityLabel={`${text.chat.videoSpeed} ${written}`}
      onPress={onPress}
    >
      {written}
    </Pressable>
  )
}

/** They go away by themselves while the film runs. */
function useControls(leaves: boolean) {
  const [shown, setShown] = useState(true)
  // Counts the requests. Setting `shown` to true again changes nothing, but a new count reruns the
  // effect: asked for 2 seconds after they appeared, the controls stay until 5 seconds and not 3.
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
    // Called for a tap on the film; it can hide them at once, also while paused.
    toggle: () => setShown(!shown),
  }
}
