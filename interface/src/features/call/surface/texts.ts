/*
 * Turns the state of a call into the words and tones on its surface. The functions keep no state
 * and use no hooks: components read the stores and pass in the values, the dictionary and the
 * formatter. An empty string or null tells them to draw nothing.
 */
import type { UiDictionary } from '@/i18n/dictionary'
import type { fill as fillText } from '@/i18n/fill'
import type { Formatter } from '@/i18n/format'
import type { CallNow } from '../call-now'
import type { CallSecurity } from '../room/security'
import type { BatteryState, LinkStats } from '../room/watchers'

type Fill = typeof fillText

export type LinkInfo = { label: string; detail: string; tone: 'good' | 'fair' | 'bad' }
export type SecurityInfo = {
  tone: 'waiting' | 'secure' | 'plain'
  label: string
  emoji: string | null
  hint: string | null
}

const LOW_BATTERY = 20

/** The line under the name. */
export function callStatusText(
  { outcome, state, failure, remote, peerSeen, silentPeer, conversation }: CallNow,
  seconds: number,
  { calls }: UiDictionary,
  format: Formatter,
): string {
  // The order matters: an outcome outranks the state, and the room is looked at only after the
  // states below are ruled out. The outcome is itself the key of its text, so a new one needs an
  // entry of the same name in `calls`.
  if (outcome) return calls[outcome]
  if (state === 'failed') return failure === 'ended' ? calls.alreadyEnded : calls.failedNetwork
  if (state === 'connecting') return calls.connecting
  if (state === 'offline') return calls.demoMedia
  if (!remote.count) {
    if (!peerSeen) return calls.ringing
    // A conversation that is null counts as one of two people here, since it isn't known to be a
    // group.
    if (conversation?.kind !== 'group') return calls.peerLost
    return remote.connected ? calls.othersLeft : calls.connecting
  }
  // A muted microphone already explains the silence, so it goes before `silentPeer`, and one
  // remark at most follows the duration.
  const remark = remote.audio === 'muted' ? calls.micOff : silentPeer ? calls.noPeerAudio : null
  return [format.callDuration(seconds), remark].filter(Boolean).join(' · ')
}

/**
 * 20 percent still warns and 21 doesn't; an unknown percentage or a charging device gives null.
 */
export const batteryWarning = ({ percent, charging }: BatteryState, { calls }: UiDictionary, fill: Fill) =>
  percent !== null && percent <= LOW_BATTERY && !charging ? fill(calls.peerLowBattery, { percent }) : null

export function linkInfo(
  { rttMs, jitterMs, quality }: LinkStats,
  { calls }: UiDictionary,
  fill: Fill,
): LinkInfo {
  const grades: Record<LinkStats['quality'], [label: string, tone: LinkInfo['tone']]> = {
    excellent: [calls.linkGood, 'good'],
    good: [calls.linkFair, 'fair'],
    poor: [calls.linkPoor, 'bad'],
    lost: [calls.linkLost, 'bad'],
    unknown: ['', 'good'],
  }
  const [label, tone] = grades[quality]
  // Compared with null rather than tested for truth, so a delay of 0 ms is still told.
  const parts = [
    rttMs !== null && fill(calls.linkDelay, { ms: rttMs }),
    jitterMs !== null && fill(calls.linkJitter, { ms: jitterMs }),
  ]
  return { label, detail: parts.filter(Boolean).join(' · '), tone }
}

/** A call in which this device has no key says nothing about it. */
export function securityInfo(security: CallSecurity | null, { calls }: UiDictionary): SecurityInfo {
  // No security at all is treated like one that is waiting.
  const { state = 'waiting', reason, emoji = null } = security ?? {}
  if (state === 'waiting' || reason === 'self') return { tone: 'waiting', label: '', emoji: null, hint: null }
  if (state === 'encrypted')
    return {
      tone: 'secure',
      label: calls.e2eeOn,
      emoji: emoji?.join('  ') ?? null,
      hint: emoji && calls.e2eeCompare,
    }
  // Here the call is not encrypted. Any reason other than 'failed', or none, gets the hint about
  // an old peer.
  const hint = reason === 'failed' ? calls.e2eeFailed : calls.e2eeOldPeer
  return { tone: 'plain', label: calls.e2eeOff, emoji: null, hint }
}
