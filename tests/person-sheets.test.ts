/*
 * Checks what Ann can do to a person from a chat: rename them, note something about them, report a
 * message and block them. One server, two accounts, their chat and Ann's page are made once and
 * shared, so the tests run in order and each begins where the last one left the page. The block of
 * Bob therefore comes after everything that needs his chat. The last test opens pages of its own,
 * with a new person for each width.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp, dialogsGone } from './support/app'
import { openOnline } from './support/online'

let server: TestServer
let ann: Somebody
let bob: Somebody
let chat: string
let page: Page
beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob] = await Promise.all([server.join('annie', 'Ann Lee'), server.join('bobby', 'Bob Ray')])
  chat = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
  // The message is there before Ann's page opens; the report and block tests later look for its
  // text.
  await good(
    bob.db.from('messages').insert({ conversation_id: chat, sender_id: bob.id, body: 'Buy now' }).select(),
  )
  page = await openOnline(server, ann, { path: `/chat/${chat}` })
})
// The pages go first, so that none is left talking to a closed server.
afterAll(async () => {
  await closeApp()
  await server.close()
})

/**
 * Picks an item from the menu of the open chat, whichever person that is; the block test uses it
 * for both Bob and Cara.
 */
async function choose(item: string) {
  // The last sheet still has its field while it fades.
  await dialogsGone(page)
  await page.getByRole('main').getByRole('button', { name: 'More' }).click()
  await page.getByRole('menuitem', { name: item }).click()
}
/**
 * Reading or filling needs exactly one match, so two sheets with a text field at the same time
 * would make this fail.
 */
const field = () => page.getByRole('dialog').getByRole('textbox')
const header = (hasText: string) => page.getByTitle('Opens the profile').filter({ hasText })

test('a person gets a name of my own and their own one back', async () => {
  await choose('Edit name')
  expect(await field().inputValue()).toBe('Bob Ray')
  // Outer spaces are dropped and inner runs become one, so this is stored as `my dentist`.
  await field().fill('  my   dentist ')
  await page.keyboard.press('Enter')
  await header('my dentist').waitFor()
  expect(await good(ann.db.from('contact_names').select('name'))).toEqual([{ name: 'my dentist' }])

  await choose('Edit name')
  await page.getByText('Original name: Bob Ray').waitFor()
  // Tidied in the same way, this equals the original name. The row in `contact_names` then has to
  // disappear, not hold a copy of that name.
  await field().fill(' Bob  Ray')
  await page.keyboard.press('Enter')
  await header('Bob Ray').waitFor()
  // The header may change before the row is deleted, so the table is asked until it is empty.
  await expect.poll(() => good(ann.db.from('contact_names').select('name'))).toEqual([])
})

test('a note that the server refuses stays in its sheet, whatever another device writes meanwhile', async () => {
  await choose('Add a note')
  await field().fill('Plays the cello')
  const refused = (url: URL) => url.pathname.endsWith('/person_notes')
  // Reads still pass, so the page can learn of the other note while its own writes get a 403.
  await page.route(refused, (route, request) =>
    request.method() === 'GET'
      ? route.continue()
      : route.fulfill({ status: 403, json: { code: '42501', message: 'no' } }),
  )
  await page.keyboard.press('Enter')
  // Enter has already been refused once. This second try also shows that the sheet is still open,
  // as there would be no button to click otherwise.
  await page.getByRole('dialog').getByRole('button', { name: 'Done' }).click()
  // This goes through Ann's client in the test process, not through the page, so the route above
  // does not stop it. It plays the part of her other device.
  await good(
    ann.db.from('person_notes').insert({ owner_id: ann.id, person_id: bob.id, note: 'Tall' }).select(),
  )
  await page.unroute(refused)
  const clear = page.getByRole('button', { name: 'Remove the note' })
  // Each round fakes a return to the window and looks for the button that removes a note. Once it
  // shows, the page knows of `Tall`, and only then does the check of the typed text prove
  // anything.
  await expect
    .poll(async () => {
      await page.evaluate(() => window.dispatchEvent(new Event('focus')))
      return clear.isVisible()
    })
    .toBe(true)
  expect(await field().inputValue()).toBe('Plays the cello')
  await page.keyboard.press('Enter')
  await header('Plays the cello').waitFor()
})

