/*
 * Turns whatever a passkey call threw into one key for the message to show. `passkeyProblem` first
 * reduces the error to a `Failure` with plain values, then takes the first entry of `rules` that
 * fits it and the step. Where several would fit, their order decides.
 */
import { errorCode } from '@/lib/errors/errors'

/**
 * Changes the result in two places: `InvalidStateError` by itself means `exists` only in `create`,
 * and an unknown credential is `unknownKey` only in `signIn`, else `failed`.
 */
export type PasskeyStep = 'signIn' | 'create' | 'manage'

/** The keys of the dictionary's section `passkeys.errors`. */
type PasskeyProblem =
  | 'cancelled'
  | 'unknownKey'
  | 'expired'
  | 'needsCode'
  | 'tooMany'
  | 'exists'
  | 'disabled'
  | 'banned'
  | 'rateLimit'
  | 'network'
  | 'unsupported'
  | 'wrongPlace'
  | 'signedOut'
  | 'failed'

/**
 * Browsers word a failed fetch differently, so this looks for parts of the message, in capitals or
 * not.
 */
const OFFLINE =
  /network request failed|failed to fetch|load failed|fetch failed|timed out|network ?error|connection (was )?lost/i

type Failure = { name: string; code: string; status: number; message: string }

// The first that fits says what it is.
const rules: [problem: PasskeyProblem, fits: (failure: Failure, step: PasskeyStep) => boolean][] = [
  [
    'cancelled',
    ({ code, name }) =>
      code === 'ERROR_CEREMONY_ABORTED' || name === 'NotAllowedError' || name === 'AbortError',
  ],
  [
    'exists',
    ({ code, name }, step) =>
      code === 'ERROR_AUTHENTICATOR_PREVIOUSLY_REGISTERED' ||
      code === 'webauthn_credential_exists' ||
      (name === 'InvalidStateError' && step === 'create'),
  ],
  [
    'wrongPlace',
    ({ code, name }) =>
      code === 'ERROR_INVALID_RP_ID' || code === 'ERROR_INVALID_DOMAIN' || name === 'SecurityError',
  ],
  ['needsCode', ({ code }) => code === 'insufficient_aal'],
  ['tooMany', ({ code }) => code === 'too_many_passkeys'],
  ['expired', ({ code }) => code === 'webauthn_challenge_expired' || code === 'webauthn_challenge_not_found'],
  ['unknownKey', ({ code }, step) => step === 'signIn' && isUnknown(code)],
  ['failed', ({ code }) => isUnknown(code)],
  ['disabled', ({ code }) => code === 'passkey_disabled'],
  ['banned', ({ code }) => code === 'user_banned'],
  ['rateLimit', ({ code, status }) => code === 'over_request_rate_limit' || status === 429],
  ['network', ({ name, message }) => name === 'AuthRetryableFetchError' || OFFLINE.test(message)],
  [
    'signedOut',
    ({ code, name }) =>
      name === 'AuthSessionMissingError' ||
      ['session_not_found', 'bad_jwt', 'no_authorization'].includes(code),
  ],
  [
    'unsupported',
    ({ name, message }) => name === 'NotSupportedError' || /does not support WebAuthn/i.test(message),
  ],
]

/**
 * Called only when a rule is tried, so it may stand below `rules`.
 */
const isUnknown = (code: string) =>
  code === 'webauthn_verification_failed' || code === 'webauthn_credential_not_found'

export function passkeyProblem(error: unknown, step: PasskeyStep): PasskeyProblem {
  // A thrown string ends here too, whatever it says: it has no fields to test.
  if (typeof error !== 'object' || error === null) return 'failed'
  const { name, status, message } = error as Record<string, unknown>
  // Missing or oddly typed fields become empty or 0, so the rules can compare without checks; a
  // status of "429" as text counts as 0.
  const failure: Failure = {
    name: typeof name === 'string' ? name : '',
    code: errorCode(error) ?? '',
    status: typeof status === 'number' ? status : 0,
    message: typeof message === 'string' ? message : '',
  }
  return rules.find(([, fits]) => fits(failure, step))?.[0] ?? 'failed'
}
