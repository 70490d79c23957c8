/*
 * Checks the page of stars: who gets a spot, how often the picture is drawn, and that a star can
 * be put out while it is being moved. The tests share one server and run in order, as the star
 * that Ann lights in the first is the one she moves and puts out in the last. `pick` chooses a
 * spot in the picture's own coordinates. Drawing is measured by a counter that is set into the
 * page, and the outcome is read from the page or the database.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp } from './support/app'
import { openOnline } from './support/online'

declare global {
  interface Window {
    /** How many dots have been drawn. */
    dots: number
  }
}

let server: TestServer
let ann: Somebody
let bob: Somebody
beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob] = await Promise.all([server.join('annie', 'Ann Lee'), server.join('bobby', 'Bob Ray')])
})
afterAll(async () => {
  await closeApp()
  await server.close()
})

const picture = (page: Page) => page.getByRole('img', { name: 'Tap a free spot' })
async function pick(page: Page, x: number, y: number) {
  // Coordinates run from -1 to 1, from left to right and from top to bottom. In a picture 400
  // wide, x = 0.5 is clicked at 1.5 / 2 * 400 = 300.
  const { width, height } = (await picture(page).boundingBox())!
  await picture(page).click({ position: { x: ((x + 1) / 2) * width, y: ((y + 1) / 2) * height } })
}

test('of two who want one spot the second is told so, and finds another', async () => {
  const [mine, theirs] = await Promise.all([ann, bob].map(each => openOnline(server, each, { path: '/sky' })))
  // Both choose the spot before either star is lit, so Bob's page can learn only afterwards that
  // it is taken.
  for (const page of [mine!, theirs!]) {
    await pick(page, 0.5, 0.5)
    await page.getByRole('switch').click()
  }
  await mine!.getByRole('button', { name: 'Light my star' }).click()
  await mine!.getByText('Your star is lit', { exact: true }).waitFor()
  await theirs!.getByRole('button', { name: 'Light my star' }).click()
  await theirs!.getByRole('dialog').getByText('Too crowded here').waitFor()
  await theirs!.getByRole('button', { name: 'Done' }).click()
  await pick(theirs!, -0.5, 0.5)
  await theirs!.getByRole('button', { name: 'Light my star' }).click()
  await theirs!.getByText('Your star is lit', { exact: true }).waitFor()
  await Promise.all([mine, theirs].map(page => page!.context().close()))
})

test('three thousand stars are drawn at once, and not again for a spot that is picked', async () => {
  // Sets 60 stars to a row, and whole-number division gives the row: n = 61 lies at x = -0.97, y =
  // -0.88. The last row is at about -0.07, so the lower half stays free of the crowd.
  await server.own(query =>
    query(`with crowd as (
        insert into app.people (velmo_id, display_name) select 'crowd' || n, 'Crowd' from generate_series(1, 3000) n
        returning id, substr(velmo_id, 6)::int as n)
      insert into app.stars (user_id, number, x, y, lit_at)
      select id, 10 + n, (n % 60) / 30.0 - 1, (n / 60) / 60.0 - 0.9, app.now() from crowd`),
  )
  const page = await openOnline(server, ann, { path: '/chats' })
  // Takes effect at the next navigation, before the page's own scripts, so the drawing code finds
  // the counting `arc`. It still calls the real one, with the same `this`.
  await page.addInitScript(() => {
    window.dots = 0
    const { arc } = CanvasRenderingContext2D.prototype
    CanvasRenderingContext2D.prototype.arc = function (...args) {
      window.dots += 1
      arc.apply(this, args)
    }
  })
  // Waited for from before the navigation, or a quick answer could be missed. The clock starts
  // once the data is there, which leaves loading out of the time.
  const arrives = page.waitForResponse(response => response.url().includes('star_map'))
  await page.goto(`${server.url}/sky`)
  await (await arrives).finished()
  const before = Date.now()
  await page.waitForFunction(() => window.dots >= 3001)
  expect(Date.now() - before).toBeLessThan(10_000)
  const drawn = await page.evaluate(() => window.dots)
  for (let n = 0; n < 10; n++) await pick(page, -0.5 + n / 10, 0.95)
  // Shows that the page has dealt with a pick before the count is read again.
  await page.getByText('Tap another spot').waitFor()
  expect(await page.evaluate(() => window.dots)).toBe(drawn)
  expect(page.errors).toEqual([])
})

test('a star that is put out while it still moves goes out', async () => {
  const page = await openOnline(server, ann, { path: '/sky' })
  // Holds the request for two seconds, so that the move is still under way when the star is put
  // out. By then the request may be gone, and the failure to continue it is swallowed.
  await page.route(/set_my_star/, async route => {
    await new Promise(done => setTimeout(done, 2000))
    await route.continue().catch(() => {})
  })
  await pick(page, 0.7, 0.7)
  await page.getByRole('button', { name: 'Move it here' }).click()
  await page.getByRole('button', { name: 'Put out my star' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Put out my star' }).click()
  await page.getByRole('button', { name: 'Light my star' }).waitFor()
  expect(await page.getByRole('switch').getAttribute('aria-checked')).toBe('false')
  // Selects no columns, so a row would come back as an empty object. An empty list means that Ann
  // has no star on the map.
  expect(await server.own(query => query("select from star_map() where handle = 'annie'"))).toEqual([])
  await page.context().close()
})
