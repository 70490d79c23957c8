/*
 * Pins down the small decisions around passkeys and sign-in with tables and direct calls; no
 * dialog is opened and no server is asked. Errors are judged together with the step they came
 * from, browser agents become labels, and a place is told whether passkeys work there. The last
 * test covers which saved session a new sign-in replaces.
 */
import { expect, it } from 'vitest'
import { supersededSession } from '@/lib/accounts/session-id'
import { config } from '@/lib/config'
import { passkeyDeviceLabel } from './names'
import { type PasskeyStep, passkeyProblem } from './problems'
import { passkeyReach } from './reach'

// The same error can mean different things: InvalidStateError is "exists" while creating but
// "failed" at sign-in. The bare string "Failed to fetch" is no network problem, whereas a
// TypeError with that text is.
it.each<[error: unknown, step: PasskeyStep, problem: string]>([
  [null, 'create', 'failed'],
  ['Failed to fetch', 'create', 'failed'],
  [{ name: 'NotAllowedError' }, 'manage', 'cancelled'],
  [{ name: 'InvalidStateError' }, 'create', 'exists'],
  [{ name: 'InvalidStateError' }, 'signIn', 'failed'],
  [{ code: 'webauthn_credential_not_found' }, 'signIn', 'unknownKey'],
  [{ code: 'webauthn_credential_not_found', status: 429 }, 'manage', 'failed'],
  [{ code: 'webauthn_challenge_not_found' }, 'signIn', 'expired'],
  [{ code: 'insufficient_aal', status: 403 }, 'manage', 'needsCode'],
  [{ status: 429 }, 'signIn', 'rateLimit'],
  [new TypeError('Failed to fetch'), 'create', 'network'],
  [{ name: 'AuthSessionMissingError' }, 'manage', 'signedOut'],
  [new Error('Browser does not support WebAuthn'), 'signIn', 'unsupported'],
])('%o at %s is %s', (error, step, problem) => {
  expect(passkeyProblem(error, step)).toBe(problem)
})

const chrome = 'Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 Chrome/124.0 Safari/537.36'
// Edge's agent also contains Chrome and Safari, so the narrower name has to win. An agent that
// fits nothing gives an empty label.
it.each([
  [`${chrome} Edg/124.0`, 'Edge · Windows'],
  [chrome, 'Chrome · Windows'],
  ['Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15) Version/17.4 Safari/605.1', 'Safari · Mac'],
  ['Mozilla/5.0 (Linux; Android 14) Safari/605.1', 'Android'],
  ['curl', ''],
])('a key made by %s is called "%s"', (agent, label) => {
  expect(passkeyDeviceLabel(agent)).toBe(label)
})

it('passkeys work in a browser that knows them, on our own pages', () => {
  const [origin = ''] = config.passkeyOrigins
  const here = { os: 'web', desktop: false, webAuthn: true, origin }
  expect(passkeyReach(here)).toBe('here')
  expect(passkeyReach({ ...here, desktop: true })).toBe('desktop')
  expect(passkeyReach({ ...here, webAuthn: false })).toBe('browser')
  // This origin begins with ours but belongs to another host, so comparing prefixes would wrongly
  // accept it.
  expect(passkeyReach({ ...here, origin: `${origin}.example.org` })).toBe('browser')
})

it('a new sign-in ends the same person’s session before it, and no other', () => {
  // Shaped like a JWT, of which only the middle part matters. Without an argument JSON.stringify
  // drops the key, which gives a token that names no session.
  const token = (session_id?: string) =>
    `x.${Buffer.from(JSON.stringify({ session_id })).toString('base64url')}.x`
  const next = { access_token: token('new'), user: { id: 'ann' } }
  const saved = (id: string, session?: string) => [{ id, accessToken: token(session) }]
  expect(supersededSession(saved('ann', 'old'), next)).toBe('old')
  for (const none of [saved('bob', 'old'), saved('ann'), saved('ann', 'new'), []])
    expect(supersededSession(none, next)).toBeNull()
})
