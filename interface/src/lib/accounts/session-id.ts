import { base64ToBytes } from '@/lib/crypto/bytes'
import type { SavedAccount } from './saved'

/** The session that an access token belongs to. */
export function sessionIdOf(token?: string | null): string | null {
  try {
    const claims = token!.split('.')[1]!.replaceAll('-', '+').replaceAll('_', '/')
    const { session_id: id } = JSON.parse(new TextDecoder().decode(base64ToBytes(claims)))
    return typeof id === 'string' && id ? id : null
  } catch {
    return null
  }
}

type NewSession = { access_token: string; user: { id: string } }

/** The session that this device had for the same person before. */
export function supersededSession(
  saved: readonly Pick<SavedAccount, 'id' | 'accessToken'>[],
  { access_token: token, user }: NewSession,
): string | null {
  const before = sessionIdOf(saved.find(({ id }) => id === user.id)?.accessToken)
  return before === sessionIdOf(token) ? null : before
}
