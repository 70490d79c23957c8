/*
 * Decides what becomes of a call that rings here, and shows the sheet to answer it. The ring is
 * weighed against the call this page is already in: it rings, waits, is missed, or takes the place
 * of the running one. Accepting leaves an intent and opens the call's route, where the screen
 * picks the intent up; declining tells the server and takes the sheet away.
 */
import { useEffect, useEffectEvent } from 'react'
import { useI18n } from '@/i18n/i18n'
import { useAppActive } from '@/lib/app-active'
import { showDesktopWindow } from '@/lib/desktop/desktop'
import { deviceId } from '@/lib/device-id'
import { haptics } from '@/lib/haptics'
import { createStore, useStore } from '@/lib/store'
import { allowCall } from '@/providers/messenger/call-intent'
import { useMessenger } from '@/providers/messenger/context'
import { type IncomingCall, missCall, useIncomingCall } from '@/providers/messenger/incoming-call'
import { router } from '@/router/router'
import { Avatar } from '@/ui/kit/Avatar'
import type { IconName } from '@/ui/kit/glyphs'
import { Icon } from '@/ui/kit/Icon'
import { Modal } from '@/ui/kit/Modal'
import { ScalePressable } from '@/ui/kit/ScalePressable'
import css from './IncomingCallSheet.module.css'
import { meet } from './meeting'
import { useRunningCall } from './running'
import { ringtoneSound, useLoopingSound } from './sounds'

/**
 * Stands in when no call runs, so that useStore is called on each render with some store.
 */
const noId = createStore<string | null>(null)

/** What becomes of the call that rings, as long as this page is in another one. */
function useMeeting(ring: IncomingCall | null) {
  const running = useRunningCall()
  const id = useStore(running?.id ?? noId)
  // Only after the hooks, whose number must not depend on whether something rings.
  if (!ring) return null
  const held = running && { conversationId: running.conversationId, id, isRinging: running.isRinging() }
  return meet(ring, held)
}

/** Over everything, the app lock too. */
export function IncomingCallSheet() {
  const api = useMessenger()
  const { calls } = useI18n().text
  const { call, dismiss } = useIncomingCall()
  const running = useRunningCall()
  const meeting = useMeeting(call)
  const miss = (ring: IncomingCall) => void missCall(api, ring).catch(() => {})

  // Being an effect event, it reads the latest call and running call without running again when
  // they change. Waiting leaves the ring where it is, to be decided once the meeting changes;
  // missing and joining dismiss it first.
  const decide = useEffectEvent(() => {
    if (!call || meeting === 'wait') return
    if (meeting === 'ring') return showDesktopWindow()
    dismiss()
    if (meeting === 'miss') miss(call)
    if (meeting === 'join') running!.joinInstead(call.id)
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each ring and each answer
  useEffect(() => decide(), [call?.id, meeting])

  const rings = call !== null && meeting === 'ring'
  useLoopingSound(ringtoneSound, useAppActive() && rings)
  useEffect(() => {
    // So that the call is there as soon as it is taken.
    if (rings) void import('./CallScreen').catch(() => {})
  }, [rings])

  // A ring whose group is unknown, neither true nor false, takes both ways: it is answered for
  // this device and also missed. A chat of two is only missed, a group only answered.
  function decline() {
    haptics.tap()
    // A group's call goes on, but rings on none of my devices any more.
    if (call!.group !== false) void api.answerCall(call!.id, deviceId()).catch(() => {})
    if (!call!.group) miss(call!)
    dismiss()
  }
  // The intent must be there before the route opens, because the call screen takes it while it
  // mounts. Without it the person would be asked once more whether to call.
  function accept() {
    const { id: callId, conversationId: id, video } = call!
    haptics.success()
    dismiss()
    allowCall(id, callId)
    router.push({ pathname: '/call/[id]', params: { id, video: video ? '1' : '0', join: '1', callId } })
  }
  return (
    <Modal
      visible={rings}
      animationType="slide"
      apart
      accessibilityLabel={`${call?.video ? calls.incomingVideo : calls.incomingTitle}: ${call?.title}`}
    >
      {call && (
        <div className={css.sheet}>
          <span className={css.kind}>{call.video ? calls.incomingVideo : calls.incomingTitle}</span>
          <div className={css.who}>
            <span className={css.portrait}>
              <Avatar size={128} label={call.initials} color={call.color} group={call.group ?? false} />
            </span>
            <span className={css.title}>{call.title}</span>
            <span className={css.app}>Velmo</span>
          </div>
          <div className={css.answers}>
            <Answer icon="call" label={calls.decline} look={css.decline!} onPress={decline} />
            <Answer
              icon={call.video ? 'videocam' : 'call'}
              label={calls.accept}
              look={css.accept!}
              onPress={accept}
            />
          </div>
        </div>
      )}
    </Modal>
  )
}

type AnswerProps = { icon: IconName; label: string; look: string; onPress: () => void }

/**
 * The visible label is hidden from screen readers, since the button already carries the same
 * words.
 */
const Answer = ({ icon, label, look, onPress }: AnswerProps) => (
  <span className={css.answer}>
    <ScalePressable
      scale={0.94}
      className={`${css.button} ${look}`}
      accessibilityLabel={label}
      onPress={onPress}
    >
      <Icon name={icon} size={30} />
    </ScalePressable>
    <span aria-hidden>{label}</span>
  </span>
)
