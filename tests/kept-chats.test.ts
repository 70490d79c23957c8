/*
 * Checks that words kept in the browser's storage go away once the chat no longer holds them. Bob
 * writes and deletes through the server while Ann reads in a page. Each test first waits until the
 * words are stored, then cuts the network off, so that what shows afterwards can only come from
 * what was kept. Pages opened in one context share their storage, which lets a second page find
 * what the first one left.
 */
import type { BrowserContext, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { good } from '../server/testing'
import { ann, bob, chat, server } from './support/ann-and-bob'
import { newPerson } from './support/app'
import { openOnline, sessionOf } from './support/online'

const write = async (body: string) =>
  (await good(bob.db.from('messages').insert({ conversation_id: chat, body }).select('id').single())).id
const remove = (p_message: string) => good(bob.db.rpc('delete_message', { p_message }))

/**
 * The whole storage as one string, so a word is found under whichever key it lies.
 */
const stored = (page: Page) => page.evaluate(() => JSON.stringify(localStorage))
const open = (context: BrowserContext, path: string) => openOnline(server, ann, { context, path })
const goOffline = (context: BrowserContext) => context.route(/\/sb\//, route => route.abort())

test('what was deleted before one saw it is nowhere, also once the line is gone', async () => {
  const ids = []
  for (const word of ['First', 'Secret one', 'Between', 'Secret two', 'Secret three'])
    ids.push(await write(word))
  const context = await newPerson({ storage: sessionOf(ann) })
  const page = await open(context, '/chats')
  const row = page.getByRole('button', { name: /Bob Ray/ }).first()
  await row.getByText('Secret three').waitFor()
  await expect.poll(() => stored(page)).toContain('Between')
  // Places 1, 3 and 4 hold the three secrets; "Between" at place 2 becomes the newest that is
  // left.
  for (const n of [1, 3, 4]) await remove(ids[n])
  await row.getByText('Between').waitFor()
  // Polled, as the storage may be written later than the row is drawn.
  await expect.poll(() => stored(page)).not.toContain('Secret')

  await goOffline(context)
  await row.click()
  await page.locator('article').getByText('Between').waitFor()
  expect(await page.locator('body').textContent()).not.toContain('Secret')
  await context.close()
})

test('the words of a chat that deletes itself are gone the next day, without a line', async () => {
  await good(bob.db.rpc('set_auto_delete', { p_conversation: chat, p_seconds: 300 }))
  const context = await newPerson({ storage: sessionOf(ann) })
  await write('Gone soon')
  const page = await open(context, '/chats')
  await page.getByText('Gone soon').first().waitFor()
  await expect
    .poll(() => page.evaluate(id => localStorage[`velmo.cache.chat.${id}`], chat))
    .toContain('Gone soon')
  // The context stays open, and with it the storage that the next page reads.
  await page.close()

  await goOffline(context)
  // 86,400,000 ms are one day, far beyond the 300 seconds set above. The clock must be in place
  // before the page loads.
  await context.clock.install({ time: Date.now() + 86_400_000 })
  const next = await open(context, '/chats')
  await next
    .getByRole('button', { name: /Bob Ray/ })
    .first()
    .waitFor()
  expect(await next.locator('body').textContent()).not.toContain('Gone soon')
  // Time stands under the test's control, so a minute is run by hand for timers to do their work.
  await next.clock.runFor(60_000)
  await expect.poll(() => stored(next)).not.toContain('Gone soon')
  await context.close()
})
