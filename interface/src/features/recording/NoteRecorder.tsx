/*
 * Films a short video note in a modal and ends as a clip that is sent, looked over first, or
 * thrown away. One effect opens camera and microphone and puts the running recording into `take`;
 * another ticks, turning its start time into `elapsed`. `stop` claims the recording from `take`,
 * waits for the file and either passes it to `onDone` or keeps it in `clip`. A set `clip` makes
 * `recording` false, which shuts the camera and swaps the live picture for playback. A parent can
 * end it through `ref` as the buttons do.
 */
import { type Ref, useEffect, useEffectEvent, useImperativeHandle, useRef, useState } from 'react'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { setRecordingAudio } from '@/lib/audio/focus'
import { letGo, micProblemOf, type Recorded, recordStream } from '@/lib/audio/microphone'
import { notice } from '@/lib/dialogs'
import { haptics } from '@/lib/haptics'
import { keepScreenOn } from '@/lib/keep-screen-on'
import { createSetting } from '@/lib/storage/setting'
import { useStore } from '@/lib/store'
import { every } from '@/lib/timers'
import { whileOpened } from '@/lib/while-opened'
import { AppModal } from '@/ui/kit/AppModal'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import css from './NoteRecorder.module.css'

/**
 * The first tick at or past three minutes sends the note by itself.
 */
const LONGEST_MS = 180_000
/**
 * Anything shorter is dropped without a message: 900 ms closes the recorder just as a cancel does.
 */
const SHORTEST_MS = 1000
/** Later, what was recorded with the other camera would be lost. */
const FLIPS_UNTIL_MS = 3000
const TICK_MS = 250

const facing = createSetting('velmo.note.facing', text => (text === 'back' ? 'back' : 'front'))

/**
 * `uri` is an object URL. Once `onDone` has the clip, this component no longer revokes it.
 */
export type NoteClip = { uri: string; mime: string; durationMs: number }
type End = 'send' | 'cancel' | 'review'

type Props = {
  /** The person still holds the button: there is nothing else to press. */
  held?: boolean
  onClose: () => void
  onDone: (clip: NoteClip) => void
  ref?: Ref<{ stop: (how: End) => void }>
}

const clipOf = ({ file, durationMs }: Recorded): NoteClip => ({
  uri: URL.createObjectURL(file),
  mime: file.type,
  durationMs,
})

