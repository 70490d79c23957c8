/*
 * Checks the second factor from the arithmetic of its codes up to what a session may do without
 * it. A session starts at `aal1` by password and reaches `aal2` with a code. Only staff can add a
 * factor, so tests that need one make their person staff first. The server is shared, and the last
 * test lowers its limit for codes, so it has to stay last.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { codeAt } from './factors'
import { makeStaff } from './staff'
import { authenticator, good, password, type Somebody, startTestServer, type TestServer } from './testing'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

test('codes are those that authenticator apps show', () => {
  const secret = Buffer.from('12345678901234567890')
  // A step is thirty seconds, so second 59 lies in step 1. The codes agree with the SHA-1 examples
  // of RFC 6238, cut to six digits. They are texts, or '081804' would lose its zero.
  expect([1, 37037036, 41152263, 666666666].map(step => codeAt(secret, step))).toEqual([
    '287082',
    '081804',
    '005924',
    '353130',
  ])
})

const levelOf = async ({ db }: Somebody) => {
  const { currentLevel, nextLevel } = await good(db.auth.mfa.getAuthenticatorAssuranceLevel())
  return [currentLevel, nextLevel]
}

async function joinStaff(velmoId: string) {
  const person = await server.join(velmoId)
  await server.own(query => makeStaff(query, velmoId))
  return person
}

test('a second factor guards the password, itself, and its like', async () => {
  const ann = await joinStaff('twosteps')
  const app = await authenticator(server, ann)
  // The factor is added but not yet confirmed by a code, so it doesn't raise the level that can be
  // reached.
  expect(await levelOf(ann)).toEqual(['aal1', 'aal1'])
  const verify = async ({ db }: Somebody, code: string) =>
    (await db.auth.mfa.challengeAndVerify({ factorId: app.id, code })).error?.code ?? null
  const code = await app.fresh()
  // The wrong code is chosen so that it can't be the right one by chance.
  expect(await verify(ann, code === '000000' ? '000001' : '000000')).toBe('mfa_verification_failed')
  expect(await verify(ann, code)).toBeNull()
  // A code works once, even within its time, so later steps ask for a fresh one.
  expect(await verify(ann, code)).toBe('mfa_verification_failed')

  const there = await server.signIn('twosteps')
  expect(await levelOf(there)).toEqual(['aal1', 'aal2'])
  const change = async ({ db }: Somebody) =>
    (await db.auth.updateUser({ password: 'another horse', current_password: password })).error?.code ?? null
  expect(await change(there)).toBe('insufficient_aal')
  expect((await there.db.auth.mfa.unenroll({ factorId: app.id })).error?.code).toBe('insufficient_aal')
  expect((await there.db.auth.mfa.enroll({ factorType: 'totp' })).error?.code).toBe('insufficient_aal')

  expect(await verify(there, await app.fresh())).toBeNull()
  // The level has to outlast a refresh, which gives the session a new token.
  await good(there.db.auth.refreshSession())
  expect(await levelOf(there)).toEqual(['aal2', 'aal2'])
  expect(await change(there)).toBeNull()

  const stranger = await server.join('stranger')
  // The code is right but the factor is somebody else's, and the answer doesn't reveal that it
  // exists.
  expect(await verify(stranger, await app.fresh())).toBe('mfa_factor_not_found')
  expect((await there.db.auth.mfa.unenroll({ factorId: app.id })).error).toBeNull()
})

test('nobody but staff can add one, which would keep an owner from a new password', async () => {
  const { db } = await server.join('ordinary')
  expect((await db.auth.mfa.enroll({ factorType: 'totp' })).error).toMatchObject({
    code: 'not_staff',
    status: 403,
  })
  const changed = await db.auth.updateUser({ password: 'another horse', current_password: password })
  expect(changed.error).toBeNull()
})

test('guessing the six digits ends soon', async () => {
  const ann = await joinStaff('guessed')
  const app = await authenticator(server, ann)
  await server.limit('codes', 2)
  const guess = async () =>
    (await ann.db.auth.mfa.challengeAndVerify({ factorId: app.id, code: 'none' })).error?.status
  expect([await guess(), await guess()]).toEqual([422, 422])
  // Whoever has the password could otherwise guess on for ever.
  await ann.db.functions.invoke('recovery-code', { body: { regenerate: true, password } })
  // A new recovery code doesn't reset the count: the third guess is still refused before it is
  // checked.
  expect(await guess()).toBe(429)
})
