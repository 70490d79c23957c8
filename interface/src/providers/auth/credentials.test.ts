import type { Session } from '@supabase/supabase-js'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { serverClock } from '@/lib/server-time'
import { password, type Somebody, startTestServer, type TestServer } from '../../../../server/testing'
import {
  changePassword,
  createRecoveryPhrase,
  deleteAccount,
  login,
  recoverAccess,
  register,
  verifyPassword,
} from './credentials'
import { changeAuth } from './state'

let server: TestServer
let ann: Somebody
const kept = new Map<string, string>()

vi.mock('@/lib/backend/client', () => ({
  get backendClient() {
    return ann?.db ?? null
  },
  createSideClient: () => server.client(),
}))
const stored = vi.hoisted(() => ({ session: null as Session | null }))
vi.mock('@/lib/backend/session', async load => ({
  ...(await load<typeof import('@/lib/backend/session')>()),
  readStoredSession: () => stored.session,
}))
vi.mock('@/i18n/i18n', async () => {
  const { en } = await import('@/i18n/en')
  return { currentText: () => en }
})

beforeAll(async () => {
  server = await startTestServer()
})
beforeEach(async ({ task }) => {
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, text: string) => kept.set(key, text),
    removeItem: (key: string) => kept.delete(key),
  })
  const velmoId = `ann${task.id.replace(/\W/g, '').slice(-12).toLowerCase()}`
  ann = await server.join(velmoId)
  changeAuth({ profile: { id: ann.id, velmoId, displayName: 'Ann', avatarColor: '#123456' } })
})
afterAll(() => server.close())

/** "correct horse" as a phone may write it. */
const asCopied = 'correct\u00A0horse\u200B'

test('a code that a copy has changed is understood', async () => {
  await login(` @${ann.velmoId.toUpperCase()}`, asCopied)
  expect(await verifyPassword(asCopied)).toEqual({ verdict: 'ok', password })
  expect(await verifyPassword('wrong horse')).toEqual({ verdict: 'wrong', password: 'wrong horse' })
  await expect(login(ann.velmoId, 'wrong horse')).rejects.toThrow('Wrong Velmo ID or access code')
  await server.limit('sign_ins', 0)
  await expect(login(ann.velmoId, password)).rejects.toThrow('Too many sign-in attempts')
  await server.limit('sign_ins', 100)
})

test('blanks around a copied code are left out; an older code that was stored with them goes on working', async () => {
  const velmoId = `new${ann.velmoId.slice(3)}`
  const copied = '\u200B dash\u2014and horse\n'
  await register(velmoId, copied, 'New')
  await server.signIn(velmoId, 'dash\u2014and horse')
  await login(velmoId, copied)
  const { phrase } = await createRecoveryPhrase()
  await recoverAccess(velmoId, phrase, ' another horse ')
  await server.signIn(velmoId, 'another horse')
  const older = { velmoId: `old${ann.velmoId.slice(3)}`, password: ' old horse ', displayName: 'Old' }
  await ann.db.functions.invoke('register-id', { body: older })
  await login(older.velmoId, older.password)
  await register(older.velmoId, older.password, 'Old')
})

test.each([-60, 0, 10])(
  'an account is new when it was just made, with a clock %i min ahead',
  async minutes => {
    const ahead = minutes * 60_000
    serverClock.set(() => Date.now() - ahead)
    const velmoId = `just${ann.velmoId.slice(3)}`
    const isNew = async (madeAgo: number) => {
      const { data } = await ann.db.auth.getSession()
      const created_at = new Date(Date.now() - ahead - madeAgo).toISOString()
      const expires_at = Math.round(Date.now() / 1000) + data.session!.expires_in
      stored.session = { ...data.session!, expires_at, user: { ...data.session!.user, created_at } }
      return register(velmoId, password, 'New')
    }
    expect([await isNew(1000), await isNew(1_800_000)]).toEqual([true, false])
    serverClock.set(() => Date.now())
  },
)

test('a change whose answer was lost counts as done', async () => {
  await expect(changePassword('wrong horse', 'brand new horse')).rejects.toThrow(
    'current access code is wrong',
  )
  await expect(changePassword(password, 'short')).rejects.toThrow('did not accept this code')
  server.fail({ on: 'PUT /sb/auth/v1/user', times: 1, loseAnswer: true })
  await changePassword(asCopied, 'brand new horse')
  await server.signIn(ann.velmoId, 'brand new horse')
})

test('what the access code guards asks for it, and an account that is deleted is gone', async () => {
  expect((await createRecoveryPhrase()).phrase.split(' ')).toHaveLength(12)
  expect(await createRecoveryPhrase()).toEqual({ phrase: '', othersSignedOut: false })
  await expect(createRecoveryPhrase(true)).rejects.toMatchObject({ code: 'password_needed' })
  await expect(deleteAccount()).rejects.toMatchObject({ code: 'password_needed' })
  await expect(deleteAccount('wrong horse')).rejects.toMatchObject({
    code: 'password_wrong',
    message: 'The access code is wrong',
  })
  await deleteAccount(asCopied)
  await expect(server.signIn(ann.velmoId)).rejects.toMatchObject({ code: 'invalid_credentials' })
})
