import { deviceId } from '@/lib/device-id'
import type { MessengerApi } from '@/lib/messenger/api'
import { createStore, type Readable } from '@/lib/store'
import { type CallFailure, type CallNow, type CallOutcome, type CallWish, outside } from './call-now'
import type { Line } from './line'

type Inside = {
  api: MessengerApi
  /** Null in the demo, where nobody can be reached. */
  line: Line | null
  now: Readable<CallNow>
  change: (next: Partial<CallNow>) => void
  isOfTwo: () => boolean
  isOver: () => boolean
  /** Settles once the chat was read, or couldn't be. */
  chatRead: () => Promise<void>
  end: (outcome: CallOutcome) => void
  leave: () => void
  fail: (failure: CallFailure) => void
}

const outcomes: Record<string, CallOutcome> = { declined: 'declined', missed: 'noAnswer', ended: 'ended' }

/**
 * How this device comes into a call's room: it starts a call or takes one. Until somebody was met there it may change
 * over to another call, as the others may have been quicker.
 */
export function createWayIn({ conversationId, video, joining, callId }: CallWish, inside: Inside) {
  const { api, line, now, change, isOfTwo, isOver } = inside
  const id = createStore(callId)
  let starting: Promise<string | null> = Promise.resolve(callId)
  /** The group's call that ran when I called, until I have met somebody there. */
  let found: string | null = null
  /** Rises when another call takes the place of this one, and at its end: what was asked for before no longer counts. */
  let turn = 0
  let stopWatching = () => {}

  function run(work: Promise<void>) {
    work.catch(() => inside.fail('network'))
  }

  /** The other side decides too. */
  function know(call: string) {
    id.set(call)
    stopWatching()
    const hear = (status: string) => {
      const outcome = outcomes[status]
      if (!outcome || isOver() || id.get() !== call || (!isOfTwo() && now.get().remote.count)) return
      if (found) return callAnew()
      // Whoever came too late to a call has not been waiting for an answer.
      inside.end(outcome === 'noAnswer' && now.get().joining ? 'ended' : outcome)
    }
    stopWatching = line?.watch(call, hear) ?? (() => {})
  }

  function takeTurn() {
    const mine = ++turn
    const isMine = () => mine === turn
    return { isMine, isLate: () => !isMine() || isOver() }
  }

  async function enter(isLate: () => boolean, key: CallNow['secret']) {
    if (!line) return change({ state: 'offline' })
    const entry = await line.enter(id.get(), video, key)
    if (isLate()) return
    if (typeof entry !== 'string') change({ state: 'live', ...entry })
    else if (entry === 'ended' && found) callAnew()
    // Whoever was called was quicker than my line.
    else if (entry === 'ended' && !now.get().joining) inside.end('ended')
    else inside.fail(entry)
  }

  async function join(known: string | null) {
    const { isLate } = takeTurn()
    const call = known ?? (await api.runningCall(conversationId))
    if (isLate()) return
    if (call) {
      know(call)
      const isMine = await api.answerCall(call, deviceId()).catch(() => true)
      if (isLate()) return
      if (!isMine) return inside.leave()
    }
    const secret = (await line?.unseal(call)) ?? null
    if (!isLate()) await enter(isLate, secret)
  }

  function moveTo(call: string) {
    starting = Promise.resolve(call)
    change({ ...outside, joining: true })
    return join(call)
  }

  /** A group whose call runs isn't rung again. */
  const findRunning = () =>
    now.get().conversation?.kind === 'group' ? api.runningCall(conversationId) : null

  function joinFound(running: string) {
    found = running
    return moveTo(running)
  }

  /** `left`: the call whose empty room I am in, until the new one takes its place. */
  async function place(left: string | null = null) {
    const { isMine, isLate } = takeTurn()
    const [sealed, running] = await Promise.all([line?.seal(), inside.chatRead().then(findRunning)])
    if (isLate()) return
    if (running && running !== left) return joinFound(running)
    starting = api.startCall(conversationId, video, sealed?.envelopes)
    const started = await starting
    if (started && isMine()) know(started)
    if (isLate()) return
    if (!started) return giveWay(isLate, left)
    change(outside)
    await enter(isLate, sealed?.secret ?? null)
  }

  /** Somebody has called the group just before, or is coming into the call that I am in. */
  async function giveWay(isLate: () => boolean, left: string | null) {
    const running = isOfTwo() ? null : await api.runningCall(conversationId)
    if (isLate()) return
    if (!running) return inside.end('declined')
    if (running !== left) return joinFound(running)
    change({ joining: true })
    know(running)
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

  return {
    /** Null until it has started. */
    id,
    /** Settles with the call's id once it has started, or with null. */
    starting: () => starting,
    begin: () => run(joining ? join(callId) : place()),
    /** Whether to join is asked for as long as it runs. */
    watch: () => callId && know(callId),
    met() {
      found = null
    },
    findNobody() {
      if (found && !isOver()) callAnew()
    },
    /** Two people have rung each other: this call gives way to theirs. */
    joinInstead(theirs: string) {
      void api.finishCall(id.get(), 0, false).catch(() => {})
      run(moveTo(theirs))
    },
    close() {
      turn++
      stopWatching()
    },
  }
}
