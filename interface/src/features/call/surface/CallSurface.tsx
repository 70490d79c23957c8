/*
 * Draws the call's name, status, avatar and controls, and lays them out in one of two ways.
 * Without a picture of the others it is opaque, with the avatar in the middle; over a picture it
 * is see-through, and its chrome hides after five seconds. Presses that pass through `acting`
 * restart that wait before they do their work. Whether the chrome shows is also published to a
 * shared store, from which the self camera learns when to keep clear.
 */
import { type ReactNode, useEffect, useLayoutEffect, useState } from 'react'
import { EffectRow } from '@/features/effects/entry'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { useWindowSize } from '@/lib/layout'
import { useStore } from '@/lib/store'
import { later } from '@/lib/timers'
import { useEscapeSteps } from '@/router/back'
import { Avatar } from '@/ui/kit/Avatar'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import type { Call } from '../call'
import { useScreenShare } from '../room/screen-share'
import { tellInCall } from '../tell'
import css from './CallSurface.module.css'
import { setCallChromeShown } from './chrome'
import { CallControl, controlFit } from './controls'
import { CallStatusBlock } from './StatusBlock'
import { callStatusText } from './texts'

const CHROME_HIDE_MS = 5000
const EDGES = 16
const FALLBACK_COLOR = '#5B4FE0'

/** Over a picture the chrome goes when nobody has touched anything for a while, and a tap brings it back. */
function useChrome(transparent: boolean) {
  // `shown` is what the timer and the taps decide, and `touched` is a mere counter whose change
  // reruns the effect. Without a picture behind it `visible` stays true, whatever `shown` says.
  const [shown, setShown] = useState(true)
  const [touched, touch] = useState(0)
  const visible = shown || !transparent
  // biome-ignore lint/correctness/useExhaustiveDependencies: each touch begins the wait anew
  useEffect(() => {
    // Losing the picture resets `shown`, so the next picture begins with the chrome in view and a
    // full wait. What `later` returns is the effect's cleanup: a touch at 4 s drops the first
    // timer, and the chrome goes at 9 s instead of 5 s.
    if (!transparent) setShown(true)
    else if (shown) return later(CHROME_HIDE_MS, () => setShown(false))
  }, [transparent, shown, touched])
  // A layout effect runs before the browser paints, so whatever reads the store can move in step
  // with the chrome.
  useLayoutEffect(() => setCallChromeShown(visible), [visible])
  // The store outlives this component. A surface that unmounts while its chrome is hidden must put
  // it back to shown, or the next reader would start from the hidden state.
  useEffect(() => () => setCallChromeShown(true), [])
  return { visible, toggle: () => setShown(!shown), touch: () => touch(touched + 1) }
}

/** Counts the seconds, and is all that is drawn with them. */
function Status({ call }: { call: Call }) {
  const { text } = useI18n()
  const format = useFormat()
  // Once somebody is in the room the text can carry a running duration. The live region is off
  // from then on, or a screen reader would speak up every second.
  const now = useStore(call.now)
  const seconds = useStore(call.seconds)
  return (
    <span className={css.status} role="status" aria-live={now.remote.count ? 'off' : 'polite'}>
      {callStatusText(now, seconds, text, format)}
    </span>
  )
}

/**
 * Tested against the error as text: a share that was refused or broken off by the person needs no
 * dialog, while other failures get one.
 */
const refusal = /NotAllowed|Abort|Permission denied/

type Props = {
  call: Call
  /** Turns the camera around, where there are two. */
  onFlip: (() => void) | null
  onMinimize: () => void
  /** Throws an effect at the others, while they can be reached. */
  onEffect?: ((effect: string) => void) | null
  /** Nothing of the call's room stands behind it any more, or not yet. */
  alone?: boolean
}

