/*
 * Tries the star map through the same calls a client makes, against a test server with its own
 * clock. Ann and Bob are shared and their stars stay between tests, so the order matters: the
 * first test lights both stars, the second puts out Ann's, and the last looks for Bob's on the
 * map. `light` gives null when a star was set and otherwise the word of the refusal.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer, word } from './testing'

let server: TestServer
let ann: Somebody
let bob: Somebody
beforeAll(async () => {
  server = await startTestServer()
  ann = await server.join('annie')
  bob = await server.join('bobby')
})
afterAll(() => server.close())

const light = ({ db }: Somebody, p_x: unknown, p_y: unknown) => word(db.rpc('set_my_star', { p_x, p_y }))
const handles = async () =>
  (await good(ann.db.rpc('star_map'))).map(({ handle }: { handle: string }) => handle)
const marks = async () => await good(bob.db.rpc('star_marks', { p_ids: [ann.id, bob.id] }))

test('one spot is for one star, and nobody stands at the centre or outside the sky', async () => {
  // Both ask at once for spots about 0.03 apart. Either may win, so the outcome is sorted and the
  // winner is looked up afterwards.
  const both = await Promise.all([light(ann, 0.5, 0.5), light(bob, 0.52, 0.52)])
  expect(both.toSorted()).toEqual(['SK002', null].toSorted())
  const [first, second] = both[0] === null ? [ann, bob] : [bob, ann]
  // A star isn't in its own way: it may move by 0.01.
  expect(await light(first, 0.51, 0.5)).toBe(null)
  expect(await light(second, 0.1, 0.05)).toBe('SK001')
  for (const [x, y] of [
    [1.1, 0],
    ['NaN', 0.5],
    ['Infinity', 0.5],
    [null, 0.5],
  ])
    expect(await light(second, x, y)).not.toBe(null)
  expect(await good(second.db.rpc('my_star'))).toEqual([])
  expect(await light(second, -0.5, 0.5)).toBe(null)
  expect(await good(second.db.rpc('my_star'))).toEqual([{ x: -0.5, y: 0.5 }])
})

test('a star that is put out leaves the map at once, and its person stays a pioneer', async () => {
  expect(new Set(await handles())).toEqual(new Set(['annie', 'bobby']))
  // Compared as sets, since the race above decides who is pioneer 1.
  expect(new Set((await marks()).map(({ pioneer }: { pioneer: number }) => pioneer))).toEqual(new Set([1, 2]))
  await ann.db.rpc('remove_my_star')
  expect(await handles()).toEqual(['bobby'])
  const mark = (await marks()).find(({ user_id }: { user_id: string }) => user_id === ann.id)
  expect(mark).toMatchObject({ lit_at: null, pioneer: expect.any(Number) })
})

test('the sixth move of a day is refused, and a refused spot is none', async () => {
  const eve = await server.join('evelyn')
  expect(await light(eve, 0.9, -0.9)).toBe(null)
  // The five moves go to 0.8, 0.7, 0.6, 0.5 and 0.4. Neither the first lighting nor the refused
  // tries at the centre count, and putting the star out in the third round doesn't start the count
  // again.
  for (let n = 1; n <= 5; n++) {
    expect(await light(eve, 0, 0)).toBe('SK001')
    if (n === 3) await eve.db.rpc('remove_my_star')
    expect(await light(eve, 0.9 - n / 10, -0.9)).toBe(null)
  }
  expect(await light(eve, 0.9, -0.9)).toBe('SK003')
  await server.advance(25 * 3_600_000)
  expect(await light(eve, 0.9, -0.9)).toBe(null)
})

test('whoever writes more shines brighter', async () => {
  const chat = await good(bob.db.rpc('open_dm', { p_other: ann.id }))
  const activity = async () =>
    (await good(ann.db.rpc('star_map'))).find(({ handle }: { handle: string }) => handle === 'bobby').activity
  const before = await activity()
  await good(bob.db.from('messages').insert({ conversation_id: chat, body: 'Hi' }).select('id'))
  const after = await activity()
  expect(after).toBeGreaterThan(before)
  expect(after).toBeLessThanOrEqual(1)
})
