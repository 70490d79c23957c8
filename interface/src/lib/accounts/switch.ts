import type { Session } from '@supabase/supabase-js'
import type { BackendClient } from '@/lib/backend/client'
import { isNetworkError } from '@/lib/errors/errors'
import { boundedWait, pause } from '@/lib/timers'
import { type Failure, keysRefused } from './keys-refused'

const BUDGET_MS = 20_000
const PRESENT_MS = 4000
const TRIES = 3
const APART_MS = 1000

type Auth = BackendClient['auth']

/** The library's own note of the refresh that failed last; for a minute it doesn't try that token again. */
type Notes = { lastRefreshFailure?: { refreshToken: string } | null }

export type SwitchResult =
  | { kind: 'switched'; session: Session }
  /** The saved keys are dead. */
  | { kind: 'refused'; error: unknown }
  | { kind: 'offline'; error: unknown }

type Options = {
  budgetMs?: number
  /** Runs once a refresh of the present session is over. */
  settled?: () => Promise<unknown>
}

/** Signs in to a saved account. The present one stays until the other is there. */
export async function switchSession(
  auth: Auth,
  { id, refreshToken }: { id: string; refreshToken: string },
  { budgetMs = BUDGET_MS, settled }: Options = {},
): Promise<SwitchResult> {
  const deadline = Date.now() + budgetMs
  const left = () => deadline - Date.now()
  const notes = auth as unknown as Notes
  const present = await boundedWait(auth.getSession(), Math.min(PRESENT_MS, left()))
  // The library would drop an expired session for the other one's refusal.
  if (isNetworkError(present?.error)) return { kind: 'offline', error: present?.error }
  if (settled) await boundedWait(settled(), Math.max(0, left()))

  let error: unknown = null
  for (let tries = 1; tries <= TRIES && left() > 0; tries++) {
    if (notes.lastRefreshFailure?.refreshToken === refreshToken) notes.lastRefreshFailure = null
    const asked = auth.refreshSession({ refresh_token: refreshToken })
    const answer = await boundedWait(
      asked.then(
        value => value,
        thrown => ({ data: { session: null }, error: thrown as unknown }),
      ),
      left(),
    )
    if (!answer) break
    const { session } = answer.data
    if (session?.user.id === id) return { kind: 'switched', session }
    error = answer.error ?? new Error('account-switch: ответ пришёл про другой аккаунт')
    const concerned = notes.lastRefreshFailure?.refreshToken ?? refreshToken
    if (keysRefused(error) && concerned === refreshToken) return { kind: 'refused', error }
    // Another refresh was faster: this one can go at once.
    if ((error as Failure).name === 'AuthRefreshDiscardedError') continue
    if (tries < TRIES && left() > 0) await pause(Math.min(APART_MS, left()))
  }
  return { kind: 'offline', error }
}