/** What one sees and touches during a call; a picture of the others shows through it. */
export function CallSurface({ call, onFlip, onMinimize, onEffect = null, alone = false }: Props) {
  const { text } = useI18n()
  const { calls } = text
  const conversation = useStore(call.now, now => now.conversation)
  const muted = useStore(call.now, now => now.muted)
  const camera = useStore(call.now, now => now.camera)
  const remoteVideo = useStore(call.now, now => now.remote.video)
  // `alone` wins over a remote picture and forces the opaque layout.
  const transparent = remoteVideo && !alone
  const chrome = useChrome(transparent)
  const share = useScreenShare()
  const { width } = useWindowSize()
  const [choosing, setChoosing] = useState(false)
  // Setting state while rendering makes React render again before it goes on to the children. The
  // tray thus closes as soon as effects become unavailable, and doesn't spring open when they
  // return.
  if (choosing && !onEffect) setChoosing(false)
  const closeTray = () => {
    setChoosing(false)
    return true
  }
  useEscapeSteps([closeTray], choosing)
  // Counts the optional controls; the 3 below stands for microphone, camera and hang-up. The
  // conditions must match those in the markup, or the row is measured for a wrong number.
  const further = [onFlip, share.supported, onEffect].filter(Boolean).length
  // With all six controls in a window 390 px wide, 374 px remain. Full size would need 6 × 74 + 5
  // × 12 = 504 px, so each control gets floor((374 − 30) / 6) = 57 px, with gaps of 6.
  const { size, gap } = controlFit(3 + further, width - EDGES)

  // `touch` adds one to the count of this render, so two presses within one render raise it only
  // once, which is enough to restart the wait.
  const acting = (act: () => void) => () => {
    chrome.touch()
    act()
  }
  const toggleShare = () =>
    share.toggle().catch(error => {
      if (!refusal.test(String(error))) tellInCall(calls.screenShareFailed, calls.screenShareFailedCopy)
    })
  // `||` rather than `??`, so that an empty title gets the fallback too, as a missing conversation
  // does.
  const name = conversation?.title || calls.titleFallback
  const title = <span className={css.name}>{name}</span>
  // Stands in the header over a picture and below the avatar otherwise. Changing place mounts it
  // anew, so an opened link line is closed again.
  const about = (
    <>
      {title}
      <Status call={call} />
      <CallStatusBlock call={call} />
    </>
  )
  return (
    <div className={`${css.surface} ${transparent ? css.transparent : css.opaque}`}>
      {transparent && (
        <Pressable accessibilityRole="none" className={css.touch} onPress={chrome.toggle}>
          {null}
        </Pressable>
      )}
      <Chrome shown={chrome.visible}>
        <Pressable
          className={css.minimize}
          hitSlop={12}
          accessibilityLabel={calls.minimize}
          onPress={acting(() => onMinimize())}
        >
          <Icon name="chevron-down" size={28} />
        </Pressable>
        <header className={`${css.head} ${transparent && camera ? css.besideSelf : ''}`}>
          <span className={css.kicker}>{camera || remoteVideo ? calls.kickerVideo : calls.kickerAudio}</span>
          {transparent && about}
        </header>
        {!transparent && (
          <div className={css.middle}>
            <div className={css.portrait}>
              <Avatar
                size={156}
                label={conversation?.initials || '·'}
                color={conversation?.avatarColor ?? FALLBACK_COLOR}
                url={conversation?.avatarUrl}
              />
            </div>
            {about}
          </div>
        )}
        <div className={css.controls} style={{ gap }}>
          <CallControl
            icon={muted ? 'mic-off' : 'mic'}
            label={muted ? calls.unmute : calls.microphone}
            size={size}
            on={!muted}
            onPress={acting(call.toggleMuted)}
          />
          <CallControl
            icon={camera ? 'videocam' : 'videocam-off'}
            label={calls.camera}
            size={size}
            on={camera}
            onPress={acting(call.toggleCamera)}
          />
          {onFlip && (
            <CallControl icon="camera-reverse" label={calls.flipShort} size={size} onPress={acting(onFlip)} />
          )}
          {share.supported && (
            <CallControl
              icon={share.sharing ? 'stop-circle' : 'desktop'}
              label={share.sharing ? calls.screenShareStop : calls.screenShare}
              size={size}
              on={share.sharing}
              onPress={acting(() => void toggleShare())}
            />
          )}
          {onEffect && (
            <CallControl
              icon="sparkles"
              label={calls.effects}
              size={size}
              on={choosing}
              onPress={acting(() => setChoosing(!choosing))}
            />
          )}
          {choosing && onEffect && (
            <div className={css.tray}>
              <EffectRow
                label={calls.effects}
                onPick={effect => {
                  setChoosing(false)
                  // `acting` only builds a handler, so it has to be called here at once.
                  acting(() => onEffect(effect))()
                }}
              />
            </div>
          )}
          <CallControl icon="call" label={calls.hangUp} size={size} danger onPress={call.hangUp} />
        </div>
      </Chrome>
    </div>
  )
}

/** What can't be seen can't be reached by keyboard either: the first key brings it back. */
function Chrome({ shown, children }: { shown: boolean; children: ReactNode }) {
  // `undefined` makes React leave the attribute out, so its presence alone marks the hidden state.
  // The children stay mounted either way and keep their state.
  return (
    <div className={css.chrome} data-hidden={!shown || undefined}>
      {children}
    </div>
  )
}
