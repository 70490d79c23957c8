/*
 * Sends a location from one person to another and then tries the card it leaves on a touch screen.
 * Server, accounts and chat are made once for both tests, and the second needs the place sent by
 * the first, so their order matters. `open` gives a page ready for writing, and `columns` reads
 * which map tiles have really loaded.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp, newPerson } from './support/app'
import { openOnline, sessionOf } from './support/online'
import { writingIn } from './support/open-chat'

let server: TestServer
let ann: Somebody
let bob: Somebody
let path: string
beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob] = await Promise.all([server.join('annie', 'Ann Lee'), server.join('bobby', 'Bob Ray')])
  path = `/chat/${await good(ann.db.rpc('open_dm', { p_other: bob.id }))}`
})
afterAll(async () => {
  await closeApp()
  await server.close()
})

async function open(person: Somebody) {
  const page = await openOnline(server, person, { path })
  await writingIn(page).waitFor()
  return page
}

/** The columns of the drawn parts of a map, from left to right. */
const columns = (page: Page) =>
  page.evaluate(() => {
    const tiles = [...document.querySelectorAll<HTMLImageElement>('img[src*="/tiles/"]')]
    // An image that is missing or still loading has a natural width of 0, so only finished tiles
    // count.
    const drawn = tiles.filter(tile => tile.naturalWidth === 256)
    drawn.sort((a, b) => a.offsetLeft - b.offsetLeft)
    // The last but one part of a tile's address is its column. A column has several tiles one
    // above another, and the set keeps it once.
    return [...new Set(drawn.map(tile => tile.src.split('/').at(-2)))].join(' ')
  })

test('a place at the edge of the map is found once it may be, and sent', async () => {
  const [mine, theirs] = await Promise.all([open(ann), open(bob)])
  await mine.getByRole('button', { name: 'Attach' }).click()
  await mine.getByRole('tab', { name: 'Place' }).click()
  await mine.getByText('No access to location').waitFor()
  // The position is set before access is granted, so the retry finds it at once. An accuracy of
  // 0.4 is shown as 1 m, never as 0.
  await mine.context().setGeolocation({ latitude: 43.25, longitude: 179.999, accuracy: 0.4 })
  await mine.context().grantPermissions(['geolocation'])
  await mine.getByRole('button', { name: 'Try again' }).focus()
  await mine.keyboard.press('Enter')
  await mine.getByText('Accurate to 1 m').waitFor()
  // With 65536 columns, longitude 179.999 falls at about 65535.8, in the last one. The map must go
  // on with column 0 to its right and not end there.
  await expect.poll(() => columns(mine)).toMatch(/65535 0\b/)

  // The keyboard has stayed where the button was.
  await mine.locator(':focus', { hasText: 'Send location' }).waitFor()
  await mine.keyboard.press('Enter')
  const card = theirs.getByRole('button', { name: 'Location. Open in maps' })
  await card.waitFor()
  await expect.poll(() => columns(theirs)).toMatch(/65535 0\b/)
  // The whole context is covered, so the tab opened below gets this answer too and no outside site
  // is needed.
  await theirs.context().route(/^https:/, route => route.fulfill({ body: 'A map' }))
  await card.click()
  // The wait for the new tab starts before the click that opens it.
  const opened = theirs.context().waitForEvent('page')
  await theirs.getByRole('dialog').getByText('OpenStreetMap').click()
  await (await opened).waitForURL(/mlat=43.250000&mlon=179.999000/)
})

test('a finger that has opened the menu of a place chooses nothing when it is lifted', async () => {
  const context = await newPerson({ width: 420, height: 800, touch: true, storage: sessionOf(bob) })
  const page = await openOnline(server, bob, { context, path })
  const card = page.getByRole('button', { name: 'Location. Open in maps' })
  await card.waitFor()
  const { x, y } = (await card.boundingBox())!
  // `tap` presses and lifts in one go. Raw touch events let the finger stay down while the menu
  // opens.
  const finger = await context.newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchEnd', touchPoints: { x: number; y: number }[]) =>
    finger.send('Input.dispatchTouchEvent', { type, touchPoints })
  await touch('touchStart', [{ x: x + 40, y: y + 40 }])
  const reply = page.getByRole('menuitem', { name: 'Reply' })
  await reply.waitFor()
  await page.waitForTimeout(400)
  await touch('touchEnd', [])
  // Gives a click caused by lifting the finger time to act. It would either close the menu or open
  // the dialog of the card, and the counts below rule out both.
  await page.waitForTimeout(300)
  expect([await reply.count(), await page.getByRole('dialog').count()]).toEqual([1, 0])
  // A tap of its own does choose, so the menu was not simply dead.
  await reply.tap()
  await reply.waitFor({ state: 'detached' })
})
