/*
 * Searches within a chat and in the chat list, and checks which messages are found, what is marked
 * and where the focus goes. The setup writes one long chat straight into the database, with its
 * matches far behind the newest messages, and the first test walks through all of them and back.
 * The second makes a chat of its own on the same server, for spellings that differ from what is
 * typed.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp, newPerson } from './support/app'
import { countDraws, takeDrawnRows } from './support/draws'
import { openOnline } from './support/online'
import { reachIntoChat, writingIn } from './support/open-chat'

let server: TestServer
let ann: Somebody
let chat: string
beforeAll(async () => {
  server = await startTestServer()
  const bob = await server.join('bobby', 'Bob Ray')
  ann = await server.join('annie', 'Ann Lee')
  chat = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
  // 120 matches, then 3000 other messages.
  await server.own(async query => {
    // Past the triggers that would date them today.
    await query('set local session_replication_role = replica')
    // Messages 0 to 119 are the matches, and 3000 others follow. They stand ten seconds apart from
    // two days ago on, so the last falls 31190 seconds, under nine hours, after the first and all
    // lie in the past.
    await query(
      `insert into messages (conversation_id, sender_id, body, created_at)
      select $1, case when n % 2 = 0 then $2::uuid else $3::uuid end,
        case when n < 120 then 'Lantern ' else 'Pebble ' end || n,
        app.now() - interval '2 days' + n * interval '10 seconds'
      from generate_series(0, 3119) n`,
      [chat, ann.id, bob.id],
    )
    // With the triggers off, the chat's date and the members' reading position are set by hand.
    await query('update conversations set updated_at = app.now() where id = $1', [chat])
    await query('update app.member_state set read_at = app.now() where conversation_id = $1', [chat])
  })
})
afterAll(async () => {
  await closeApp()
  await server.close()
})

const field = (page: Page) => page.getByRole('search').getByPlaceholder('Search')
const shown = (page: Page) => page.evaluate(() => window.openChat.now().flash)

test('one goes from match to match, far back and to the last of them', async () => {
  const context = await newPerson({
    storage: { 'sb-localhost-auth-token': JSON.stringify(ann.session) },
  })
  await countDraws(context)
  const page = await openOnline(server, ann, { context, path: `/chat/${chat}` })
  await writingIn(page).fill('Half a thought')
  await reachIntoChat(page)
  await page.getByRole('button', { name: 'Search in chat' }).click()
  await page.keyboard.type('lantern', { delay: 30 })
  await page.getByText('1 of 50+').waitFor()

  await expect.poll(() => page.locator('mark').count()).toBeGreaterThan(2)
  // The middle of the newest match has to lie between 350 and 470 pixels from the top, so it is
  // brought near the middle and not just to an edge.
  const { top, bottom } = await page.getByText('Lantern 119').evaluate(at => at.getBoundingClientRect())
  expect(Math.abs((top + bottom) / 2 - 410)).toBeLessThan(60)
  const seen: string[] = []
  for (let n = 1; n <= 120; n++) {
    // The total stays open, as 50+ or 100+, until the last matches are known. The anchors keep 1
    // from being found in 11.
    await page.getByText(new RegExp(`^${n} of (50\\+|100\\+|120)$`)).waitFor()
    // The counter can change before the chat has moved, so the flash must differ from the one
    // before. On the first round it only has to be something other than null.
    await expect.poll(() => shown(page)).not.toBe(seen.at(-1) ?? null)
    seen.push((await shown(page))!)
    // The last of these clicks comes at match 120, where there is no further one, and must leave
    // the counter as it is.
    await page.getByRole('button', { name: 'Previous match' }).click({ force: true })
  }
  expect(new Set(seen).size).toBe(120)
  await page.getByText('120 of 120').waitFor()
  await page.waitForTimeout(500)
  // Takes away what was drawn so far, so that the next call returns the rows of a single step.
  // Only the match that is left and the one that is reached, seen[119] and seen[118], may be drawn
  // again.
  await takeDrawnRows(page)
  await page.getByRole('button', { name: 'Next match' }).click()
  await page.getByText('119 of 120').waitFor()
  expect((await takeDrawnRows(page)).sort()).toEqual(seen.slice(-2).sort())
  for (let n = 118; n > 0; n--) {
    await page.getByRole('button', { name: 'Next match' }).click()
    await expect.poll(() => shown(page)).toBe(seen[n - 1])
  }
  // The focus has stayed in the field through all the clicks on the buttons.
  expect(await field(page).evaluate(input => input === document.activeElement)).toBe(true)
  expect(await field(page).inputValue()).toBe('lantern')

  await page.keyboard.press('Escape')
  // Leaving the search gives the focus back to the message field, with the draft from before the
  // search intact.
  await expect.poll(() => writingIn(page).evaluate(input => input === document.activeElement)).toBe(true)
  expect(await writingIn(page).inputValue()).toBe('Half a thought')
  expect(await page.locator('mark').count()).toBe(0)
})

test('words are found and marked however they were written, in the chat and in the list', async () => {
  const irem = await server.join('irem_y', 'İrem Yıldız')
  const other = await good(ann.db.rpc('open_dm', { p_other: irem.id }))
  for (const body of ['Meet at **five** sharp', 'Бүгін 5\u00a0000 теңге', 'İstanbul’da']) {
    await good(irem.db.from('messages').insert({ conversation_id: other, body }).select('id').single())
  }
  const page = await openOnline(server, ann, { path: `/chats?chat=${other}` })
  // Bold text can split a match over several marks, so they are joined: "at " and "five" give "at
  // five". No-break spaces become plain ones for the comparison.
  const marked = (place: string) =>
    page
      .locator(place)
      .locator('mark')
      .allInnerTexts()
      .then(texts => texts.join('').replaceAll('\u00a0', ' '))
  await page.getByRole('button', { name: 'Search in chat' }).click()
  // What is typed differs from the message in case, in the kind of space or in the apostrophe,
  // while the mark has to show the message's own writing.
  for (const [typed, mark] of [
    ['at FIVE', 'at five'],
    ['бүгін 5 000 т', 'Бүгін 5 000 т'],
    ["istanbul'da", 'İstanbul’da'],
  ]) {
    await field(page).fill(typed!)
    await expect.poll(() => marked('article')).toBe(mark)
  }
  // The search in the chat is still open, so first() picks the field of the list. Plain letters
  // have to find both the dotted İ and the dotless ı.
  await page.getByRole('textbox', { name: 'Search' }).first().fill('irem yildiz')
  await expect.poll(() => marked('[aria-label="Chats"]')).toBe('İrem Yıldız')
  await page.getByRole('textbox', { name: 'Search' }).first().fill('at five')
  await expect.poll(() => marked('[aria-label="Chats"]')).toBe('at five')
})
