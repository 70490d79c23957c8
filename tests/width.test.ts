/*
 * Changes the width of the window while something is going on over a chat, and checks that nothing
 * of it is lost. A wide window shows the chat beside the list and a narrow one shows it alone,
 * under another address, so crossing the border could draw everything anew. `BEGUN` holds, for
 * each thing, how to begin it and how to read what is left of it; the main test reads that before
 * and after each change and compares. Server, accounts and chat are shared, while pages are closed
 * after each test.
 */
import type { Locator, Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer, until } from '../server/testing'
import { closeApp, closePages, newPerson } from './support/app'
import { restingPlace } from './support/calm'
import { openOnline, sessionOf } from './support/online'
import { writingIn } from './support/open-chat'
import { coloured, dropFiles } from './support/pictures'

let server: TestServer
let ann: Somebody
let bob: Somebody
let chat: string
beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob] = await Promise.all([server.join('annie', 'Ann Lee'), server.join('bobby', 'Bob Ray')])
  chat = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
  const theirs = await open(bob, 1180)
  await sendPhoto(theirs)
  await good(bob.db.from('messages').insert({ conversation_id: chat, sender_id: bob.id, body: 'Tea?' }))
  // A busy machine uploads the photo later than that.
  await until(async () => (await good(ann.db.from('messages').select('id'))).length === 2)
  // Closed only after both messages have arrived, since closing earlier would cut off the upload.
  await theirs.context().close()
})
afterEach(closePages)
afterAll(async () => {
  await closeApp()
  await server.close()
})

const besideList = () => `/chats?chat=${chat}`
const alone = () => `/chat/${chat}`
const address = (page: Page) => new URL(page.url()).pathname + new URL(page.url()).search

async function open(person: Somebody, width: number) {
  const context = await newPerson({ width, storage: sessionOf(person) })
  // Granted beforehand, because no one is there to answer the browser's question when a recording
  // or a place is begun.
  await context.grantPermissions(['microphone', 'geolocation'])
  // The accuracy of 5 is what the entry for a place later looks for as “Accurate to 5 m”.
  await context.setGeolocation({ latitude: 43.25, longitude: 76.9, accuracy: 5 })
  // Starts at the address that fits the width: 600 gives the chat alone, 760 and 1180 give it
  // beside the list.
  const page = await openOnline(server, person, { context, path: width < 680 ? alone() : besideList() })
  await writingIn(page).waitFor()
  return page
}

const button = (place: Page | Locator, name: string) => place.getByRole('button', { name, exact: true })
const dialog = (page: Page, name?: string | RegExp) => page.getByRole('dialog', { name })

async function attach(page: Page, tab: string) {
  await button(page, 'Attach').click()
  await page.getByRole('tab', { name: tab }).click()
}

async function sendPhoto(page: Page, once?: string) {
  await dropFiles(page, await coloured(page, 1))
  if (once) await page.getByRole('radio', { name: once, exact: true }).click()
  await button(dialog(page, /^Sending/), 'Send').click()
}

/**
 * Turns a locator into a reading. A count of zero is falsy, so the test can wait until the thing
 * is there.
 */
const count = (place: (page: Page) => Locator) => (page: Page) => place(page).count()

