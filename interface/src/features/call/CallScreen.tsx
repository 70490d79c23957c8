/*
 * Runs one call for as long as its screen exists. The route's parameters are read once into a
 * wish, a call object is made from it, and an effect opens that call and closes it when the screen
 * goes. Until the person agrees, only the question is drawn; from then on the room is drawn around
 * the call's surface. Watchers inside the room report to the call, the call changes its store, and
 * the views read that store, so the room's reports reach the views by way of the call. Keys of
 * screens whose call was agreed to are remembered, so that returning to one closes it instead of
 * calling again.
 */
import { useContext, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { EffectLayer, type EffectLayerHandle } from '@/features/effects/entry'
import { stopPlayback } from '@/features/playback/entry'
import { useI18n } from '@/i18n/i18n'
import { soundAlone } from '@/lib/audio/player'
import { backendClient } from '@/lib/backend/client'
import { holdCallOverLock } from '@/lib/lock/lock'
import { useStore } from '@/lib/store'
import { useAuth } from '@/providers/auth/auth'
import { takeCallIntent } from '@/providers/messenger/call-intent'
import { useMessenger } from '@/providers/messenger/context'
import { activeCallConversation } from '@/providers/messenger/held-calls'
import { goBack } from '@/router/back'
import { textOf } from '@/router/params'
import { PlaceContext, router, useFocused } from '@/router/router'
import { useGround } from '@/ui/kit/use-ground'
import { AskToCall } from './AskToCall'
import css from './CallScreen.module.css'
import { type Call, createCall } from './call'
import { createLine } from './line'
import { CallRoom } from './room/CallRoom'
import { CallFxBridge } from './room/effects-channel'
import { CameraController, RemoteVideo } from './room/videos'
import { BatteryBeacon, CallStats, MicGuard, PeerBattery, RemoteWatcher } from './room/watchers'
import { ringbackSound, useLoopingSound } from './sounds'
import { CallSurface } from './surface/CallSurface'
import { SelfCamera } from './surface/SelfCamera'
import { tellInCall } from './tell'

// So a demo ships neither keys nor media.
const isDemoBuild = import.meta.env.PROD && !import.meta.env.VELMO_BACKEND_URL

/** By the keys of their screens, to which the browser's Back and Forward still lead. */
const ended = new Set<string>()

/** The route `call/[id]`: one call, from its first moment to its last. */
export function CallScreen() {
  const place = useContext(PlaceContext)!
  const { text } = useI18n()
  const api = useMessenger()
  const userId = useAuth().profile?.id ?? ''
  // The parameters with which it was opened stay: the call goes on, whoever comes back to it.
  const [opened] = useState(() => {
    const { id, video, join, callId } = place.params
    const conversationId = textOf(id)
    const isFree = activeCallConversation() === null
    // The intent is what tells a tap inside the app from an address that was merely opened.
    // Without one, or while another call is held, the wish isn't agreed and the person is asked
    // first.
    const intent = takeCallIntent(conversationId)
    const joining = textOf(join) === '1'
    const wish = {
      conversationId,
      video: textOf(video) === '1',
      joining,
      callId: intent ? intent.callId : joining ? textOf(callId) || null : null,
      agreed: intent !== null && isFree,
    }
    // An address with a callId but without join=1 leads to the chat unless the wish is agreed.
    // With join=1 the same callId leads to the question instead.
    const isStale = !wish.agreed && !joining && textOf(callId) !== ''
    const line =
      isDemoBuild || api.mode !== 'online' || !backendClient
        ? null
        : createLine(backendClient, userId, conversationId)
    const fallbackTitle = text.calls.titleFallback
    const call = createCall(wish, { api, line, screen: place.key, fallbackTitle })
    // Looked up once, for this mount. The key that the cleanup below adds later concerns only the
    // next mount under the same key.
    return { isStale, hasEnded: ended.has(place.key), call }
  })
  const { call, isStale, hasEnded } = opened
  const missing = useStore(call.now, now => now.missing)
  const toChat = isStale || missing
  // The order matters: a screen whose call is over closes before anything else, and a call bound
  // for the chat is never opened. When missing turns true later, the cleanup closes the opened
  // call before the chat replaces it.
  useEffect(() => {
    if (hasEnded) return router.close(place.key)
    if (toChat) return router.replace({ pathname: '/chat/[id]', params: { id: call.conversationId } })
    call.open()
    return () => {
      // A call that was only asked about isn't marked, so going Forward to it asks again.
      if (call.now.get().agreed) ended.add(place.key)
      call.close()
    }
  }, [call, toChat, hasEnded, place.key])
  // Another account has nothing to do with it.
  const [owner] = useState(userId)
  useEffect(() => {
    if (userId !== owner) call.hangUp()
  }, [call, userId, owner])

  const agreed = useStore(call.now, now => now.agreed)
  const runs = useStore(call.now, now => now.peerSeen && now.outcome === null)
  const callId = useStore(call.id)
  const focused = useFocused()
  const screen = useRef<HTMLDivElement>(null)
  useGround(screen)
  // A reload comes back to it, and rings nobody anew.
  useEffect(() => {
    // The call looks for callId= in the address when the page goes away, and lets a talk of two go
    // on only if it is there. Hence this waits until somebody was seen.
    if (focused && runs && callId) router.setParams({ join: '1', callId })
  }, [focused, runs, callId])
  return (
    <div ref={screen} className={css.screen} tabIndex={-1}>
      {!toChat && !hasEnded && (agreed ? <Running call={call} /> : <AskToCall call={call} />)}
    </div>
  )
}

/**
 * Draws a call that has been agreed to. Without credentials, or once it has ended or failed, only
 * the surface remains and the room is unmounted.
 */
function Running({ call }: { call: Call }) {
  const { calls, chat } = useI18n().text
  const { credentials, outcome, state, secret, muted, camera, joining, peerSeen } = useStore(call.now)
  // React takes a function given to a setter for an updater, so both of these are stored through a
  // wrapper, as in setFlip(() => next).
  const [flip, setFlip] = useState<(() => void) | null>(null)
  const [sendEffect, setSendEffect] = useState<((effect: string) => boolean) | null>(null)
  const effects = useRef<EffectLayerHandle>(null)
  const shaken = useRef<HTMLDivElement>(null)
  const micRefused = useRef(false)
  const focused = useFocused()
  const runs = outcome === null && state !== 'failed'
  useEffect(() => {
    void stopPlayback()
    // Nor does another tab talk into it.
    soundAlone(() => {})()
  }, [])
  // Only the caller hears it, and only until somebody is seen for the first time. It doesn't start
  // again when they leave, as setRemote never turns peerSeen back.
  useLoopingSound(ringbackSound, runs && state === 'live' && !joining && !peerSeen)
  useLayoutEffect(() => (focused && runs ? holdCallOverLock() : undefined), [focused, runs])

  // Must stay below the hooks, as React needs them in the same order on each render.
  if (isDemoBuild || !credentials || !runs)
    return <CallSurface call={call} alone onFlip={null} onMinimize={goBack} />
  // Says nothing once the call is over. Microphone first and then camera gives one message; the
  // other way round gives two.
  function refuse(device: 'audio' | 'video') {
    if (!call.refuseDevice(device)) return
    if (device === 'audio') tellInCall(calls.micDenied, calls.micDeniedCopy)
    // That nobody hears me matters more.
    else if (!micRefused.current) tellInCall(calls.cameraDenied, calls.cameraDeniedCopy)
    micRefused.current ||= device === 'audio'
  }
  return (
    <CallRoom
      credentials={credentials}
      secret={secret}
      audio={!muted}
      video={camera}
      onSecurity={call.setSecurity}
      onMediaFailure={refuse}
      onCameraLost={() => call.refuseDevice('video')}
      onConnectFailure={call.failToConnect}
      onLost={call.lose}
    >
      <RemoteWatcher onState={call.setRemote} />
      <CallStats onStats={call.link.set} />
      <MicGuard
        enabled={!muted}
        onRefused={() => refuse('audio')}
        onMissing={() => tellInCall(chat.micMissing, chat.micMissingCopy)}
      />
      <BatteryBeacon />
      <PeerBattery onBattery={call.setBattery} />
      <CameraController onReady={next => setFlip(() => next)} />
      <CallFxBridge
        onReady={next => setSendEffect(() => next)}
        onReceive={(effect, sender) => {
          // An effect that arrives while another screen is in front is dropped, not played later.
          if (focused) effects.current?.play(effect, undefined, sender)
        }}
      />
      <RemoteVideo />
      <div ref={shaken} className={css.shaken}>
        <CallSurface
          call={call}
          onFlip={camera ? flip : null}
          onMinimize={goBack}
          onEffect={
            sendEffect &&
            (effect => {
              if (sendEffect(effect)) effects.current?.play(effect)
            })
          }
        />
      </div>
      {camera && <SelfCamera />}
      <EffectLayer ref={effects} shaken={shaken} />
    </CallRoom>
  )
}
