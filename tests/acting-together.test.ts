/*
 * Drives a chat app in real browser pages against a test server, to check what happens when two
 * people act at the same moment. The set-up makes one conversation between Ann and Bob, fills it
 * with numbered messages and opens a page for each of them. The tests share those pages and the
 * stored data, so they have to run in the written order: pins, messages and chats left by one are
 * used by a later one. Most of them start an action on one page, change something from elsewhere,
 * then look at what the first page made of it.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp } from './support/app'
import { openOnline } from './support/online'
import { reachIntoChat } from './support/open-chat'

let server: TestServer
let ann: Somebody
let bob: Somebody
let conversation: string
/**
 * Ann's page comes first and Bob's second, which is why the tests unpack them as mine and theirs.
 */
let pages: [Page, Page]
beforeAll(async () => {
  server = await startTestServer()
  await server.limit('messages', 10_000)
  ;[ann, bob] = await Promise.all([server.join('annie', 'Ann Lee'), server.join('bobby', 'Bob Ray')])
  const chat = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
  conversation = chat
  // Odd numbers are Ann's and even ones Bob's, so No 44. is from Bob and No 43. from Ann. Tests
  // that delete for both or look for the forwarded author's name rely on this.
  const rows = Array.from({ length: 45 }, (_, n) => ({
    conversation_id: chat,
    sender_id: n % 2 ? ann.id : bob.id,
    body: `No ${n}.`,
  }))
  // Inserted one after the other, each through its sender's own client, so that No 44. really is
  // the newest.
  for (const row of rows)
    await good((row.sender_id === ann.id ? ann : bob).db.from('messages').insert(row).select())
  const look = { path: `/chat/${chat}`, width: 420, height: 800 }
  pages = await Promise.all([openOnline(server, ann, look), openOnline(server, bob, look)])
  for (const page of pages) {
    await page.getByText('To the latest').click()
    await page.getByText('No 44.').waitFor()
  }
  await Promise.all(pages.map(reachIntoChat))
})
afterAll(async () => {
  await closeApp()
  await server.close()
})

const bar = (page: Page) => page.getByRole('button', { name: /^Pinned message: / })

/**
 * Opens the menu of a message and gives back the wanted row unclicked, so a test can let something
 * happen while the menu stands open.
 */
async function rowOf(page: Page, message: string, row: string) {
  await page.locator('article').getByText(message).click({ button: 'right' })
  await page.getByRole('menu').waitFor()
  // Without exact, "Pin" would match "Unpin" as well.
  const wanted = page.getByRole('menuitem', { name: row, exact: true })
  // count() does not wait, so the menu has to be there already. A row missing from the first level
  // is looked for behind "More".
  if (!(await wanted.count())) await page.getByRole('menuitem', { name: 'More' }).click()
  return wanted
}
const choose = async (page: Page, message: string, row: string) => (await rowOf(page, message, row)).click()

test('both see what is pinned, also who was away meanwhile', async () => {
  const [mine, theirs] = pages
  // Bob misses two pins, an unpin and a third pin, and must still end up at No 44. once he is
  // back.
  await theirs.context().setOffline(true)
  await choose(mine, 'No 43.', 'Pin')
  await choose(mine, 'No 42.', 'Pin')
  await mine.getByLabel('Unpin').click()
  await choose(mine, 'No 44.', 'Pin')
  await theirs.context().setOffline(false)
  for (const page of pages)
    await expect.poll(() => bar(page).getAttribute('aria-label')).toBe('Pinned message: No 44.')
})

test('"Pin" takes no pin away that somebody set meanwhile', async () => {
  const [mine, theirs] = pages
  const pin = await rowOf(mine, 'No 41.', 'Pin')
  await choose(theirs, 'No 41.', 'Pin')
  // Ann's page must know of Bob's pin before her click, or the stale menu row would not be put to
  // the test.
  await expect.poll(() => bar(mine).getAttribute('aria-label')).toBe('Pinned message: No 41.')
  await pin.click()
  // Nothing visible marks a pin that stays, so this leaves time for a wrong removal to show on
  // both pages.
  await mine.waitForTimeout(1000)
  for (const page of pages) expect(await bar(page).count()).toBe(1)
  await choose(mine, 'No 44.', 'Pin')
})

test('a message is forwarded with a comment', async () => {
  const [mine] = pages
  const cara = await server.join('carap', 'Cara Poe')
  const chat = await good(ann.db.rpc('open_dm', { p_other: cara.id }))
  // Cara's message is now the newest in Ann's chats, which puts her first in the picker.
  await good(
    cara.db.from('messages').insert({ conversation_id: chat, sender_id: cara.id, body: 'Hi' }).select(),
  )
  await choose(mine, 'No 44.', 'Forward')
  const picker = mine.getByRole('dialog')
  const chats = () => picker.getByRole('checkbox').evaluateAll(all => all.map(({ ariaLabel }) => ariaLabel))
  const before = await chats()
  expect(before[0]).toBe('Cara Poe')
  await good(
    bob.db
      .from('messages')
      .insert({ conversation_id: conversation, sender_id: bob.id, body: 'Me too.' })
      .select(),
  )
  await mine.locator('article').getByText('Me too.').waitFor()
  // The new message has arrived by now; the extra wait gives the picker time to reorder, if it
  // were going to.
  await mine.waitForTimeout(1500)
  expect(await chats()).toEqual(before)
  await picker.getByRole('checkbox', { name: 'Cara Poe' }).click()
  await picker.getByPlaceholder('Add a comment').fill('Look')
  await picker.getByLabel('Send · 1').click()
  await mine.getByRole('dialog', { name: 'Forwarded' }).getByText('Done').click()
  const theirs = await openOnline(server, cara, { path: `/chat/${chat}` })
  const copy = theirs.locator('article', { hasText: 'No 44.' })
  await copy.getByText('Forwarded from Bob Ray').waitFor()
  await theirs.getByText('Look').waitFor()
  expect(await theirs.getByText('Look').count()).toBe(1)
})

