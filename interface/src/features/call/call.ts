import { setCallAudioBusy } from '@/lib/audio/focus'
import type { CallSecret } from '@/lib/calls/call-key'
import { deviceId } from '@/lib/device-id'
import { keepScreenOn } from '@/lib/keep-screen-on'
import type { MessengerApi } from '@/lib/messenger/api'
import type { ConversationView } from '@/lib/messenger/records/conversation'
import { createStore, type Store } from '@/lib/store'
import { createAlarms, every } from '@/lib/timers'
import { withConversationName } from '@/providers/messenger/contact-names'
import { holdActiveCall, onHangUpRequest } from '@/providers/messenger/held-calls'
import { setActiveCall } from '@/providers/messenger/shown-call'
import { router } from '@/router/router'
import type { Line } from './line'
import type { Credentials } from './room/open-room'
import type { CallSecurity } from './room/security'
import type { BatteryState, LinkStats, RemoteState } from './room/watchers'
import { setRunningCall } from './running'

export type CallState = 'connecting' | 'live' | 'offline' | 'failed'
export type CallFailure = 'network' | 'ended'
export type CallOutcome = 'declined' | 'ended' | 'noAnswer'

export type CallNow = {
  /** False until the person agrees to a call that a link has opened. */
  agreed: boolean
  state: CallState
  failure: CallFailure | null
  /** Null while it runs, and then for good. */
  outcome: CallOutcome | null
  conversation: ConversationView | null
  /** A link has opened it for a chat that isn't there. */
  missing: boolean
  /** Somebody else has started it. */
  joining: boolean
  credentials: Credentials | null
  /** With which the room encrypts. */
  secret: CallSecret | null
  security: CallSecurity | null
  muted: boolean
  camera: boolean
  remote: RemoteState
  /** Somebody was there. */
  peerSeen: boolean
  /** They are there, but have had no microphone for a while. */
  silentPeer: boolean
  battery: BatteryState
}

export type CallWish = {
  conversationId: string
  video: boolean
  joining: boolean
  /** Null until it has started. */
  callId: string | null
  agreed: boolean
}

type Surroundings = {
  api: MessengerApi
  /** Null in the demo, where nobody can be reached. */
  line: Line | null
  /** The key of the screen that shows it. */
  screen: string
  fallbackTitle: string
}

const PEER_GONE_MS = 20_000
/** For somebody who loads the page anew. */
const RELOAD_MS = 8000
const NO_ANSWER_MS = 45_000
const LEAVE_MS = 1800
const SILENT_MS = 3000
const LOST_MS = 2000
/** Whoever goes sooner was just leaving. */
const MEET_MS = 3000
const READ_AGAIN_MS = 3000

const nobody: RemoteState = { count: 0, audio: 'none', video: false, connected: false }

const outcomes: Record<string, CallOutcome> = { declined: 'declined', missed: 'noAnswer', ended: 'ended' }

/** A page that goes unmounts nothing. */
function onPageLeft(run: () => void): () => void {
  addEventListener('pagehide', run)
  return () => removeEventListener('pagehide', run)
}

/** By the clock: a hidden page's timers come late. */
function countTalk(seconds: Store<number>, isTalking: () => boolean): () => void {
  let talkedMs = 0
  let countedAt = 0
  return every(1000, () => {
    const at = performance.now()
    if (isTalking()) talkedMs += countedAt && at - countedAt
    countedAt = at
    seconds.set(Math.floor(talkedMs / 1000))
  })
}

