import type { Profile } from '@/lib/messenger/records/person'
import type { SecretEntry } from './engine/records'

/** What stands before the ID of people whom no backend knows. */
export const DEMO = 'demo:'

/** By which the other person's device knows this one's. */
export function secretUserId(profile: Profile | null): string | null {
  if (!profile) return null
  return import.meta.env.VELMO_BACKEND_URL ? profile.id : `${DEMO}${profile.velmoId.toLowerCase()}`
}

/** The other person of a chat, never the one who looks. */
export function peerOf(entry: SecretEntry, me: string | null): string | null {
  if (entry.kind === 'here') return entry.chat.peer
  const { initiator, peer } = entry.row
  return peer === me ? initiator : peer
}
