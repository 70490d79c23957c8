/*
 * Checks how a decoration around a picture is chosen, stored and shown to others. The tests share
 * one server with two people, a direct chat and a group, and compare what the page marks as
 * pressed with the `decoration` column. The first test goes on to another person's chat list and
 * looks at layout and animation there; the second refuses a change and expects the earlier choice
 * back.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp } from './support/app'
import { openOnline } from './support/online'

let server: TestServer
let ann: Somebody
let bob: Somebody
beforeAll(async () => {
  server = await startTestServer({ grants: true })
  ;[ann, bob] = await Promise.all([server.join('annie', 'Ann Lee'), server.join('bobby', 'Bob Ray')])
  // Bob's list needs both rows: the chat with Ann, who will wear an orbit, and a group that has
  // none yet, to measure against.
  const conversation_id = await good(bob.db.rpc('open_dm', { p_other: ann.id }))
  await good(bob.db.from('messages').insert({ conversation_id, body: 'Hello' }).select())
  await good(ann.db.rpc('create_group', { p_title: 'Lake', p_member_ids: [bob.id] }))
})
afterAll(async () => {
  await closeApp()
  await server.close()
})

/**
 * Exact, since several names share their beginning. The rows below are matched by a part instead,
 * because their names hold more than the title.
 */
const orbit = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const row = (page: Page, name: string) => page.getByRole('button', { name: new RegExp(name) }).first()

test('others see the orbit that somebody chose, and a reward tells how to get it', async () => {
  await server.own(query => query("insert into app.orbit_grants values ($1, 'builder')", [ann.id]))
  const mine = await openOnline(server, ann, { path: '/profile' })
  await orbit(mine, 'Orbit 5').click()
  // Reads the stored value and not the screen. It is polled, because a click returns before the
  // change has reached the server.
  const worn = async () =>
    (await good(ann.db.from('profiles').select('decoration').eq('id', ann.id).single())).decoration
  await expect.poll(worn).toBe('rose')
  await orbit(mine, 'Orbit builder 0').click()
  await expect.poll(worn).toBe('builder')
  await orbit(mine, 'Orbit 5').click()
  await expect.poll(worn).toBe('rose')

  // It is no button to press for what it shows, but answers all the same.
  await orbit(mine, 'Orbit comet 5').focus()
  await mine.keyboard.press('Enter')
  await mine.getByText('Unlocks when 5 people join with your link. Now: 0.').waitFor()
  await mine.keyboard.press('Escape')
  // Pressing the locked one must explain it without choosing it, so the earlier choice stays
  // pressed.
  await expect.poll(() => orbit(mine, 'Orbit 5').getAttribute('aria-pressed')).toBe('true')

  const his = await openOnline(server, bob, { path: '/chats' })
  await row(his, 'Ann Lee').locator('[data-look]').waitFor()
  // Compares the row's height and where the name starts, once with an orbit and once without.
  // Equal pairs mean that the orbit takes no room and pushes nothing aside.
  const shapes = await Promise.all(
    ['Ann Lee', 'Lake'].map(async name => {
      const { height } = (await row(his, name).boundingBox())!
      return [height, (await row(his, name).getByText(name).first().boundingBox())!.x]
    }),
  )
  expect(shapes[0]).toEqual(shapes[1])

  // Paused animations are in getAnimations too, hence the check of playState. One is expected, as
  // Ann's is the one orbit in Bob's list at this point.
  const running = () =>
    his.evaluate(
      () =>
        document
          .getAnimations()
          .filter(
            ({ playState, effect }) =>
              playState === 'running' && (effect as KeyframeEffect).target?.closest('[data-look]'),
          ).length,
    )
  expect(await running()).toBe(1)
  await his.evaluate(() => {
    // An own property on the document hides the inherited getter. It has to be configurable, or it
    // couldn't be deleted below to bring the real value back. The event is sent by hand, because
    // changing the property fires none.
    Object.defineProperty(document, 'visibilityState', { value: 'hidden', configurable: true })
    document.dispatchEvent(new Event('visibilitychange'))
  })
  await expect.poll(running).toBe(0)
  await his.evaluate(() => {
    Reflect.deleteProperty(document, 'visibilityState')
    document.dispatchEvent(new Event('visibilitychange'))
  })
  await expect.poll(running).toBe(1)
  await his.emulateMedia({ reducedMotion: 'reduce' })
  await expect.poll(running).toBe(0)
})

test("a group's orbit stands in the list at once, and goes back where the server refuses", async () => {
  const { id } = await good(ann.db.from('conversations').select('id').eq('title', 'Lake').single())
  const page = await openOnline(server, ann, { path: '/chats' })
  await row(page, 'Lake').waitFor()
  await page.evaluate(path => {
    // Moves on without a reload, so the list already loaded stays in memory. pushState fires no
    // popstate itself, so the event is sent by hand, and the new history entry is what goBack
    // returns from later.
    history.pushState(null, '', path)
    dispatchEvent(new PopStateEvent('popstate', { state: null }))
  }, `/manage/${id}`)
  await orbit(page, 'Orbit 2').click()
  const pressed = (name: string) => orbit(page, name).getAttribute('aria-pressed')
  // Asked once and not polled: the choice has to show before the server has answered.
  expect(await pressed('Orbit 2')).toBe('true')
  const worn = async () =>
    (await good(ann.db.from('conversations').select('decoration').eq('id', id).single())).decoration
  await expect.poll(worn).toBe('teal')

  // Refuses up to nine times, so that a repeated attempt doesn't slip through after the first
  // refusal.
  server.fail({
    on: 'PATCH /sb/rest/v1/conversations',
    times: 9,
    answer: { status: 400, json: { message: 'no' } },
  })
  await orbit(page, 'Orbit 3').click()
  await page.getByRole('dialog', { name: 'Error' }).waitFor()
  await page.keyboard.press('Escape')
  await expect.poll(() => pressed('Orbit 2')).toBe('true')
  await page.goBack()
  // The list has to show the orbit that was stored before the refusal.
  await row(page, 'Lake').locator('[data-look]').waitFor()
})