/** One call from its first to its last moment. Its views read `now`; the seconds and the line have stores of their own. */
export function createCall(wish: CallWish, { api, line, screen, fallbackTitle }: Surroundings) {
  const { conversationId, video } = wish
  const now = createStore<CallNow>({
    agreed: wish.agreed,
    state: 'connecting',
    failure: null,
    outcome: null,
    conversation: null,
    missing: false,
    joining: wish.joining,
    credentials: null,
    secret: null,
    security: null,
    muted: false,
    camera: video,
    remote: nobody,
    peerSeen: false,
    silentPeer: false,
    battery: { percent: null, charging: false },
  })
  const seconds = createStore(0)
  const link = createStore<LinkStats>({ rttMs: null, jitterMs: null, quality: 'unknown' })
  const id = createStore(wish.callId)
  const callId = {
    get current() {
      return id.get()
    },
  }
  const alarms = createAlarms()
  let starting: Promise<string | null> = Promise.resolve(wish.callId)
  /** The group's call that ran when I called, until I have met somebody there. */
  let found: string | null = null
  /** Learned also after the screen has gone. */
  let kind: ConversationView['kind'] | null = null
  let finished = false
  let closed = false
  /** Rises when another call takes the place of this one: what was asked for before no longer counts. */
  let turn = 0
  let since = 0
  let isShown = false
  let release = () => {}
  let stopWatching = () => {}

  function change(next: Partial<CallNow>) {
    now.set({ ...now.get(), ...next })
    tend()
  }

  /** False also while nobody can say: such a call never ends for others. */
  const isOfTwo = () => kind === 'dm'
  const isOver = () => finished || closed || now.get().outcome !== null
  const isTalking = () => now.get().state === 'live' && now.get().remote.count > 0 && !isOver()

  function wait(name: string, on: boolean, ms: number, run: () => void) {
    if (on) alarms.set(name, ms, run)
    else alarms.stop(name)
  }

  /** What follows from the present state by itself. */
  function tend() {
    const { state, outcome, remote, peerSeen, silentPeer, joining, conversation } = now.get()
    const runs = state === 'live' && !isOver()
    const alone = runs && remote.count === 0
    // Who called may have hung up just before I came.
    const isAwaited = alone && !peerSeen && (!joining || isOfTwo())
    wait('no answer', isAwaited, NO_ANSWER_MS, () => end(joining ? 'ended' : 'noAnswer', true))
    const isLeft = isOfTwo() ? peerSeen : joining && !peerSeen && remote.connected
    const patience = remote.left ? RELOAD_MS : PEER_GONE_MS
    wait('peer gone', alone && isLeft, patience, () => end('ended', true))
    const isSilent = remote.count > 0 && remote.audio === 'none' && !silentPeer
    wait('silent peer', isSilent, SILENT_MS, () => change({ silentPeer: true }))
    wait('leave', outcome !== null && !closed, LEAVE_MS, () => router.close(screen))
    // In the demo there is a way back as well.
    if (!runs && (state !== 'offline' || isOver())) return hideBar()
    since ||= performance.now()
    isShown = true
    setActiveCall({ conversationId, title: conversation?.title || fallbackTitle, video, joining, since })
  }

  /** By then another call may stand there. */
  function hideBar() {
    if (isShown) setActiveCall(null)
    isShown = false
  }

  function end(outcome: CallOutcome, finishes = false) {
    if (now.get().outcome) return
    change({ outcome })
    if (finishes) finish()
    // Its last text stays for a moment, in which others may ring already.
    letGo()
  }

  /** It may go on elsewhere: on another page or device of mine, or without me. */
  function leave() {
    end('ended')
    finished = true
  }

  function fail(failure: CallFailure) {
    if (isOver() || now.get().state === 'failed') return
    change({ state: 'failed', failure })
    // The caller may still reach another device.
    if (now.get().joining) finished = true
    else finish()
    letGo()
  }

  /** Whatever it held is free again; calls may ring here. */
  function letGo() {
    release()
    release = () => {}
    hideBar()
  }

  function hold() {
    const stops = [
      holdActiveCall(conversationId, callId),
      router.letLast(screen),
      keepScreenOn(),
      onHangUpRequest(id => {
        if (id && id.toLowerCase() !== callId.current?.toLowerCase()) return false
        hangUp()
        return true
      }),
      setRunningCall(call),
      // From a talk of two the room takes this device away: whoever reloads comes back to it.
      onPageLeft(() => {
        if (!isOfTwo() || !now.get().peerSeen) end('ended', true)
      }),
    ]
    setCallAudioBusy(true)
    release = () => {
      setCallAudioBusy(false)
      for (const stop of stops) stop()
    }
  }

  /** Once, by whatever comes first: the person, a timer, a failure, or the screen that goes. */
  function finish(byHand = false) {
    if (finished || !now.get().agreed) return
    finished = true
    letGo()
    tend()
    const { state, remote, peerSeen, joining } = now.get()
    const alone = remote.count === 0
    // While the line is broken others whom I have seen may still be there.
    const isEmpty = alone && (remote.connected || !peerSeen)
    const isLast = isEmpty && (!joining || peerSeen)
    const [spoken, missed] = [seconds.get(), alone && seconds.get() < 1]
    const tell = async () => {
      // Whoever takes a call by mistake is quicker than a slow line.
      if (!isLast && !kind) await loaded
      // The others in a group go on.
      if (!isLast && !isOfTwo()) return
      const started = await starting
      const ending = id.get() ?? started
      // Another device of mine may have taken it meanwhile.
      const isMine = !joining || state === 'live'
      if (ending && byHand && !isMine && !(await api.answerCall(ending, deviceId()))) return
      await api.finishCall(ending, spoken, missed)
      // A call that somebody has just answered is no missed one, and would go on.
      if (line && missed && byHand && isOfTwo() && isMine) await api.finishCall(ending, spoken, false)
    }
    void tell().catch(() => {})
  }

  function hangUp() {
    finish(true)
    router.close(screen)
  }

  /** The other side decides too. */
  function know(call: string) {
    id.set(call)
    stopWatching()
    const hear = (status: string) => {
      const outcome = outcomes[status]
      if (!outcome || finished || id.get() !== call || (!isOfTwo() && now.get().remote.count)) return
      if (found) return callAnew()
      // Whoever came too late to a call has not been waiting for an answer.
      end(outcome === 'noAnswer' && now.get().joining ? 'ended' : outcome)
    }
    stopWatching = line?.watch(call, hear) ?? (() => {})
  }

  async function enter(isLate: () => boolean, key: CallSecret | null) {
    if (!line) return change({ state: 'offline' })
    const entry = await line.enter(id.get(), video, key)
    if (isLate()) return
    if (typeof entry !== 'string') change({ state: 'live', ...entry })
    else if (entry === 'ended' && found) callAnew()
    // Whoever was called was quicker than my line.
    else if (entry === 'ended' && !now.get().joining) end('ended')
    else fail(entry)
  }

  async function join(known: string | null) {
    const mine = ++turn
    const isLate = () => mine !== turn || isOver()
    const call = known ?? (await api.runningCall(conversationId))
    if (isLate()) return
    if (call) {
      know(call)
      const isMine = await api.answerCall(call, deviceId()).catch(() => true)
      if (isLate()) return
      if (!isMine) return leave()
    }
    const secret = (await line?.unseal(call)) ?? null
    if (!isLate()) await enter(isLate, secret)
  }

  /** `left`: the call whose empty room I am in, until the new one takes its place. */
  async function place(left: string | null = null) {
    const mine = ++turn
    const isLate = () => mine !== turn || isOver()
    const [sealed, running] = await Promise.all([line?.seal(), loaded.then(findRunning)])
    if (isLate()) return
    if (running && running !== left) return joinFound(running)
    starting = api.startCall(conversationId, video, sealed?.envelopes)
    const started = await starting
    if (started && mine === turn && !closed) know(started)
    if (isLate()) return
    if (!started) return giveWay(isLate, left)
    leaveRoom()
    await enter(isLate, sealed?.secret ?? null)
  }

  /** Somebody has called the group just before, or is coming into the call that I am in. */
  async function giveWay(isLate: () => boolean, left: string | null) {
    const running = isOfTwo() ? null : await api.runningCall(conversationId)
    if (isLate()) return
    if (!running) return end('declined')
    if (running !== left) return joinFound(running)
    change({ joining: true })
    know(running)
  }

  function joinFound(running: string) {
    found = running
    return moveTo(running)
  }

  /** Whoever was in the call that I have found is gone, and nobody's device rings any more. */
  function callAnew() {
    const left = found
    found = null
    // Its end isn't mine.
    stopWatching()
    id.set(null)
    starting = Promise.resolve(null)
    change({ joining: false, peerSeen: false })
    run(place(left))
  }

  function leaveRoom() {
    alarms.stop('lost')
    change({ state: 'connecting', credentials: null, secret: null, security: null, remote: nobody })
  }

  function moveTo(call: string) {
    starting = Promise.resolve(call)
    leaveRoom()
    change({ joining: true })
    return join(call)
  }

  /** A group whose call runs isn't rung again. */
  const findRunning = () =>
    now.get().conversation?.kind === 'group' ? api.runningCall(conversationId) : null

  async function load() {
    try {
      const conversation = await api.getConversation(conversationId, { strict: true })
      kind = conversation?.kind ?? null
      if (closed) return
      if (conversation) change({ conversation: withConversationName(conversation) })
      else if (!now.get().agreed) change({ missing: true })
    } catch {
      if (!closed) alarms.set('read again', READ_AGAIN_MS, load)
    }
  }
  let loaded = Promise.resolve()

  function run(work: Promise<void>) {
    work.catch(() => fail('network'))
  }

  function begin() {
    change({ agreed: true })
    hold()
    line?.beginJournal(wish.joining, video)
    run(wish.joining ? join(wish.callId) : place())
  }

  let stopTalk = () => {}

  const call = {
    conversationId,
    /** Null until it has started. */
    id,
    now,
    seconds,
    link,
    show: () => router.bringUp(screen),
    isRinging: () => !now.get().joining && !now.get().peerSeen && !isOver(),
    open() {
      loaded = load()
      stopTalk = countTalk(seconds, isTalking)
      if (wish.agreed) begin()
      // Whether to join is asked for as long as it runs.
      else if (wish.joining && wish.callId) know(wish.callId)
    },
    begin,
    hangUp,
    toggleMuted: () => change({ muted: !now.get().muted }),
    toggleCamera: () => change({ camera: !now.get().camera }),
    setSecurity: (security: CallSecurity) => change({ security }),
    setBattery: (battery: BatteryState) => change({ battery }),
    setRemote(remote: RemoteState) {
      const { peerSeen } = now.get()
      // The bar counts from here on.
      if (remote.count && !peerSeen) since = performance.now()
      const silentPeer = now.get().silentPeer && remote.count > 0 && remote.audio === 'none'
      change({ remote, silentPeer, peerSeen: peerSeen || remote.count > 0 })
      wait('met', remote.count > 0, MEET_MS, () => {
        found = null
      })
      if (found && !remote.count && remote.connected && !isOver()) callAnew()
    },
    /** Answers whether it matters any more. */
    refuseDevice(device: 'audio' | 'video'): boolean {
      if (isOver()) return false
      change(device === 'audio' ? { muted: true } : { camera: false })
      return true
    },
    // A room that closes is as a rule one whose call is over, which the call's row tells a moment later.
    failToConnect: () => alarms.set('lost', LOST_MS, () => fail('network')),
    lose: () =>
      alarms.set('lost', LOST_MS, () => {
        // The new call has ended this one, and its answer is on its way.
        if (!id.get()) return call.lose()
        leave()
      }),
    /** Two people have rung each other: this call gives way to theirs. */
    joinInstead(theirs: string) {
      void api.finishCall(id.get(), 0, false).catch(() => {})
      run(moveTo(theirs))
    },
    close() {
      finish()
      closed = true
      stopWatching()
      stopTalk()
      alarms.stopAll()
      letGo()
      line?.endJournal(id.get())
    },
  }

  return call
}

export type Call = ReturnType<typeof createCall>
