import { appActive } from '@/lib/app-active'
import { callE2EEAllowed } from '@/lib/calls/allowed'
import { untilLoaded } from '@/lib/late-code'
import type { MessengerApi } from '@/lib/messenger/api'
import type { RingingCall } from '@/lib/messenger/areas/calls'
import { callNews } from '@/lib/messenger/news'
import { serverNow } from '@/lib/server-time'
import { createAlarms } from '@/lib/timers'
import { withConversationName } from './contact-names'
import { activeCallConversation, isBusyElsewhere } from './held-calls'
import { endRing, incomingCall, isOver, missCall, ring, watchIncomingCall } from './incoming-call'
import { openLive, type Row } from './remote/core/live'
import type { Remote } from './remote/core/remote'

const RINGS_MS = 45_000
const PROBE_EVERY_MS = 5000
/** A timer sleeps with the device. */
const LOOK_MS = 1000
/** The line may be dead before anybody knows, and whoever was removed from a group hears of its calls no more. */
const CHECK_MS = 10_000

/** Lets calls from others ring here, until the answer is called. */
export function followCalls({ db, me }: Remote, api: MessengerApi): () => void {
  const alarms = createAlarms()
  let closed = false
  // Whoever calls seals the call's key for the devices that are known by then.
  if (callE2EEAllowed())
    void untilLoaded(() => import('@/lib/calls/device-key')).then(({ ensureDeviceKey }) => {
      if (!closed) void ensureDeviceKey(db, me.id)
    })
  let probedAt = Number.NEGATIVE_INFINITY
  /** Another call took the place of one that still rings. */
  let covers = false

  async function offer({ id, conversationId, video, startedAt }: RingingCall) {
    if (isOver(id)) return
    // It rings all the same when nobody can say who calls.
    const chat = withConversationName(await api.getConversation(conversationId).catch(() => null))
    if (await isBusyElsewhere(conversationId)) return endRing(id)
    if (closed || isOver(id) || incomingCall()?.id === id) return
    covers ||= incomingCall() !== null
    ring({
      id,
      conversationId,
      video,
      startedAt,
      title: chat?.title ?? '',
      initials: chat?.initials ?? '?',
      color: chat?.avatarColor ?? '#1B6EF3',
      group: chat && chat.kind !== 'dm',
    })
  }

  function begun({ id, conversation_id, video, started_by, status }: Row) {
    if (started_by === me.id || status !== 'active') return
    void offer({ id, conversationId: conversation_id, video: Boolean(video), startedAt: serverNow() })
  }

  function changed({ id, conversation_id, status, answered_device }: Row) {
    // Also by another page of this device.
    const elsewhere = answered_device && conversation_id !== activeCallConversation()
    if (status !== 'active' || elsewhere) endRing(id)
  }

  let checkedAt = 0

  /** What rings may have ended while nobody listened. `activeCall` says nothing of it when its request fails, too. */
  async function checkRing() {
    checkedAt = performance.now()
    const id = incomingCall()?.id
    if (!id) return
    const columns = 'id, conversation_id, status, answered_device'
    const { data, error } = await db.from('call_sessions').select(columns).eq('id', id).maybeSingle()
    if (data) changed(data)
    else if (!error) endRing(id)
  }

  async function ask() {
    probedAt = performance.now()
    void checkRing()
    const call = await api.activeCall().catch(() => null)
    if (call && !closed) await offer(call)
  }

  /** A call may have begun while nobody listened. */
  const probe = () => alarms.set('probe', Math.max(0, probedAt + PROBE_EVERY_MS - performance.now()), ask)

  let rang = { id: '', before: 0, since: 0, at: 0 }
  /** Nobody has answered in time. */
  function limitRing() {
    alarms.stop('limit')
    const call = incomingCall()
    if (!call) {
      if (covers) probe()
      covers = false
      return
    }
    const now = performance.now()
    // Only once: after a sleep the server's time may jump while a new call rings.
    const before = Math.max(0, serverNow() - call.startedAt)
    if (rang.id !== call.id) {
      rang = { id: call.id, before, since: now, at: Date.now() }
      checkedAt = now
    }
    if (now - checkedAt >= CHECK_MS) void checkRing()
    // Also by this device's clock, which can be set back: the other may sleep with the device.
    const passed = rang.before + Math.max(now - rang.since, Date.now() - rang.at)
    const left = RINGS_MS - passed
    if (left > 0) return alarms.set('limit', Math.min(left, LOOK_MS), limitRing)
    void missCall(api, call).catch(() => {})
    endRing(call.id)
  }

  const hear = (take: (row: Row) => void) => (row: Row) => {
    take(row)
    callNews.emit()
  }
  function missed() {
    probe()
    callNews.emit()
  }

  const table = 'call_sessions'
  const stops = [
    openLive(
      db,
      `incoming:${me.id}`,
      [
        { event: 'INSERT', table, hear: hear(begun) },
        { event: 'UPDATE', table, hear: hear(changed) },
      ],
      { joined: missed, missed },
    ),
    appActive.subscribe(() => appActive.get() && probe()),
    watchIncomingCall(limitRing),
    alarms.stopAll,
  ]
  return () => {
    closed = true
    for (const stop of stops) stop()
    ring(null)
  }
}