/** What can be begun over a chat, and what of it must still be there. */
const BEGUN: Record<string, [begin: (page: Page) => Promise<unknown>, is: (page: Page) => Promise<unknown>]> =
  {
    recording: [
      page => button(page, 'Voice message').click(),
      count(page => page.getByRole('timer', { name: 'Recording' })),
    ],
    poll: [
      async page => {
        await attach(page, 'Poll')
        await page.getByPlaceholder('Ask a question').fill('Tea?')
      },
      page => page.getByPlaceholder('Ask a question').inputValue(),
    ],
    place: [page => attach(page, 'Place'), count(page => page.getByText('Accurate to 5 m'))],
    album: [
      async page => {
        await dropFiles(page, await coloured(page, 2))
        await dialog(page, /^Sending/)
          .getByRole('textbox')
          .fill('Two of us')
        // Waits for the second picture here, because the reading of an album is an array and so
        // always truthy. The test's own wait would pass at once and could note a half-drawn album.
        await dialog(page, /^Sending/)
          .locator('img')
          .nth(1)
          .waitFor()
      },
      async page => [
        await dialog(page, /^Sending/)
          .getByRole('textbox')
          .inputValue(),
        await dialog(page, /^Sending/)
          .locator('img')
          .count(),
      ],
    ],
    viewer: [
      page => page.locator('article').getByRole('button', { name: 'Photo' }).first().click(),
      count(page => dialog(page).locator('img')),
    ],
    drawing: [
      async page => {
        await page.locator('article').getByRole('button', { name: 'Photo' }).first().click()
        await button(page, 'Edit').click()
        const editor = dialog(page, 'Edit photo')
        await editor.getByRole('radio', { name: 'Thick line' }).click()
        // Measured when the box no longer moves, or the stroke would land beside the picture. In a
        // box 300 wide it runs from 100 to 150 at half the height.
        const { x, y, width, height } = await restingPlace(page.locator('[class*=stage] > [class*=box]'))
        await page.mouse.move(x + width / 3, y + height / 2)
        await page.mouse.down()
        // Several steps, so the editor gets movements in between and not just a start and an end.
        await page.mouse.move(x + width / 2, y + height / 2, { steps: 5 })
        await page.mouse.up()
      },
      count(page => dialog(page, 'Edit photo').locator('svg path[stroke-width]')),
    ],
    'view-once picture': [
      async page => {
        // A new one for each try.
        const theirs = await open(bob, 1180)
        await sendPhoto(theirs, 'View once')
        // The newest tile is the last one; it is the photo just sent for this try.
        await button(page, 'Photo, View once').last().click()
      },
      count(page => dialog(page).locator('img')),
    ],
    'menu of a message': [
      page => page.locator('article').getByText('Tea?').click({ button: 'right' }),
      count(page => page.getByRole('menuitem', { name: 'Reply' })),
    ],
    'menu of the chat': [
      page => page.getByRole('main').getByRole('button', { name: 'More' }).click(),
      count(page => page.getByRole('menuitem')),
    ],
    search: [
      async page => {
        await button(page, 'Search in chat').click()
        // Typed at the keyboard and not into a field, so the search has to take the focus by
        // itself.
        await page.keyboard.type('tea')
      },
      page => page.getByRole('main').getByRole('textbox').first().inputValue(),
    ],
  }

/**
 * These are also begun in a narrow window, so that they are tried with the first change going the
 * other way.
 */
const IN_A_SCREEN = ['recording', 'poll', 'drawing']

test.each([
  ...Object.keys(BEGUN).map(what => [what, 1180] as const),
  ...IN_A_SCREEN.map(what => [what, 600] as const),
])('%s that was begun at %i px outlives a change of the width', async (what, width) => {
  const [begin, is] = BEGUN[what]!
  const page = await open(ann, width)
  await begin(page)
  await expect.poll(() => is(page)).toBeTruthy()
  const before = await is(page)
  // The other side of the border and back: 1180 gives 600 and then 1180, 600 gives 1180 and then
  // 600.
  for (const next of [1780 - width, width]) {
    await page.setViewportSize({ width: next, height: 820 })
    await page.waitForTimeout(500)
    // Equal readings show that the thing was kept, and no question about leaving may have come up
    // because of the move.
    expect([await is(page), await page.getByText('Leave without saving?').count()]).toEqual([before, 0])
  }
  expect(page.errors).toEqual([])
})

test('a chat moves when the last that was open over it has closed', async () => {
  const page = await open(ann, 1180)
  // The open poll holds the chat where it is. Only when it has been left may the address follow
  // the width.
  await BEGUN.poll![0](page)
  await page.setViewportSize({ width: 600, height: 820 })
  await page.keyboard.press('Escape')
  await dialog(page).getByRole('button', { name: 'Leave' }).click()
  await expect.poll(() => address(page)).toBe(alone())
  await writingIn(page).fill('Half a sen')
  await BEGUN.poll![0](page)
  await page.setViewportSize({ width: 1180, height: 820 })
  // Long enough for a move that does not wait for the poll to show in the address.
  await page.waitForTimeout(1500)
  expect(address(page)).toBe(alone())
  await page.keyboard.press('Escape')
  await dialog(page).getByRole('button', { name: 'Leave' }).click()
  await expect.poll(() => address(page)).toBe(besideList())
  // The words typed in the narrow window have to come along into the field beside the list.
  expect(await page.locator('[data-pane]').getByPlaceholder('Message').inputValue()).toBe('Half a sen')
  expect(page.errors).toEqual([])
})

test('a channel found in a window of middle width can be followed beside the list', async () => {
  await server.makeChannel('Boats', bob)
  // 760 is wide enough for the list to stay beside what is opened from it.
  const page = await open(ann, 760)
  await page.getByRole('textbox', { name: 'Search' }).fill('boats')
  await page.getByRole('button', { name: /^Boats/ }).click()
  // Over the tab bar, or the press would be the bar's.
  await button(page, 'Subscribe').click()
  await page.getByText('Read only').waitFor()
})
