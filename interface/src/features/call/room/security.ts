import { ConnectionState, type Participant, type Room, RoomEvent } from 'livekit-client'
import { type CallSecret, safetyEmoji } from '@/lib/calls/call-key'
import { pause } from '@/lib/timers'
import { callDiag } from '../journal'

export type CallSecurity = {
  state: 'plain' | 'waiting' | 'encrypted'
  /** With one other person, whose device is known. */
  emoji: string[] | null
  /** Why it is plain: no key here; a key that didn't fit; none or another one there. */
  reason?: 'self' | 'failed' | 'peer'
}

type Peer = Pick<Participant, 'attributes'>

const ERRORS = 3
const ERRORS_WITHIN_MS = 5000
const TELL_AGAIN_MS = 1000

const plain = (reason: CallSecurity['reason']): CallSecurity => ({ state: 'plain', emoji: null, reason })

/** What each device tells of its key decides; `forcedPlain`: this one has given encryption up. */
export function securityOf(
  secret: CallSecret | null,
  peers: readonly Peer[],
  forcedPlain: boolean,
): CallSecurity {
  if (!secret) return plain('self')
  if (peers.some(({ attributes }) => attributes.e2ee === 'off')) return plain('failed')
  if (forcedPlain || peers.some(({ attributes }) => attributes.e2ee !== secret.fingerprint))
    return plain('peer')
  const [peer, ...others] = peers
  if (!peer) return { state: 'waiting', emoji: null }
  const publicKey = others.length ? undefined : secret.peers.get(peer.attributes.dk ?? '')
  const emoji = publicKey ? safetyEmoji(secret.ownPublicKey, publicKey, secret.key) : null
  return { state: 'encrypted', emoji }
}

/**
 * Watches whether all in the room encrypt with the same key. If not, nobody would see or hear anybody, so this side
 * goes on in the clear and says so: for good, as long as the room lasts.
 */
export function guardSecurity(
  room: Room,
  wanted: CallSecret | null,
  tell: (security: CallSecurity) => void,
): () => void {
  const secret = room.isE2EEEnabled ? wanted : null
  let forcedPlain = false
  let failed = false
  /** What the others are told in place of the key's name: whoever comes later goes by it. */
  let word: 'off' | 'plain' | null = null
  let telling = false
  let errors: number[] = []

  async function announce() {
    const me = room.localParticipant
    const isKnown = !word || me.attributes.e2ee === word
    if (isKnown || telling || room.state !== ConnectionState.Connected) return
    telling = true
    await me.setAttributes({ e2ee: word! }).catch(() => pause(TELL_AGAIN_MS))
    telling = false
    void announce()
  }

  function giveUp() {
    forcedPlain = true
    word ??= 'plain'
  }

  function check() {
    const peers = [...room.remoteParticipants.values()]
    const said = room.localParticipant.attributes.e2ee
    // Before a reload: the others still go by it.
    if (!forcedPlain && (said === 'off' || said === 'plain')) {
      word ??= said
      giveUp()
    }
    if (wanted && !room.isE2EEEnabled && !forcedPlain) word = 'off'
    const security = securityOf(secret, peers, forcedPlain || !room.isE2EEEnabled)
    if (security.state === 'plain' && room.isE2EEEnabled && !forcedPlain) giveUp()
    if (forcedPlain && room.isE2EEEnabled) void room.setE2EEEnabled(false).catch(() => {})
    void announce()
    const reason = security.reason ? ` (${security.reason})` : ''
    const known = JSON.stringify(peers.map(({ attributes }) => attributes.e2ee ?? '-'))
    callDiag(`сторож: ${security.state}${reason}, собеседники ${known}, шифруем=${room.isE2EEEnabled}`)
    tell(failed && security.state === 'plain' ? { ...security, reason: 'failed' } : security)
  }

  function onError(error: Error) {
    callDiag(`ошибка расшифровки: ${error?.message ?? error}`)
    if (failed || forcedPlain || !room.isE2EEEnabled) return
    const now = performance.now()
    errors = [...errors.filter(at => now - at <= ERRORS_WITHIN_MS), now]
    if (errors.length < ERRORS) return
    failed = true
    word = 'off'
    giveUp()
    check()
  }

  const events = [
    RoomEvent.ParticipantConnected,
    RoomEvent.ParticipantDisconnected,
    RoomEvent.ParticipantAttributesChanged,
    // A slow worker may seal only now.
    RoomEvent.ParticipantEncryptionStatusChanged,
    // Nobody may have kept what was told before.
    RoomEvent.Reconnected,
  ] as const
  for (const event of events) room.on(event, check)
  room.on(RoomEvent.EncryptionError, onError)
  check()
  return () => {
    for (const event of events) room.off(event, check)
    room.off(RoomEvent.EncryptionError, onError)
  }
}
