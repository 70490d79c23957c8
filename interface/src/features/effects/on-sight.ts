import { useEffect, useEffectEvent, useRef, useSyncExternalStore } from 'react'
import { isHere, watchHere } from '@/lib/here'
import { effectMs, markEffectSeen, pickEffect } from '@/lib/messenger/effects'
import { readsBlocked, watchReadsGate } from '@/lib/reads-gate'
import { serverNow } from '@/lib/server-time'
import { useStore } from '@/lib/store'
import { later, passedSince } from '@/lib/timers'
import { useFocused } from '@/router/router'
import type { ChatBody } from '@/ui/chat/chat-body'
import { topModal } from '@/ui/kit/modal-stack'
import { playEffect } from './entry'

const SETTLES_MS = 300
/** So many at the newest end count as seen, wherever the list stands. */
const LATEST = 6

const isAttentive = () => isHere() && !readsBlocked()
function watchAttention(changed: () => void) {
  const stops = [watchHere(changed), watchReadsGate(changed)]
  return () => {
    for (const stop of stops) stop()
  }
}

/** Whether somebody looks at the messages of this chat. */
function useLooked(body: ChatBody) {
  const focused = useFocused()
  const attentive = useSyncExternalStore(watchAttention, isAttentive)
  const open = body.use(({ view }) => view === 'messages')
  const uncovered = useStore(topModal) === null
  return focused && attentive && open && uncovered
}

/** Plays the newest effect that this person hasn't seen yet, as soon as they see its message. */
export function usePlayOnSight(body: ChatBody) {
  const looked = useLooked(body)
  // An album gets its effect a moment after it came.
  const latest = body.use(({ session }) =>
    session.messages
      .slice(-LATEST)
      .map(({ id, effect }) => `${id} ${effect}`)
      .join(),
  )
  const last = useRef({ writtenAt: 0, begunAt: 0, ms: 0 })
  const look = useEffectEvent(() => {
    const { messages } = body.now().session
    const seen = body.inView.get().flatMap(row => (row.kind === 'message' ? row.message : []))
    // One of my own may be back before the answer that tells which one it is. It has played when it was sent.
    const sending = messages.some(({ effect, status }) => effect && status === 'pending')
    const all = [...seen, ...messages.slice(-LATEST)].filter(
      ({ system, mine }) => !system && !(mine && sending),
    )
    const { play, mark } = pickEffect(all, serverNow())
    const { writtenAt, begunAt, ms } = last.current
    const isOlder = play !== null && Date.parse(play.createdAt) < writtenAt
    // What waited further up comes into view a moment after the newest has begun.
    if (!play || (isOlder && passedSince(begunAt) < ms)) return markEffectSeen(mark)
    if (playEffect(body, play.effect!) === 'unready') return
    last.current = { writtenAt: Date.parse(play.createdAt), begunAt: Date.now(), ms: effectMs(play.effect!) }
    markEffectSeen(mark)
  })
  useEffect(() => (looked ? body.inView.subscribe(() => look()) : undefined), [body, looked])
  // biome-ignore lint/correctness/useExhaustiveDependencies: whatever is new there is looked at
  useEffect(() => (looked ? later(SETTLES_MS, () => look()) : undefined), [looked, latest])
}