/** Records a short video message for as long as it is shown. */
export function NoteRecorder({ held = false, onClose, onDone, ref }: Props) {
  const { chat } = useI18n().text
  const { callDuration } = useFormat()
  const view = useRef<HTMLVideoElement>(null)
  // A ref, since a second press can come before the next render and must already see it.
  const stopping = useRef(false)
  // Null until the camera has opened, and again as soon as `stop` has claimed the recording.
  const take = useRef<{ startedAt: number; stop: () => Promise<Recorded> } | null>(null)
  const [clip, setClip] = useState<NoteClip | null>(null)
  const [elapsed, setElapsed] = useState(0)
  const side = useStore(facing)
  const recording = clip === null

  // As an effect event it reads the current texts and `onClose` without making the camera effect
  // run again when they change.
  const fail = useEffectEvent((error: unknown) => {
    if (micProblemOf(error) === 'denied') notice(chat.cameraDenied, chat.cameraDeniedCopy)
    else notice(chat.videoNoteFailed)
    onClose()
  })
  // Until the camera opens there is no take, so time spent on the browser's question counts as 0.
  const tick = useEffectEvent(() => {
    const passed = take.current ? performance.now() - take.current.startedAt : 0
    setElapsed(passed)
    if (passed >= LONGEST_MS) void stop('send')
  })

  // Another camera begins anew.
  useEffect(() => {
    if (!recording) return
    const video = { facingMode: side === 'front' ? 'user' : 'environment', width: 480, height: 480 }
    const close = whileOpened(
      navigator.mediaDevices.getUserMedia({ audio: true, video }),
      letGo,
      stream => {
        view.current!.srcObject = stream
        const { stop } = recordStream(stream, 'video/mp4', { videoBitsPerSecond: 600_000 })
        // The clock starts with the recorder and is monotonic, so a changed system time doesn't
        // alter the length.
        take.current = { startedAt: performance.now(), stop }
        haptics.tap()
      },
      fail,
    )
    return () => {
      // After `stop` the take is already null and nothing is stopped twice. After a flip or an
      // unmount the recorder is stopped here and its result dropped.
      void take.current?.stop()
      take.current = null
      close()
    }
  }, [recording, side])

  // Kept apart from the camera effect because it doesn't depend on `side`: a flip leaves the audio
  // claim and the lit screen as they are.
  useEffect(() => {
    if (!recording) return
    setRecordingAudio('note', true)
    const stops = [keepScreenOn(), every(TICK_MS, () => tick())]
    return () => {
      setRecordingAudio('note', false)
      for (const stop of stops) stop()
    }
  }, [recording])

  async function stop(how: End) {
    // In review the recorder is long finished: sending passes on the same clip, and only a cancel
    // frees its URL.
    if (clip) {
      if (how === 'review') return
      if (how === 'send') return onDone(clip)
      URL.revokeObjectURL(clip.uri)
      return onClose()
    }
    // A second press would close it under the first.
    if (stopping.current) return
    stopping.current = true
    const own = take.current
    // Claimed before the wait, so that neither a tick nor the cleanup of the camera effect stops
    // the same recorder again.
    take.current = null
    const made = await own?.stop()
    stopping.current = false
    // `made` is undefined when the camera had not opened yet; then there is nothing to send and it
    // just closes.
    if (!made || how === 'cancel' || made.durationMs < SHORTEST_MS) return onClose()
    // Long enough but without a byte: this is told as a failure, because the person did record
    // something.
    if (!made.file.size) return fail(null)
    haptics.success()
    if (how === 'review') setClip(clipOf(made))
    else onDone(clipOf(made))
  }
  // Without a dependency list the handle is renewed after each render, so a parent's call sees the
  // current `clip`.
  useImperativeHandle(ref, () => ({ stop: how => void stop(how) }))

  function flip() {
    // At exactly 3000 ms a flip still goes through. The new setting changes `side`, which reruns
    // the camera effect and starts from zero.
    if (elapsed > FLIPS_UNTIL_MS) return notice(chat.videoNoteFlip, chat.videoNoteFlipLate)
    haptics.select()
    facing.set(side === 'front' ? 'back' : 'front')
  }

  const shown = clip ? clip.durationMs : elapsed
  return (
    <AppModal
      transparent
      animationType="fade"
      accessibilityLabel={chat.videoNote}
      onRequestClose={() => void stop('cancel')}
    >
      <div className={css.layer} data-held={held || undefined}>
        <span className={css.time} role="timer">
          <span className={`${css.dot} ${recording ? '' : css.rests}`} />
          {callDuration(Math.floor(shown / 1000))}
        </span>
        <div className={css.picture}>
          {clip ? (
            // biome-ignore lint/a11y/useMediaCaption: nobody has written down what was just said
            <video key="clip" src={clip.uri} autoPlay loop playsInline />
          ) : (
            <video
              key="live"
              ref={view}
              className={side === 'front' ? css.mirrored : ''}
              autoPlay
              muted
              playsInline
            />
          )}
        </div>
        <span className={css.line} data-contrast="share">
          <span style={{ width: `${recording ? (100 * elapsed) / LONGEST_MS : 100}%` }} />
        </span>
        <div className={css.controls} inert={held}>
          <Pressable
            className={css.round}
            accessibilityLabel={chat.cancelRecording}
            onPress={() => stop('cancel')}
          >
            <Icon name={clip ? 'trash-outline' : 'close'} size={26} />
          </Pressable>
          {recording && (
            <Pressable
              className={css.round}
              accessibilityLabel={chat.stopVoice}
              onPress={() => stop('review')}
            >
              <span className={css.square} />
            </Pressable>
          )}
          {recording && (
            <Pressable
              className={`${css.round} ${elapsed > FLIPS_UNTIL_MS ? css.late : ''}`}
              accessibilityLabel={chat.videoNoteFlip}
              onPress={flip}
            >
              <Icon name="camera-reverse-outline" size={26} />
            </Pressable>
          )}
          <Pressable
            className={`${css.round} ${css.send}`}
            accessibilityLabel={chat.send}
            onPress={() => stop('send')}
          >
            <Icon name="arrow-up" size={26} />
          </Pressable>
        </div>
      </div>
    </AppModal>
  )
}
