/*
 * Runs the registration of push tokens against a test server, with a made-up phone in place of the
 * system. The tests count calls to `rpc` and then read the token table, so both the traffic and
 * the result are checked. Several of them start calls at once or delay an answer to fix the order
 * of sign-in and sign-out. Presentation is tested here as well; it works on module state and needs
 * no server.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { en } from '@/i18n/en'
import { good, type Somebody, startTestServer, type TestServer } from '../../../../server/testing'
import { setRecordingAudio } from '../audio/focus'
import { diagnosePush } from './diagnosis'
import { lastNotificationDecisions, presentNotification } from './presentation'
import { keepHidePushPreview } from './preview'
import { createRegistration } from './registration'
import { setVisibleConversation } from './visible'

let server: TestServer
let people = 0
beforeAll(async () => {
  server = await startTestServer()
})
// Each test gets its own empty storage, so a kept preview setting can't change the number of
// registrations in the next one.
beforeEach(() => {
  const kept = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, text: string) => void kept.set(key, text),
    removeItem: (key: string) => void kept.delete(key),
  })
})
afterEach(() => {
  server.heal()
  vi.unstubAllGlobals()
})
afterAll(() => server.close())

/**
 * The counter gives each person a new name, since the tests share one server.
 */
const join = () => server.join(`pushed${people++}`)
const phone = (token: string) => ({
  permission: async () => ({ status: 'granted' }),
  token: async () => token,
})
/**
 * There is no filter by person: the expectations count on the server showing each account just its
 * own rows.
 */
const tokensOf = async ({ db }: Somebody) =>
  (await good(db.from('push_tokens').select('token'))).map(({ token }) => token)

it('registers anew only when something has changed', async () => {
  const ann = await join()
  const asked = vi.spyOn(ann.db, 'rpc')
  const { refresh, reclaim, own } = createRegistration(ann.db, phone('a1'))
  expect(own()).toEqual([])
  // Two refreshes at the same time end in one call.
  await Promise.all([refresh(), refresh()])
  expect(asked).toHaveBeenCalledTimes(1)
  // The preview setting is part of what is registered: changing it costs one more call, and the
  // second refresh after it none.
  keepHidePushPreview(true)
  await refresh()
  await refresh()
  expect(asked).toHaveBeenCalledTimes(2)
  // `reclaim` registers even though nothing has changed here, as the server may have dropped the
  // token.
  await reclaim()
  expect(asked).toHaveBeenCalledTimes(3)
  expect([own(), await tokensOf(ann)]).toEqual([['a1'], ['a1']])
})

it('registers with a backend that has no function for it', async () => {
  const ann = await join()
  server.hide('claim_push_token()')
  const asked = vi.spyOn(ann.db, 'rpc')
  await createRegistration(ann.db, phone('b1')).refresh()
  // One call more than usual is expected when the function is missing, and the token has to reach
  // the table all the same.
  expect(asked).toHaveBeenCalledTimes(2)
  expect(await tokensOf(ann)).toEqual(['b1'])
})

it('finds out where the way of a notification ends', async () => {
  const ann = await join()
  const texts = en.pushCheck
  const system = { ...phone('check-this-token'), notify: async () => {}, onArrival() {}, setCategories() {} }
  const registration = createRegistration(ann.db, system)
  const well = await diagnosePush(texts, { system, db: ann.db, registration })
  // The first two lines, on the device and the permission, are skipped. The token is cut after 12
  // characters: "check-this-token" shows as "check-this-t…".
  expect([well.ok, well.lines.slice(2, 5)]).toEqual([
    true,
    ['✓ Token received: check-this-t…', '✓ Token written to the server', '✓ Devices on the server: 1'],
  ])
  server.fail({ on: 'claim_push_token', answer: { status: 403, json: { code: '42501', message: 'No' } } })
  const refused = await diagnosePush(texts, { system, db: ann.db, registration })
  expect([refused.ok, refused.lines[3]]).toEqual([false, expect.stringContaining('did not accept')])
  const none = await diagnosePush(texts, { system: null, db: ann.db, registration })
  expect(none).toEqual({ ok: false, lines: [`✗ ${texts.notDevice}`] })
})

it('leaves nothing behind at a sign-out, however late the registration arrives', async () => {
  const ann = await join()
  const device = createRegistration(ann.db, phone('c1'))
  server.fail({ on: 'claim_push_token', times: 1, delayMs: 300 })
  const late = device.refresh()
  // After 100 ms the registration, held up for 300, should still be under way when the sign-out
  // begins. A `forget` that didn't reckon with it would leave the late token behind.
  await new Promise(resolve => setTimeout(resolve, 100))
  await Promise.all([late, device.forget(Promise.resolve(ann.db))])
  expect(await tokensOf(ann)).toEqual([])

  // Now the other way round: `forget` waits 200 ms for its client while a refresh is already asked
  // for. The refresh must take effect last, or the new sign-in would be left without its token.
  const slowly = new Promise<Somebody['db']>(resolve => setTimeout(resolve, 200, ann.db))
  await Promise.all([device.forget(slowly), device.refresh()])
  expect(await tokensOf(ann)).toEqual(['c1'])
})

it('a device that is signed out from another one gets nothing more, and the next person takes it over', async () => {
  const ann = await join()
  const tablet = await server.signIn(ann.velmoId)
  await createRegistration(ann.db, phone('d1')).refresh()
  await createRegistration(tablet.db, phone('d2')).refresh()
  await good(ann.db.rpc('revoke_other_devices', { p_keep_tokens: ['d1'] }))
  expect(await tokensOf(ann)).toEqual(['d1'])
  const bob = await join()
  // The same token claimed by another account moves there, so the earlier owner's list is empty
  // afterwards.
  await createRegistration(bob.db, phone('d1')).refresh()
  expect([await tokensOf(ann), await tokensOf(bob)]).toEqual([[], ['d1']])
})

it('only what comes from elsewhere shows, and nothing sounds into a recording', () => {
  setVisibleConversation('here')
  const from = (conversationId: string) => ({ body: { data: { conversationId } } })
  expect(presentNotification(from('here'))).toMatchObject({ banner: false, sound: false, badge: true })
  expect(presentNotification(from('there'))).toMatchObject({ banner: true, list: true, sound: true })
  // The id sits below the depth that is searched, so the sender stays unknown and the banner
  // shows, although that very conversation is open.
  expect(presentNotification({ a: { b: { c: from('here') } } }).banner).toBe(true)
  setRecordingAudio('voice', true)
  expect(presentNotification(from('there')).banner).toBe(false)
  setRecordingAudio('voice', false)
  // Newest first; the null belongs to the notification that was nested too deep.
  expect(lastNotificationDecisions().map(({ from, shown }) => [from, shown])).toEqual([
    ['there', false],
    [null, true],
    ['there', true],
    ['here', false],
  ])
  // The open conversation is kept in a module and would otherwise outlast this test.
  setVisibleConversation(null)
})
