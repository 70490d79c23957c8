/*
 * Follows posts that wait on the server: a message scheduled in a direct chat, and a reader's
 * suggestion that two admins handle at once. Both tests share one server, its clock and its file
 * store. The second one counts every stored file and then moves the clock two days on, so a test
 * that stores files or speaks of tomorrow belongs before it.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp } from './support/app'
import { openOnline } from './support/online'
import { writingIn } from './support/open-chat'
import { coloured, seenIn } from './support/pictures'

let server: TestServer
let ann: Somebody
let bob: Somebody
let eve: Somebody
/** Ann's, with Bob as an admin and Eve as a reader. */
let channel: string
beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob, eve] = await Promise.all([
    server.join('annie', 'Ann Lee'),
    server.join('bobby', 'Bob Ray'),
    server.join('evelyn', 'Eve Fox'),
  ])
  channel = await server.makeChannel('News', ann, [bob, eve])
  // The condition names only the person, so it reaches whatever conversations Bob is in by now. It
  // runs before a test opens a direct chat with him.
  await server.own(query =>
    query("update conversation_members set role = 'admin' where user_id = $1", [bob.id]),
  )
  await good(ann.db.from('conversations').update({ suggestions_on: true }).eq('id', channel).select('id'))
})
afterAll(async () => {
  await closeApp()
  await server.close()
})

/**
 * A text given as name matches any part of a button's name. Where several fit, the last in the
 * document is taken, which is how a dialog's button wins over one on the page beneath.
 */
const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).last().click()
const close = (page: Page) => page.getByRole('dialog').getByRole('button').last().click()
const storedFiles = async () => {
  // Counts the whole table, whoever the files belong to. The cast makes the count a plain number.
  const [row] = await server.own(query => query('select count(*)::int as files from app.stored_files'))
  return row!.files as number
}

async function pick(page: Page, count: number) {
  const pictures = await coloured(page, count)
  // The wait for the chooser starts together with the press; begun afterwards, it could miss the
  // event.
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), press(page, 'Photos')])
  await chooser.setFiles(
    pictures.map(({ name, type, base64 }) => ({
      name,
      mimeType: type,
      buffer: Buffer.from(base64, 'base64'),
    })),
  )
  // Returns only when each picture has its tile, so that callers can send at once.
  await expect.poll(() => page.locator('[class*=_tiles_] img').count()).toBe(count)
}

test('what one writes for later waits where one can change one’s mind', async () => {
  const chat = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
  const page = await openOnline(server, ann, { path: `/chat/${chat}` })
  await writingIn(page).fill('Happy birthday')
  // A right click on Send opens the choices for sending, where a plain click would send.
  await page.getByRole('button', { name: 'Send', exact: true }).click({ button: 'right' })
  await press(page, 'Send later')
  await press(page, 'Tomorrow at 9 AM')
  await press(page, 'Scheduled messages: 1')
  await page.getByText('Sends tomorrow').waitFor()
  await press(page, 'Delete')
  await page.getByText('It will not be sent').waitFor()
  // Cancel has to leave the message in place, or there would be nothing left for "Send now".
  await press(page, 'Cancel')
  await press(page, 'Send now')
  await page.getByText('No scheduled messages').waitFor()
  await press(page, 'Back')
  await page.locator('article').filter({ hasText: 'Happy birthday' }).waitFor()
  expect(await page.getByRole('button', { name: 'Scheduled messages: 1' }).count()).toBe(0)
  await page.context().close()
})

test('a reader’s ten photos come out the next day, whichever of two admins is slower', async () => {
  const reader = await openOnline(server, eve, { path: `/chat/${channel}`, width: 420, height: 800 })
  await press(reader, 'Suggest a post')
  const send = reader.getByRole('button', { name: 'Send', exact: true })
  await pick(reader, 10)
  const field = reader.getByPlaceholder('What should subscribers know?')
  await field.fill('Ten are too many with words')
  // Ten photos with words cannot be sent. Emptying the field makes the same ten good to go.
  await expect.poll(() => send.getAttribute('aria-disabled')).toBe('true')
  await field.fill('')

  // The seventh is refused: all stays on the screen, and nothing on the server.
  const answer = { status: 400, json: { message: 'refused' } }
  // With times at 1 the failure is spent on the first attempt, so the second press sends all ten
  // without choosing them again.
  server.fail({ on: 'POST /sb/storage/v1/object/attachments/.*jpg$', every: 7, times: 1, answer })
  await send.click()
  await reader.getByText('Something went wrong').waitFor()
  await close(reader)
  expect(await reader.locator('[class*=_tiles_] img').count()).toBe(10)
  // The uploads that got through before the refusal have to be removed again, so the count is back
  // at zero.
  expect(await storedFiles()).toBe(0)
  await send.click()
  await reader.getByText('Sent for review').waitFor()
  await close(reader)
  await reader.getByText('Suggest a post').waitFor()

  const [mine, theirs] = await Promise.all([
    openOnline(server, ann, { path: `/chat/${channel}` }),
    openOnline(server, bob, { path: `/post-queue/${channel}` }),
  ])
  // Bob's page must show the suggestion before Ann schedules it, because he is to act on a state
  // that is out of date.
  await theirs.getByText('Eve Fox').waitFor()
  await press(mine, 'Suggested: 1 · Scheduled: 0')
  await mine.getByText('Credit the author').waitFor()
  expect(await mine.locator('[class*=_tiles_] img').count()).toBe(10)
  await press(mine, 'Schedule')
  await press(mine, 'Tomorrow at 9 AM')
  await mine.getByText('No suggestions yet').waitFor()

  // Ann was faster. Bob's press must not publish a second time: he is told so, and his lists then
  // catch up with hers.
  await press(theirs, 'Publish')
  await theirs.getByText('This has already been handled').waitFor()
  await close(theirs)
  await theirs.getByText('No suggestions yet').waitFor()
  await theirs.getByText('Scheduled · 1').click()
  await theirs.getByText('Suggested by @evelyn').waitFor()

  // Two days are enough at any hour: 9 AM tomorrow is at most 33 hours away, counted from
  // midnight.
  await server.advance(2 * 86_400_000)
  await reader.getByText('Suggested by @evelyn').waitFor()
  // The pictures come out in the order in which they were picked, though one upload had failed on
  // the way.
  expect((await seenIn(reader, 0)).map(({ number }) => number)).toEqual([1, 2, 3, 4, 5, 6, 7, 8, 9, 10])
  // Scheduled by one admin and pressed by the other, the post still exists once.
  expect(await reader.locator('article').count()).toBe(1)
  for (const page of [reader, mine, theirs]) await page.context().close()
})