test('while others write, the chats for a new folder stay where they are', async () => {
  const [dora, eve] = await Promise.all([server.join('dorap', 'Dora Poe'), server.join('evera', 'Eve Ray')])
  const say = async (person: Somebody, body: string) => {
    const conversation_id = await good(person.db.rpc('open_dm', { p_other: ann.id }))
    await good(person.db.from('messages').insert({ conversation_id, body }).select())
  }
  await say(dora, 'Hello')
  await say(eve, 'Hello')
  const page = await openOnline(server, ann, { path: '/chats' })
  await page.getByText('Dora Poe').first().click({ button: 'right' })
  await page.getByRole('button', { name: 'Add to folder' }).click()
  await page.getByRole('button', { name: 'New folder' }).click()
  const boxes = page.getByRole('dialog').getByRole('checkbox', { name: /Dora|Eve/ })
  await expect.poll(() => boxes.count()).toBe(2)
  const before = await boxes.allInnerTexts()
  await boxes.last().click()
  await say(eve, 'Are you there?')
  // Being in the page is enough here, as the list may be covered by the dialog.
  await page.getByText('Are you there?').waitFor({ state: 'attached' })
  expect(await boxes.allInnerTexts()).toEqual(before)
  await page.context().close()
})

test('what could not be forwarded comes back with its own chats and comment', async () => {
  const [mine, theirs] = pages
  const picker = mine.getByRole('dialog', { name: 'Forward to' })
  const comment = picker.getByPlaceholder('Add a comment')
  async function begin(message: string, chat: string, words: string) {
    await choose(mine, message, 'Forward')
    await picker.getByRole('checkbox', { name: chat }).click()
    await comment.fill(words)
  }
  async function giveUp() {
    await mine.keyboard.press('Escape')
    await mine.getByRole('button', { name: 'Leave', exact: true }).click()
  }
  await begin('No 40.', 'Cara Poe', 'For Cara')
  await choose(theirs, 'No 40.', 'Delete')
  await theirs.getByText('Delete for me and Ann').click()
  // Sending before the deletion has reached Ann's page would make a different case.
  await expect.poll(() => mine.locator('article').getByText('No 40.').count()).toBe(0)

  await picker.getByLabel('Send · 1').click()
  await picker.getByText('Could not forward. This is already gone').waitFor()
  expect(await comment.inputValue()).toBe('For Cara')
  await giveUp()

  await begin('No 39.', 'Cara Poe', 'For Cara')
  let refuse = () => {}
  // The promise runs its function at once, so refuse is the real release before the route can use
  // it. Until then the request hangs, and the server never sees it.
  const refused = new Promise<void>(done => {
    refuse = done
  })
  await mine.route('**/rpc/forward_text', async route => {
    await refused
    await route.fulfill({ status: 400, json: { code: 'P0001', message: 'not_now' } })
  })
  await picker.getByLabel('Send · 1').click()
  // A second forward is begun while the first still waits for its answer, so the failed one must
  // not overwrite Bob's tick and comment.
  await begin('No 38.', 'Bob Ray', 'For Bob')
  refuse()
  // It comes back once the typing rests.
  await mine.waitForTimeout(4000)
  // From here on requests reach the server again, so No 38. really goes to Bob.
  await mine.unroute('**/rpc/forward_text')
  await picker.getByLabel('Send · 1').click()
  await mine.getByRole('dialog', { name: 'Forwarded' }).getByText('Done').click()
  await picker.getByText('Could not forward.').waitFor()
  expect(await comment.inputValue()).toBe('For Cara')
  // Reading the attribute fails if several boxes are ticked, so this also proves that Bob's tick
  // did not mix in.
  expect(await picker.getByRole('checkbox', { checked: true }).getAttribute('aria-label')).toBe('Cara Poe')
  await giveUp()
})

test('forty messages go for both at once, and the pinned one with its bar', async () => {
  const [mine, theirs] = pages
  await choose(mine, 'No 44.', 'Select')
  // Fills the selection directly in the page's state, keyed by message id, instead of clicking
  // forty rows.
  await mine.evaluate(() => {
    const last = window.openChat.now().session.messages.slice(-40)
    window.openChat.set({ selection: new Map(last.map(message => [message.id, message])) })
  })
  await mine.getByText('Selected: 40').waitFor()
  await mine.getByLabel('Delete').click()
  await mine.getByText('Delete for me and Bob').click()
  // Six fits the earlier tests: 45 seeded, "Me too." added, No 40. deleted and one article from
  // forwarding No 38. make 46, less 40. No 44. is among the deleted, so its bar must go too.
  for (const page of pages) {
    await expect
      .poll(() => page.locator('article').evaluateAll(all => all.map(({ textContent }) => textContent)))
      .toHaveLength(6)
    await expect.poll(() => bar(page).count()).toBe(0)
  }
  expect(await theirs.getByRole('dialog').count()).toBe(0)
})
