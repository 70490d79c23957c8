import type { SecretEntry } from './engine/records'

/** The other person of a chat, never the one who looks. */
export function peerOf(entry: SecretEntry, me: string | undefined): string | null {
  if (entry.kind === 'here') return entry.chat.peer
  const { initiator, peer } = entry.row
  return peer === me ? initiator : peer
}
