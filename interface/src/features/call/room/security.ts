import { ConnectionState, type Participant, type Room, RoomEvent } from 'livekit-client'
import { type CallSecret, safetyEmoji } from '@/lib/calls/call-key'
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
  let told = false
  let errors: number[] = []

  function announceOff() {
    if (told || room.state !== ConnectionState.Connected) return
    told = true
    void room.localParticipant.setAttributes({ e2ee: 'off' }).catch(() => {
      told = false
    })
  }

  function giveUp() {
    forcedPlain = true
    void room.setE2EEEnabled(false).catch(() => {})
  }

  function check() {
    const peers = [...room.remoteParticipants.values()]
    if (wanted && !room.isE2EEEnabled && !forcedPlain) announceOff()
    const security = securityOf(secret, peers, forcedPlain || !room.isE2EEEnabled)
    if (security.state === 'plain' && room.isE2EEEnabled && !forcedPlain) giveUp()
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
    giveUp()
    announceOff()
    check()
  }

  const events = [
    RoomEvent.ParticipantConnected,
    RoomEvent.ParticipantDisconnected,
    RoomEvent.ParticipantAttributesChanged,
  ] as const
  for (const event of events) room.on(event, check)
  room.on(RoomEvent.EncryptionError, onError)
  check()
  return () => {
    for (const event of events) room.off(event, check)
    room.off(RoomEvent.EncryptionError, onError)
  }
}
