/*
 * Four members of one group call each other here, each in a page of their own, and the tests read
 * what every side sees and hears ring. Where the screen is not enough, running counts the active
 * calls in the server's own table. Server, people and group are made once and shared; after each
 * test the pages are closed and leftover calls ended, so that each test starts from silence.
 */
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp, closePages, dialogsGone, newPage } from './support/app'
import { openCaller, press, says, talking } from './support/callers'

let server: TestServer
let people: Record<'ann' | 'bob' | 'eve' | 'dan', Somebody>
let group: string
beforeAll(async () => {
  server = await startTestServer({ control: true })
  // The limit on calls is raised far above what these tests place.
  await server.limit('calls', 1000)
  const join = server.join
  const [ann, bob, eve, dan] = await Promise.all([
    join('annie'),
    join('bobby'),
    join('evelyn'),
    join('danny'),
  ])
  people = { ann, bob, eve, dan }
  const others = [bob, eve, dan]
  // Each of the three lets everybody invite them before Ann creates the group with them as
  // members.
  for (const { db } of others) await db.rpc('set_group_invites', { p_value: 'everyone' })
  const members = { p_title: 'Crew', p_member_ids: others.map(({ id }) => id) }
  group = (await good(ann.db.rpc('create_group', members))).id
})
afterAll(async () => {
  await closeApp()
  await server.close()
})
afterEach(async () => {
  // The pages go first, so that none of them is still in a call when the leftover rows are marked
  // as ended.
  await closePages()
  await server.own(query => query("update call_sessions set status = 'ended' where status = 'active'"))
})

/**
 * The last argument decides whether this page has the key for encrypted calls; one test opens Eve
 * without it.
 */
const open = (who: keyof typeof people, hasKey = true) => openCaller(server, people[who], group, hasKey)
const accept = (page: Page) => press(page, 'Accept')
const decline = (page: Page) => press(page, 'Decline')
const hangUp = (page: Page) => press(page, 'End call')
const rings = (page: Page) => page.getByRole('button', { name: 'Accept' })
const running = async () =>
  (await server.own(query => query("select id from call_sessions where status = 'active'"))).length

test('once somebody without the key was there, nobody reads that the call is encrypted', async () => {
  const [ann, bob, eve, dan] = await Promise.all([open('ann'), open('bob'), open('eve', false), open('dan')])
  await press(ann, 'Voice call')
  await accept(bob)
  await Promise.all([ann, bob].map(page => says(page, 'END-TO-END ENCRYPTED')))
  await accept(eve)
  await Promise.all([ann, bob].map(page => says(page, 'NOT ENCRYPTED')))
  // The mark has to outlast Eve: she has left, and Dan, who joins next, has the key, yet all three
  // still read that the call is not encrypted.
  await hangUp(eve)
  await accept(dan)
  await Promise.all([ann, bob, dan].map(page => says(page, 'NOT ENCRYPTED')))
})

test('two who call at once are in one call, and a call that all have just left rings anew', async () => {
  const [ann, bob, eve] = await Promise.all([open('ann'), open('bob'), open('eve')])
  // Both press at the same moment. One active row proves that the two presses ended in one call
  // and not in two.
  await Promise.all([ann, bob].map(page => press(page, 'Voice call')))
  await Promise.all([ann, bob].map(talking))
  expect(await running()).toBe(1)
  // Eve refuses the first call, so a button to press on her page later can only come from a new
  // ring.
  await decline(eve)
  await Promise.all([ann, bob].map(hangUp))
  // Within a second a press counts as the same one.
  await ann.waitForTimeout(1000)
  expect(await rings(eve).count()).toBe(0)
  await press(ann, 'Voice call')
  await Promise.all([bob, eve].map(decline))
  // Bob and Eve have refused, but Ann is still in the call, so it goes on running.
  expect(await running()).toBe(1)
})

test('a call that I refuse on one device rings on none of mine, and goes on for the others', async () => {
  const [ann, bob, again, eve] = await Promise.all([open('ann'), open('bob'), open('bob'), open('eve')])
  await press(ann, 'Voice call')
  await Promise.all([bob, again, eve].map(page => rings(page).waitFor()))
  await decline(bob)
  await rings(again).waitFor({ state: 'detached' })
  // This page of Bob's opens after the refusal and must stay silent too. It gets 1.5 s in which a
  // ring could appear, while Eve's page goes on ringing.
  const late = await open('bob')
  await late.waitForTimeout(1500)
  expect(await Promise.all([bob, again, late, eve].map(page => rings(page).count()))).toEqual([0, 0, 0, 1])
})

test('while one page of mine is in a call, a group’s call rings on none of them, and none calls', async () => {
  const dm = await good(people.ann.db.rpc('open_dm', { p_other: people.bob.id }))
  const [ann, bob] = await Promise.all([people.ann, people.bob].map(each => openCaller(server, each, dm)))
  const [eve, dan] = await Promise.all([open('eve'), open('dan')])
  // A second page in the same browser context shares Bob's storage, as a second tab would.
  const second = await newPage(bob!.context())
  await second.goto(bob!.url())
  await second.getByRole('button', { name: 'Voice call' }).waitFor()
  await press(ann!, 'Voice call')
  await accept(bob!)
  await talking(ann!)
  await press(eve, 'Voice call')
  // Dan's ring proves that the group's call is out. One more second gives Bob's two pages the time
  // to ring by mistake.
  await rings(dan).waitFor()
  await dan.waitForTimeout(1000)
  expect(await Promise.all([bob!, second].map(page => rings(page).count()))).toEqual([0, 0])
  await press(second, 'Voice call')
  await says(second, 'You are already on a call')
  await press(second, 'Done')
  // The other way into a call is closed as well: accepting from the call's own address gives the
  // same answer as pressing the call button.
  await second.goto(`${server.url}/call/${group}?join=1`)
  await press(second, 'Accept')
  await says(second, 'You are already on a call')
  await press(second, 'Done')
  await dialogsGone(second)
  await press(second, 'Cancel')

  await Promise.all([bob!, eve].map(hangUp))
  await rings(dan).waitFor({ state: 'detached' })
  await press(eve, 'Voice call')
  // Once Bob is free again, a new call rings on both of his pages, so the silence lasted no longer
  // than his call.
  await Promise.all([bob!, second].map(page => rings(page).waitFor()))
})

test('whoever hangs up on a broken line ends a call that still rings, and never one in which others talk', async () => {
  const [ann, bob, eve] = await Promise.all([open('ann'), open('bob'), open('eve')])
  async function hangUpCutOff() {
    // The line is cut a second before Ann hangs up, so her goodbye meets a broken connection.
    await ann.evaluate(() => window.cutLine(5000))
    await ann.waitForTimeout(1000)
    await hangUp(ann)
  }
  await press(ann, 'Voice call')
  await Promise.all([bob, eve].map(accept))
  // The clock has to read between 0:02 and 0:09, which means that the call was really under way
  // before the cut.
  await says(ann, /^0:0[2-9]$/)
  await hangUpCutOff()
  await bob.waitForTimeout(3000)
  // Bob and Eve are still talking, so Ann's leaving must not end the call.
  expect(await running()).toBe(1)
  await hangUp(bob)
  await says(eve, 'Everyone else has left')
  await hangUp(eve)

  await press(ann, 'Voice call')
  await Promise.all([bob, eve].map(page => rings(page).waitFor()))
  // This time nobody has accepted. Ann was the only one in the call, so both rings have to stop.
  await says(ann, 'Calling…')
  await hangUpCutOff()
  await Promise.all([bob, eve].map(page => rings(page).waitFor({ state: 'detached' })))
})
