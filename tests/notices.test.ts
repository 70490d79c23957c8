/*
 * Drives the app in a browser and checks that a dialog which pops up while somebody is typing
 * costs them no letter. Two tests fill the browser's storage first, so that saving fails in the
 * middle of the text; the third lets a bot's answer arrive late. Each types the same long text,
 * closes the dialog through readOn, which types one more character, and then compares what the
 * field holds with the text plus that character.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { callStrictly } from '../server/strict-client'
import { good, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp, openApp } from './support/app'
import { openOnline } from './support/online'
import { writingIn } from './support/open-chat'

let server: TestServer
let ann: Somebody
beforeAll(async () => {
  server = await startTestServer()
  ann = await server.join('annie', 'Ann Lee')
})
afterAll(async () => {
  await closeApp()
  await server.close()
})

/**
 * The sentence has 63 characters, so five copies make 315, cut to 300. At 15 ms a letter the
 * typing takes at least 4.5 seconds, long enough for a notice to come up in the middle.
 */
const LETTERS = 'sixty letters, blanks and all, of a thought that goes on and on'.repeat(5).slice(0, 300)
const type = (page: Page) => page.keyboard.type(LETTERS, { delay: 15 })
const notice = (page: Page) => page.getByRole('alertdialog')

const fillStorage = (page: Page) =>
  page.evaluate(() => {
    // Halving from 2 ** 20 down to 1 fills ever smaller gaps, until not even a one-character value
    // with its key fits. The inner loop has no end of its own: the error from setItem ends it and
    // leads to the next size.
    for (let size = 2 ** 20; size >= 1; size = Math.floor(size / 2))
      try {
        for (let n = 0; ; n++) localStorage.setItem(`filling.${size}.${n}`, 'x'.repeat(size))
      } catch {
        // Full for this size.
      }
  })

/** Closes it by hand, and writes on where one was. */
async function readOn(page: Page, text: string) {
  await notice(page).getByText(text).waitFor()
  await notice(page).getByRole('button', { name: 'Done' }).click()
  await notice(page).waitFor({ state: 'detached' })
  // Goes to whatever has the focus, so the "!" lands behind the text if closing the notice gave
  // the focus back to the field.
  await page.keyboard.type('!')
}

test('a note that finds no room says so, and takes no letter from who writes it', async () => {
  const page = await openApp({ path: '/space' })
  await page.getByRole('button', { name: 'New note' }).first().click()
  const field = page.locator('[contenteditable], textarea').last()
  await field.click()
  await page.keyboard.type('Mine ')
  // The pause has to come before the storage is filled, so that the new note can be saved while
  // there is room.
  await page.waitForTimeout(1500)
  await fillStorage(page)
  await type(page)
  await readOn(page, 'Out of space')
  expect(await page.getByRole('main').innerText()).toContain(`${LETTERS}!`)
  expect(await notice(page).count()).toBe(0)
})

test('a cell does so as well', async () => {
  const page = await openApp({ path: '/space' })
  await page.getByRole('button', { name: 'New sheet' }).first().click()
  await page.getByRole('application').waitFor()
  await page.waitForTimeout(1500)
  await fillStorage(page)
  await page.keyboard.type('1')
  await page.keyboard.press('Enter')
  await type(page)
  await readOn(page, 'Out of space')
  expect(await page.locator('input:focus, textarea:focus').inputValue()).toBe(`${LETTERS}!`)
})

test('a bot answers a button three seconds late, in the middle of a sentence', async () => {
  const bot = await good(
    ann.db.functions.invoke('create-bot', { body: { name: 'Late', handle: 'late_bot' } }),
  )
  const call = async (method: string, given: object = {}) =>
    (await callStrictly(server.url, bot.token, method, given)).said.result
  const chat = await good(ann.db.rpc('open_dm', { p_other: bot.id }))
  const page = await openOnline(server, ann, { path: `/chats?chat=${chat}` })
  await page.getByRole('button', { name: 'Start', exact: true }).click()
  const [{ update_id, message }] = await call('getUpdates', { timeout: 5 })
  const inline_keyboard = [[{ text: 'Vote', callback_data: 'vote' }]]
  await call('sendMessage', { chat_id: message.chat.id, text: 'Well?', reply_markup: { inline_keyboard } })
  await page.getByRole('button', { name: 'Vote', exact: true }).click()
  // The offset one past the first update confirms that one, so this call returns the press of the
  // button and not the start message again.
  const [{ callback_query }] = await call('getUpdates', { offset: update_id + 1, timeout: 5 })
  await writingIn(page).click()
  const answer = { callback_query_id: callback_query.id, text: 'Counted', show_alert: true }
  // Both start together: the answer goes out after 3 seconds, while the typing still has at least
  // 1.5 to go.
  await Promise.all([type(page), page.waitForTimeout(3000).then(() => call('answerCallbackQuery', answer))])
  await readOn(page, 'Counted')
  expect(await writingIn(page).inputValue()).toBe(`${LETTERS}!`)
})
