/*
 * Checks that the app blames the connection when its requests fail, rather than showing a puzzling
 * error or an empty list. The setup puts a photo and a text into the shared chat for the tests to
 * save, search and mute. The first test makes the server answer like a proxy with nothing behind
 * it, tries one action after another, then heals it and repeats them on the same pages. The second
 * breaks the requests inside the browser and walks through screens that hold lists.
 */
import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { afterEach, beforeAll, expect, test } from 'vitest'
import { en } from '@/i18n/en'
import { good, password } from '../server/testing'
import { ann, bob, chat, server } from './support/ann-and-bob'
import { closePages, openApp } from './support/app'
import { openOnline } from './support/online'

const NO_LINE = 'No connection to the server. Check your internet — everything will update on its own.'

beforeAll(async () => {
  // The same path goes into the upload and into `send_attachment`, so that the message points at
  // the stored photo; the upload comes first.
  const path = `${chat}/1-photo.jpg`
  const bytes = readFileSync('interface/assets/demo/medeu.jpg')
  await good(
    ann.db.storage
      .from('attachments')
      .upload(path, new Blob([new Uint8Array(bytes)], { type: 'image/jpeg' })),
  )
  const photo = {
    p_path: path,
    p_mime: 'image/jpeg',
    p_size: bytes.length,
    p_type: 'image',
    p_width: 600,
    p_height: 400,
  }
  await good(
    ann.db.rpc('send_attachment', { p_conversation: chat, p_reply_to: null, p_duration_ms: null, ...photo }),
  )
  // Comes after the photo, and holds the word that the searches look for.
  await good(ann.db.from('messages').insert({ conversation_id: chat, body: 'On the train' }).select())
})
afterEach(closePages)

const list = (page: Page) => page.getByRole('region', { name: 'Chats' })
const row = (page: Page) =>
  list(page)
    .getByRole('button', { name: /Ann Lee/ })
    .first()

async function choose(page: Page, action: string) {
  await row(page).click({ button: 'right' })
  await page.getByRole('dialog').getByRole('button', { name: action, exact: true }).click()
}

async function signIn(page: Page) {
  await page.getByRole('button', { name: 'I already have' }).press('Enter')
  // `:focus` makes the step wait until the form has moved the focus here by itself. If it doesn't,
  // signing in times out.
  await page.locator('input[name=username]:focus').fill('annie')
  await page.keyboard.press('Enter')
  await page.locator('input[name=password]:focus').fill(password)
  await page.keyboard.press('Enter')
}

/** Reads what the app says, and takes it away. */
async function readNotice(page: Page, name: string) {
  const notice = page.locator('dialog[open]:not([inert])')
  await notice.getByRole('button', { name: 'Done' }).waitFor()
  // `name` stands on both sides just so that a failure tells which action it was.
  expect([name, await notice.innerText()]).toEqual([name, expect.stringContaining(NO_LINE)])
  await notice.getByRole('button', { name: 'Done' }).click()
  // Waits until the notice is gone, or the next call could read this one again.
  await notice.waitFor({ state: 'detached' })
}

test('while a proxy finds no server behind it whatever one tries speaks of the line, and works afterwards', async () => {
  const page = await openOnline(server, bob, { path: `/chats?chat=${chat}` })
  await page.getByText('On the train').last().waitFor()
  // Opened while the server still answers, because this page's app is loaded from it too.
  const stranger = await openApp({ url: server.url })
  // By then an open chat has all its code.
  await page.waitForTimeout(9000)

  // The body is HTML where the app expects data, so the status and the unreadable answer both have
  // to end in the same sentence.
  const heal = server.fail({
    answer: { status: 502, html: '<html><head><title>502 Bad Gateway</title></head></html>' },
  })
  // Connections that are already open don't ask again and would outlive the failure.
  server.cutSockets()
  await choose(page, 'Mute')
  await readNotice(page, 'mute')
  await choose(page, 'Pin')
  await readNotice(page, 'pin')
  const search = page.getByPlaceholder('Search').locator('visible=true')
  await search.fill('train')
  await list(page).getByText(NO_LINE).waitFor()
  // Brings the list of chats back, where `choose` looks for its row.
  await search.fill('')
  const photo = page.locator('article').getByRole('button', { name: /photo/i }).first()
  const savePhoto = async () => {
    await photo.click({ button: 'right' })
    await page.getByText('Save photo').click()
  }
  await savePhoto()
  await readNotice(page, 'save')
  await signIn(stranger)
  await stranger.getByText(NO_LINE).waitFor()
  // The chats read earlier must still be listed after the failures.
  await row(page).waitFor()

  heal()
  await choose(page, 'Mute')
  await row(page).getByLabel('Muted').waitFor()
  await choose(page, 'Pin')
  await search.fill('train')
  await list(page).getByText('On the train').last().waitFor()
  await search.fill('')
  // Starts listening before the click, as a quick download could otherwise be missed.
  const [download] = await Promise.all([page.waitForEvent('download'), savePhoto()])
  expect(readFileSync(await download.path()).length).toBeGreaterThan(1000)
  await page.getByText('Saved', { exact: true }).waitFor()
  // The form has kept what was typed, so Enter alone signs in.
  await stranger.keyboard.press('Enter')
  await stranger.getByRole('heading', { name: 'Chats' }).first().waitFor()
})

test('a list that can’t be read says so, and not that it is empty', async () => {
  const page = await openOnline(server, bob, { path: '/settings' })
  await page.getByText('Bob Ray').first().waitFor()
  // Set after the app has loaded. Here a request gets no answer whatsoever, unlike the 502 above.
  await page.route('**/sb/**', route => route.abort())
  const lists = {
    '/bots': en.bots.empty,
    '/blocked': en.privacy.blockedEmpty,
    '/passkeys': en.passkeys.empty,
    '/contacts': en.people.emptyTitle,
    [`/scheduled/${chat}`]: en.scheduled.empty,
    [`/media/${chat}`]: en.media.emptyTitle,
  }
  for (const [path, empty] of Object.entries(lists)) {
    // `pushState` fires no event, so the router is told by hand. A real navigation would load the
    // app anew.
    await page.evaluate(path => {
      history.pushState(null, '', path)
      dispatchEvent(new PopStateEvent('popstate', { state: null }))
    }, path)
    const front = page.locator('[data-phase]:not([inert])')
    // Has to come before the count, which doesn't wait: on a screen still loading, the words for
    // an empty list would be missing anyway.
    await front.getByText(/^No connection to the server/).waitFor()
    expect([path, await front.getByText(empty, { exact: true }).count()]).toEqual([path, 0])
  }
})
