import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp } from './support/app'
import { openOnline } from './support/online'
import { reachIntoChat } from './support/open-chat'

let server: TestServer
let ann: Somebody
let bob: Somebody
let pages: [Page, Page]
beforeAll(async () => {
  server = await startTestServer()
  await server.limit('messages', 10_000)
  ;[ann, bob] = await Promise.all([server.join('annie', 'Ann Lee'), server.join('bobby', 'Bob Ray')])
  const chat = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
  const rows = Array.from({ length: 45 }, (_, n) => ({
    conversation_id: chat,
    sender_id: n % 2 ? ann.id : bob.id,
    body: `No ${n}.`,
  }))
  for (const row of rows)
    await good((row.sender_id === ann.id ? ann : bob).db.from('messages').insert(row).select())
  const look = { path: `/chat/${chat}`, width: 420, height: 800 }
  pages = await Promise.all([openOnline(server, ann, look), openOnline(server, bob, look)])
  for (const page of pages) {
    await page.getByText('To the latest').click()
    await page.getByText('No 44.').waitFor()
  }
  await Promise.all(pages.map(reachIntoChat))
}, 120_000)
afterAll(async () => {
  await closeApp()
  await server.close()
})

const bar = (page: Page) => page.getByRole('button', { name: /^Pinned message: / })

async function choose(page: Page, message: string, row: string) {
  await page.locator('article').getByText(message).click({ button: 'right' })
  await page.getByRole('menu').waitFor()
  const wanted = page.getByRole('menuitem', { name: row, exact: true })
  if (!(await wanted.count())) await page.getByRole('menuitem', { name: 'More' }).click()
  await wanted.click()
}

test('both see what is pinned, also who was away meanwhile', async () => {
  const [mine, theirs] = pages
  await theirs.context().setOffline(true)
  await choose(mine, 'No 43.', 'Pin')
  await choose(mine, 'No 42.', 'Pin')
  await mine.getByLabel('Unpin').click()
  await choose(mine, 'No 44.', 'Pin')
  await theirs.context().setOffline(false)
  for (const page of pages)
    await expect
      .poll(() => bar(page).getAttribute('aria-label'), { timeout: 20_000 })
      .toBe('Pinned message: No 44.')
})

test('a message is forwarded with a comment', async () => {
  const [mine] = pages
  const cara = await server.join('carap', 'Cara Poe')
  const chat = await good(ann.db.rpc('open_dm', { p_other: cara.id }))
  await good(
    cara.db.from('messages').insert({ conversation_id: chat, sender_id: cara.id, body: 'Hi' }).select(),
  )
  await choose(mine, 'No 44.', 'Forward')
  const picker = mine.getByRole('dialog')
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

test('forty messages go for both at once, and the pinned one with its bar', async () => {
  const [mine, theirs] = pages
  await choose(mine, 'No 44.', 'Select')
  await mine.evaluate(() => {
    const ids = window.openChat
      .now()
      .session.messages.slice(-40)
      .map(({ id }) => id)
    window.openChat.set({ selection: new Set(ids) })
  })
  await mine.getByText('Selected: 40').waitFor()
  await mine.getByLabel('Delete').click()
  await mine.getByText('Delete for me and Bob').click()
  for (const page of pages) {
    await expect
      .poll(() => page.locator('article').evaluateAll(all => all.map(({ textContent }) => textContent)), {
        timeout: 20_000,
      })
      .toHaveLength(5)
    await expect.poll(() => bar(page).count(), { timeout: 20_000 }).toBe(0)
  }
  expect(await theirs.getByRole('dialog').count()).toBe(0)
})
