/*
 * Shows the call screen in a chosen state without a real connection. Each named state is a partial
 * snapshot; callIn creates a call over a messenger that is not ready and writes the snapshot
 * straight into the call's stores. Choosing a name builds a fresh call and remounts the surface. A
 * separate button sends a made-up incoming call through ring, outside the surface shown here.
 */
import { useState } from 'react'
import { createCall } from '@/features/call/call'
import type { CallNow } from '@/features/call/call-now'
import type { LinkStats } from '@/features/call/room/watchers'
import { CallSurface } from '@/features/call/surface/CallSurface'
import { notReady } from '@/lib/messenger/not-ready'
import type { ConversationView } from '@/lib/messenger/records/conversation'
import { ring } from '@/providers/messenger/incoming-call'
import { Pressable } from '@/ui/kit/Pressable'
import css from './panel.module.css'

export const title = 'A call in each of its states'

const peer = { count: 1, audio: 'live', video: false, connected: true } as const
const live = { state: 'live', remote: peer, peerSeen: true } as const
const emoji = ['🐌', '🐘', '⭐', '🧀']

/**
 * Each entry lists just what differs from the snapshot createCall starts with, so {} is an
 * untouched new call. Spread order matters: live comes first and later keys replace its fields, as
 * in "muted", where remote is rebuilt from peer with its audio changed.
 */
const states: Record<string, Partial<CallNow>> = {
  connecting: {},
  ringing: { state: 'live' },
  talking: { ...live, security: { state: 'encrypted', emoji } },
  'over a picture': {
    ...live,
    remote: { ...peer, video: true },
    camera: true,
    security: { state: 'encrypted', emoji },
  },
  muted: { ...live, muted: true, remote: { ...peer, audio: 'muted' } },
  'no sound': { ...live, remote: { ...peer, audio: 'none' }, silentPeer: true },
  'in the clear': {
    ...live,
    security: { state: 'plain', emoji: null, reason: 'failed' },
    battery: { percent: 12, charging: false },
  },
  'peer lost': { state: 'live', peerSeen: true },
  declined: { outcome: 'declined' },
  'no answer': { outcome: 'noAnswer' },
  ended: { outcome: 'ended' },
  'not connected': { state: 'failed', failure: 'network' },
  'over already': { state: 'failed', failure: 'ended' },
  demo: { state: 'offline' },
}

const link: LinkStats = { rttMs: 48, jitterMs: 3, quality: 'good' }
const conversation = { title: 'Айгерим Омарова', initials: 'АО', avatarColor: '#E0603C' } as ConversationView

/**
 * The stores are filled after creation, because createCall takes a wish and not a state. The
 * current value is spread first, then the conversation, then the given state, so fields the state
 * leaves out keep their initial values. Seconds are set to 65, just over a minute, to show minutes
 * and seconds together.
 */
function callIn(state: Partial<CallNow>) {
  const wish = { conversationId: 'c', video: false, joining: false, callId: null, agreed: true }
  const call = createCall(wish, { api: notReady, line: null, screen: '', fallbackTitle: 'Call' })
  call.now.set({ ...call.now.get(), conversation, ...state })
  call.seconds.set(65)
  call.link.set(link)
  return call
}

const ringNow = () =>
  ring({
    id: 'sample',
    conversationId: 'c-aigerim',
    video: true,
    title: conversation.title,
    initials: 'АО',
    color: '#E0603C',
    startedAt: Date.now(),
    group: false,
  })

export default function Calls() {
  const [name, setName] = useState('talking')
  // The initializer is a function so that a call is created once on mount and not on each render.
  const [call, setCall] = useState(() => callIn(states.talking!))
  // Both updates land in one render, so the surface, keyed by name, mounts anew together with its
  // new call and carries no local state over from the previous one.
  const choose = (next: string) => {
    setName(next)
    setCall(callIn(states[next]!))
  }
  return (
    <div className={css.column}>
      <div className={css.row}>
        {Object.keys(states).map(each => (
          <Pressable key={each} aria-pressed={each === name} onPress={() => choose(each)}>
            {each}
          </Pressable>
        ))}
        <Pressable onPress={ringNow}>Somebody calls</Pressable>
      </div>
      <div style={{ position: 'relative', height: 680, background: '#2a6f4e' }}>
        <CallSurface key={name} call={call} onFlip={null} onMinimize={() => {}} onEffect={() => {}} />
      </div>
    </div>
  )
}
