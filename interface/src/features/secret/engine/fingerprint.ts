import { base64ToBytes } from '@/lib/crypto/bytes'
import { chatFingerprint, type Fingerprint } from './protocol'
import type { SecretChat } from './records'

/** Null until both keys are known. The initiator's goes first on both sides. */
export function fingerprintOf({ id, initiator, pub, peerPub }: SecretChat): Fingerprint | null {
  if (!peerPub) return null
  const [first, second] = initiator ? [pub, peerPub] : [peerPub, pub]
  return chatFingerprint(id, base64ToBytes(first), base64ToBytes(second))
}
