import { deviceId } from '@/lib/device-id'
import type { MessengerApi } from '@/lib/messenger/api'
import type { ConversationView } from '@/lib/messenger/records/conversation'
import { createStore, type Store } from '@/lib/store'
import { createAlarms, every } from '@/lib/timers'
import { withConversationName } from '@/providers/messenger/contact-names'
import { setActiveCall } from '@/providers/messenger/shown-call'
import { router } from '@/router/router'
import { type CallFailure, type CallNow, type CallOutcome, type CallWish, firstNow } from './call-now'
import { isLastOne, type Patience, patienceOf } from './endings'
import { holdForCall } from './holding'
import type { Line } from './line'
import type { CallSecurity } from './room/security'
import type { BatteryState, LinkStats, RemoteState } from './room/watchers'
import { createWayIn } from './way-in'

type Surroundings = {
  api: MessengerApi
  /** Null in the demo, where nobody can be reached. */
  line: Line | null
  /** The key of the screen that shows it. */
  screen: string
  fallbackTitle: string
}

const LEAVE_MS = 1800
const SILENT_MS = 3000
const LOST_MS = 2000
/** Whoever goes sooner was just leaving. */
const MEET_MS = 3000
const READ_AGAIN_MS = 3000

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
  const now = createStore(firstNow(wish))
  const seconds = createStore(0)
  const link = createStore<LinkStats>({ rttMs: null, jitterMs: null, quality: 'unknown' })
  const alarms = createAlarms()
  let patience: Patience | null = null
  let chatRead = Promise.resolve()
  /** Learned also after the screen has gone. */
  let kind: ConversationView['kind'] | null = null
  let finished = false
  let closed = false
  let since = 0
  let isShown = false
  let release = () => {}
  let stopTalk = () => {}

  function change(next: Partial<CallNow>) {
    now.set({ ...now.get(), ...next })
    tend()
  }

  /** False also while nobody can say: such a call never ends for others. */
  const isOfTwo = () => kind === 'dm'
  const isOver = () => finished || closed || now.get().outcome !== null
  const isTalking = () => now.get().state === 'live' && now.get().remote.count > 0 && !isOver()

  const way = createWayIn(wish, {
    ...{ api, line, now, change, isOfTwo, isOver, end, leave, fail },
    chatRead: () => chatRead,
  })

  function wait(name: string, on: boolean, ms: number, run: () => void) {
    if (on) alarms.set(name, ms, run)
    else alarms.stop(name)
  }

  /** What follows from the present state by itself. */
  function tend() {
    const { state, outcome, remote, silentPeer, joining, conversation } = now.get()
    const runs = state === 'live' && !isOver()
    const next = runs ? patienceOf(now.get(), isOfTwo()) : null
    if (next !== patience) alarms.stop('alone')
    patience = next
    if (next) alarms.set('alone', next.ms, () => end(next.reads, true))
    const isSilent = remote.count > 0 && remote.audio === 'none' && !silentPeer
    wait('silent peer', isSilent, SILENT_MS, () => change({ silentPeer: true }))
    wait('leave', outcome !== null && !closed, LEAVE_MS, () => router.close(screen))
    // That room has been left.
    if (state === 'connecting') alarms.stop('lost')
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

  /** Once, by whatever comes first: the person, a timer, a failure, or the screen that goes. */
  function finish(byHand = false) {
    if (finished || !now.get().agreed) return
    finished = true
    letGo()
    tend()
    void tellOthers(byHand).catch(() => {})
  }

  async function tellOthers(byHand: boolean) {
    const { state, remote, joining } = now.get()
    const isLast = isLastOne(now.get())
    const spoken = seconds.get()
    const missed = remote.count === 0 && spoken < 1
    // Whoever takes a call by mistake is quicker than a slow line.
    if (!isLast && !kind) await chatRead
    // The others in a group go on.
    if (!isLast && !isOfTwo()) return
    const started = await way.starting()
    const id = way.id.get() ?? started
    // Until this device was let in, another one of mine may have taken it.
    const isIn = !joining || state === 'live'
    if (id && byHand && !isIn && !(await api.answerCall(id, deviceId()))) return
    await api.finishCall(id, spoken, missed)
    // A call that somebody has just answered is no missed one, and would go on.
    if (line && missed && byHand && isOfTwo() && isIn) await api.finishCall(id, spoken, false)
  }

  function hangUp() {
    finish(true)
    router.close(screen)
  }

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

  function begin() {
    change({ agreed: true })
    release = holdForCall(call, screen)
    line?.beginJournal(wish.joining, video)
    way.begin()
  }

  const call = {
    conversationId,
    id: way.id,
    now,
    seconds,
    link,
    show: () => router.bringUp(screen),
    isRinging: () => !now.get().joining && !now.get().peerSeen && !isOver(),
    open() {
      chatRead = load()
      stopTalk = countTalk(seconds, isTalking)
      if (wish.agreed) begin()
      else if (wish.joining) way.watch()
    },
    begin,
    hangUp,
    leavePage() {
      // From a talk of two the room takes this device away: whoever reloads its address comes back to it.
      const comesBack = isOfTwo() && now.get().peerSeen && location.search.includes('callId=')
      if (!comesBack) end('ended', true)
    },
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
      wait('met', remote.count > 0, MEET_MS, way.met)
      if (!remote.count && remote.connected) way.findNobody()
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
        if (!way.id.get()) return call.lose()
        leave()
      }),
    joinInstead: way.joinInstead,
    close() {
      finish()
      closed = true
      way.close()
      stopTalk()
      alarms.stopAll()
      letGo()
      line?.endJournal(way.id.get())
    },
  }

  return call
}

export type Call = ReturnType<typeof createCall>