test('a message is reported with its sender and the reason', async () => {
  await page.locator('article').getByText('Buy now').click({ button: 'right' })
  // The menu may offer `Report` directly or behind `More`; `first` keeps the click to one element
  // if both are there.
  await page
    .getByRole('menuitem', { name: 'More' })
    .or(page.getByRole('menuitem', { name: 'Report' }))
    .first()
    .click()
  await page.getByRole('menuitem', { name: 'Report' }).click()
  await page.getByRole('button', { name: 'Sexual content' }).waitFor()
  await page.getByRole('button', { name: 'Spam' }).click()
  await page.getByText('Report sent').waitFor()
  // Asks the database itself. The message's id is not known here, so the query returns only
  // whether one was stored.
  const reports = await server.own(query =>
    query('select reason, reported_user_id, message_id is not null as m from reports'),
  )
  expect(reports).toEqual([{ reason: 'spam', reported_user_id: bob.id, m: true }])
})

test('whoever has opened another chat while somebody is being blocked stays there', async () => {
  const cara = await server.join('carla', 'Cara Sun')
  const other = await good(ann.db.rpc('open_dm', { p_other: cara.id }))
  await good(cara.db.from('messages').insert({ conversation_id: other, body: 'Hello' }).select())
  await page.goto(`${server.url}/chats?chat=${chat}`)
  await page.locator('article').getByText('Buy now').waitFor()
  // The promise runs its callback at once, so `blocked` is already the real resolver when the
  // route is set up.
  let blocked = () => {}
  const answered = new Promise<void>(done => {
    blocked = done
  })
  // Holds the request to block Bob until Cara's chat is on the screen, which fixes the order of
  // the race: the answer arrives after Ann has moved on.
  await page.route(/block/, async route => {
    await page.getByTitle('Opens the profile').filter({ hasText: 'Cara Sun' }).waitFor()
    const response = await route.fetch()
    await route.fulfill({ response })
    blocked()
  })
  await choose('Block')
  await page.getByRole('dialog').getByRole('button', { name: 'Block' }).click()
  await page.getByText('Hello').click()
  await answered
  // Leaves time for a wrong jump out of Cara's chat; checked at once, the count would be 1 even if
  // the page were about to leave.
  await page.waitForTimeout(500)
  expect(await header('Cara Sun').count()).toBe(1)

  await page.unroute(/block/)
  // The counterpart: the open chat is now Cara's, and blocking her without moving away does close
  // it.
  await choose('Block')
  await page.getByRole('dialog').getByRole('button', { name: 'Block' }).click()
  await header('Cara Sun').waitFor({ state: 'detached' })
})

test.each([1180, 420])(
  'at %i px a chat closes with the profile in which its person was blocked',
  async width => {
    // Both widths run on the same server, so each needs an account name not yet taken.
    const eve = await server.join(`eve_${crypto.randomUUID().slice(0, 8)}`, 'Eve Low')
    const dm = await good(ann.db.rpc('open_dm', { p_other: eve.id }))
    await good(eve.db.from('messages').insert({ conversation_id: dm, body: 'Buy now' }).select())
    const there = await openOnline(server, ann, { path: '/chats', width, height: 820 })
    // The chat beneath has some of the same names.
    const tile = (name: string) => there.locator('button:not([inert] *)').getByText(name, { exact: true })
    // Two steps: the item in the menu sheet, then the button of the same name in the question, for
    // instance `Block this person?`.
    const say = async (name: string) => {
      await tile('More').click()
      await there.getByRole('dialog').getByRole('button', { name }).click()
      await there
        .getByRole('dialog', { name: `${name} this person?` })
        .getByRole('button', { name })
        .click()
    }
    // The wide layout leaves the profile with Escape, the narrow one by going back in the history.
    const close = () => (width > 1000 ? there.keyboard.press('Escape') : there.goBack())
    await there.getByText('Eve Low').first().click()
    const who = there.getByTitle('Opens the profile')
    await who.click()
    await say('Block')
    await expect.poll(() => tile('Call').count()).toBe(0)
    // Let in again, they keep their chat.
    await say('Unblock')
    await tile('Call').waitFor()
    await close()
    await there.locator('article').getByText('Buy now').waitFor()
    // A chat that closed late because of the block since lifted would be gone after this pause,
    // and the next click would find no header.
    await there.waitForTimeout(500)
    await who.click()
    await say('Block')
    await expect.poll(() => tile('Call').count()).toBe(0)
    await close()
    await there.locator('article').waitFor({ state: 'detached' })
    // The path and the query are compared together, so a leftover `?chat=` fails as well.
    await expect.poll(() => new URL(there.url()).pathname + new URL(there.url()).search).toBe('/chats')
    expect(there.errors).toEqual([])
  },
)
