/*
 * Signs in with a passkey through the system's dialog, and then revokes the older session that the
 * new one replaces. The saved accounts are read before the dialog, the sign-in runs inside
 * `runAuthOp`, and the two lists of facts meet only once there is a session.
 */
import { currentText } from '@/i18n/i18n'
import { listAccounts } from '@/lib/accounts/saved'
import { supersededSession } from '@/lib/accounts/session-id'
import { backendClient } from '@/lib/backend/client'
import { errorCode } from '@/lib/errors/errors'
import { passkeyProblem } from '@/lib/passkeys/problems'
import { withPasskeyDialog } from '@/lib/passkeys/system-dialog'
import { endAdding } from './adding'
import { runAuthOp } from './operations'
import { changeAuth } from './state'

/** `cancelled`: the person closed the system's dialog, or something else did. */
export async function loginWithPasskey(): Promise<'signed' | 'cancelled'> {
  const { errors } = currentText().passkeys
  const db = backendClient
  if (!db) throw new Error(errors.unsupported)
  // Before the new session takes the place of the old one; the dialog doesn't wait for it.
  const before = listAccounts().catch(() => [])
  const { session, error } = await withPasskeyDialog(signal =>
    runAuthOp(async () => {
      const { data, error } = await db.auth.signInWithPasskey({ options: { signal } })
      const left = data?.session ? endAdding() : null
      // Whoever signs in to the very account they left gets its profile back, which `startAdding`
      // had cleared.
      if (left && left.id === data?.session?.user.id) changeAuth({ profile: left })
      return { session: data?.session, error: error as unknown }
    }),
  ).catch((error: unknown) => ({ session: null, error }))
  if (!session) {
    const problem = passkeyProblem(error, 'signIn')
    // A closed dialog is an answer, not an error.
    if (problem === 'cancelled') return 'cancelled'
    console.warn('[passkeys] вход не удался:', problem, errorCode(error) ?? (error as Error | null)?.name)
    throw new Error(errors[problem])
  }
  const old = supersededSession(await before, session)
  // The client library sends the request only when `then` is called, so the empty call is needed.
  if (old) void db.rpc('revoke_device', { p_id: old }).then()
  return 'signed'
}
