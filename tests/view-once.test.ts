/*
 * Drives two signed-in browser pages, one for each member of a chat, and checks that what should
 * not stay on the screen goes: photos to be seen once, messages whose time is over, and what a
 * protected chat shows. Server, accounts, chat and both pages are made once and used by one test
 * after the other, so tests before the last turn off again what they set on that chat. Mostly one
 * page sends through the interface and the other opens the picture, while settings are changed
 * straight in the database. Minutes pass by moving the server's clock, seconds by waiting.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { drawPicture } from '../server/picture'
import { good, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp, dialogsGone } from './support/app'
import { openOnline } from './support/online'
import { writingIn } from './support/open-chat'
import { coloured } from './support/pictures'

let server: TestServer
let ann: Somebody
let bob: Somebody
let chat: string
let mine: Page
let theirs: Page
beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob] = await Promise.all([server.join('annie', 'Ann Lee'), server.join('bobby', 'Bob Ray')])
  chat = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
  const open = async (person: Somebody) => {
    const page = await openOnline(server, person, { path: `/chat/${chat}` })
    // The writing field stands for a chat that is drawn; no test has to wait for the first load
    // again.
    await writingIn(page).waitFor()
    return page
  }
  ;[mine, theirs] = await Promise.all([open(ann), open(bob)])
})
afterAll(async () => {
  await closeApp()
  await server.close()
})

/** A photo of Ann's, by way of the album; `once`: for how long it can be seen. */
async function sendPhoto(once?: string) {
  // The picture comes back as base64 text and is turned into a Buffer below, the form in which the
  // file chooser takes bytes.
  const { name, type, base64 } = (await coloured(mine, 1))[0]!
  await mine.getByRole('button', { name: 'Attach' }).click()
  // The wait for the chooser has to begin before the click, or a chooser that opens at once would
  // be missed. Inside `Promise.all` the listener is set up first.
  const [picker] = await Promise.all([
    mine.waitForEvent('filechooser'),
    mine.getByRole('dialog').getByRole('button', { name: 'Choose photos' }).click(),
  ])
  await picker.setFiles({ name, mimeType: type, buffer: Buffer.from(base64, 'base64') })
  // Without `once` nothing is chosen and an ordinary photo goes out, which the test of auto-delete
  // relies on.
  if (once) await mine.getByRole('radio', { name: once, exact: true }).click()
  await mine
    .getByRole('dialog', { name: /^Sending/ })
    .getByRole('button', { name: 'Send' })
    .click()
}

/**
 * Only addresses that already carry a token match, so the fetch of the bytes is held up and not
 * the request that asks for the link.
 */
const links = /object\/sign\/.*token=/
const tile = (page: Page) => page.getByRole('button', { name: 'Photo, View once' })
const photo = (page: Page) => page.getByRole('dialog').locator('img')

test('a photo for three seconds is seen for three, though its bytes take five, and leaves nothing', async () => {
  await sendPhoto('3 s')
  let address = ''
  // Holds the bytes for five seconds, longer than the three the photo may be seen. A countdown
  // that ran from the click would be over before there was anything to see.
  await theirs.route(links, async route => {
    address = route.request().url()
    await new Promise(done => setTimeout(done, 5000))
    // The page may have given the request up by now; continuing it then rejects, and that must not
    // fail the test.
    await route.continue().catch(() => {})
  })
  await tile(theirs).click()
  await photo(theirs).waitFor()
  const shown = Date.now()
  await photo(theirs).waitFor({ state: 'detached' })
  const seconds = (Date.now() - shown) / 1000
  // Wide bounds, since a slow machine adds to the three seconds: a stay of 3.2 gives [true, true],
  // one of 0.2 gives [false, true]. Compared as a pair, a failure tells which bound was missed.
  expect([seconds > 1, seconds < 8]).toEqual([true, true])

  await expect.poll(() => tile(theirs).count()).toBe(0)
  await theirs.reload()
  await writingIn(theirs).waitFor()
  // `count` does not wait, so a tile that is drawn late after the reload gets half a second to
  // show itself.
  await theirs.waitForTimeout(500)
  expect(await tile(theirs).count()).toBe(0)
  await theirs.unroute(links)
  // `only-if-cached` never goes to the network: with no stored copy the fetch rejects or answers
  // not ok, and both come out as false. That cache mode is allowed only together with
  // `same-origin`.
  const cached = (url: string) =>
    fetch(url, { cache: 'only-if-cached', mode: 'same-origin' })
      .then(({ ok }) => ok)
      .catch(() => false)
  expect(await theirs.evaluate(cached, address)).toBe(false)
  await server.advance(60_000)
  // Asked from the test's own process and not from the page, so this is the server's answer alone:
  // a link that somebody kept leads nowhere a minute later.
  expect((await fetch(address)).status).toBe(404)
})

test('a photo until it is closed shows though its link is lost at first, and is gone from both chats once it is', async () => {
  await sendPhoto('View once')
  // `times: 1` breaks the first request only. The photo can then appear only if the page asks
  // again by itself.
  await theirs.route(/object\/sign\//, route => route.abort(), { times: 1 })
  await tile(theirs).press('Enter')
  await photo(theirs).waitFor()
  // Has to be looked at while the photo is open on the other side, as the sender's tile goes when
  // it is closed.
  await tile(mine).getByText('Opens once').waitFor()
  await theirs.keyboard.press('Escape')
  await Promise.all([mine, theirs].map(page => tile(page).waitFor({ state: 'detached' })))
})

test('a photo that is closed without a network, or with its page, is not seen again', async () => {
  // Each way of closing gets a photo of its own, because the one before can't be opened a second
  // time.
  for (const close of [
    async () => {
      // The network goes before the photo is closed, so the news of it can't get out at first. The
      // sender's tile can go only after the connection is back.
      await theirs.context().setOffline(true)
      await theirs.keyboard.press('Escape')
      await theirs.waitForTimeout(500)
      await theirs.context().setOffline(false)
    },
    () => theirs.reload(),
  ]) {
    await sendPhoto('View once')
    await tile(theirs).click()
    await photo(theirs).waitFor()
    await close()
    await writingIn(theirs).waitFor()
    await tile(mine).waitFor({ state: 'detached' })
    // The copy from before a reload may still hold it for a moment.
    await tile(theirs).waitFor({ state: 'detached' })
  }
})

test('a menu, an answer and an open photo go with the message whose time is over', async () => {
  // Set before anything is sent, so that the text and the photo below both fall under the 300
  // seconds.
  await good(ann.db.rpc('set_auto_delete', { p_conversation: chat, p_seconds: 300 }))
  await good(bob.db.from('messages').insert({ conversation_id: chat, body: 'Tonight at nine' }).select())
  await sendPhoto()
  await theirs.locator('article img').click()
  await photo(theirs).waitFor()
  const words = mine.getByRole('article').getByText('Tonight at nine')
  // The reply is begun first and the menu opened on the same message afterwards, so both hang on
  // it when its time is over.
  await words.click({ button: 'right' })
  await mine.getByRole('menuitem', { name: 'Reply' }).click()
  await writingIn(mine).fill('I’ll be there')
  await words.first().click({ button: 'right' })
  await mine.getByRole('menuitem', { name: 'Reply' }).waitFor()

  // One second past the 300, for the text, the photo and what is open on them alike.
  await server.advance(301_000)
  await photo(theirs).waitFor({ state: 'detached' })
  await expect.poll(() => words.count()).toBe(0)
  // The answer belongs to the one who types it: the quoted message goes, the words in the field
  // stay.
  expect(await writingIn(mine).inputValue()).toBe('I’ll be there')
  await good(ann.db.rpc('set_auto_delete', { p_conversation: chat, p_seconds: 0 }))
})

test('what is open of a chat that the other one protects gives nothing away, and what is taken back closes', async () => {
  // A third person with a chat of her own, so that switching protection on and off here leaves the
  // shared chat alone.
  const eve = await server.join('evelyn', 'Eve Low')
  const p_conversation = await good(eve.db.rpc('open_dm', { p_other: bob.id }))
  const p_items = await Promise.all(
    [1, 2, 3].map(async n => {
      const path = `${p_conversation}/${n}.png`
      await good(eve.db.storage.from('attachments').upload(path, drawPicture(60, 45, n * 99)))
      return { path, width: 60, height: 45 }
    }),
  )
  const p_message = await good(
    eve.db.rpc('send_album', { p_conversation, p_body: 'Our lake', p_items, p_reply_to: null }),
  )
  const tonight = { conversation_id: p_conversation, body: 'Tonight' }
  const { id } = await good(eve.db.from('messages').insert(tonight).select('id').single())
  const page = await openOnline(server, bob, { path: `/chat/${p_conversation}` })
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  const downloads: unknown[] = []
  page.on('download', download => downloads.push(download))
  const badge = page.getByLabel('Protected chat')
  // Returns only when the badge in the page has followed. Otherwise the next press could come
  // before the page knows of the change.
  const protect = async (p_on: boolean) => {
    expect((await eve.db.rpc('set_protected', { p_conversation, p_on })).error).toBeNull()
    await badge.waitFor({ state: p_on ? 'attached' : 'detached' })
  }
  const clipboard = () => page.evaluate(() => navigator.clipboard.readText())
  await page.locator('article').getByText('Tonight').waitFor()
  // A marker: any copy that went through would replace it, and the comparison after the loop would
  // show that.
  await page.evaluate(() => navigator.clipboard.writeText('before'))
  // Each action is brought up while it is allowed, and pressed after the protection has come. It
  // is the press that must have no effect, not the menu that must be missing.
  for (const [message, act] of [
    ['Tonight', 'Copy'],
    ['Tonight', 'Forward'],
    ['Our lake', 'Copy'],
    ['Our lake', 'Save all (3)'],
  ] as const) {
    await page.locator('article').getByText(message).click({ button: 'right' })
    const row = page.getByRole('menu').or(page.getByRole('dialog')).getByText(act, { exact: true })
    await row.waitFor()
    await protect(true)
    await row.click()
    // Time for a copy, a download or a dialog to come about before protection is lifted again.
    await page.waitForTimeout(500)
    await protect(false)
  }
  await page.getByText('Chat protection is on').waitFor()
  expect([await clipboard(), downloads, await page.getByRole('dialog').count()]).toEqual(['before', [], 0])

  await page.locator('article').getByText('Tonight').click({ button: 'right' })
  await page.locator('[data-reactions] button').last().click()
  await page.getByRole('dialog', { name: 'Reaction' }).waitFor()
  expect((await eve.db.rpc('delete_message', { p_message: id })).error).toBeNull()
  await dialogsGone(page)

  await page.locator('article img').first().click()
  const viewer = page.getByRole('dialog', { name: 'Photo' })
  await viewer.getByRole('button', { name: 'More' }).click()
  const save = page.getByRole('menuitem', { name: /^Save/ })
  await save.waitFor()
  await protect(true)
  // The open menu loses its saving entry while the viewer stays. Escape then takes the rest of the
  // menu, and the viewer must survive it, as it is awaited further down.
  await save.waitFor({ state: 'detached' })
  await page.keyboard.press('Escape')
  expect(await viewer.getByRole('button', { name: /^(Save|Edit)/ }).count()).toBe(0)
  await protect(false)

  const takeOut = (n: number) =>
    good(eve.db.rpc('remove_message_photo', { p_message, p_path: p_items[n]!.path }).select())
  // The viewer shows photo 0. Taking out photo 1 leaves two pictures and the viewer open; taking
  // out photo 0 itself closes it.
  await takeOut(1)
  await expect.poll(() => page.locator('article img').count()).toBe(2)
  await viewer.waitFor()
  await takeOut(0)
  await viewer.waitFor({ state: 'detached' })
  expect(page.errors).toEqual([])
})

test('what was selected before the other one protects the chat can’t be forwarded any more', async () => {
  const protect = (p_on: boolean) =>
    good(ann.db.rpc('set_protected', { p_conversation: chat, p_on }).select())
  await ann.db.from('messages').insert({ conversation_id: chat, body: 'Between us' }).select('id')
  await theirs.locator('article').getByText('Between us').click({ button: 'right' })
  for (const name of ['More', 'Select']) await theirs.getByRole('menuitem', { name }).click()
  const dialog = theirs.getByRole('dialog')
  const forward = theirs.getByRole('button', { name: 'Forward', exact: true })
  await forward.click()
  await dialog.waitFor()
  await protect(true)
  await dialog.waitFor({ state: 'detached' })
  // Closing the dialog is not enough: the selection still stands, so the button that would open it
  // again has to be off as well.
  expect(await forward.isDisabled()).toBe(true)
  await theirs.getByRole('button', { name: 'Cancel', exact: true }).click()
  await protect(false)
})

const leave = (page: Page, away: boolean) =>
  page.evaluate(away => {
    // The answer of `hasFocus` changes before the event goes out, so a listener that asks for it
    // already gets the new one.
    document.hasFocus = () => !away
    window.dispatchEvent(new Event(away ? 'blur' : 'focus'))
  }, away)

test('a protected chat hides when its window is left, also beneath an open photo', async () => {
  await mine.getByRole('button', { name: 'More' }).click()
  await mine.getByRole('menuitemcheckbox', { name: 'Protect chat' }).click()
  await mine.getByRole('dialog').getByRole('button', { name: 'Protect chat' }).click()
  await theirs.getByLabel('Protected chat').waitFor()
  await sendPhoto('View once')
  await tile(theirs).waitFor()

  const veil = theirs.getByText('Protected chat hidden')
  await leave(theirs, true)
  // Counted without waiting for it, so the veil may not come with a delay.
  expect(await veil.count()).toBe(1)
  await leave(theirs, false)
  expect(await veil.count()).toBe(0)
  await tile(theirs).click()
  await photo(theirs).waitFor()
  await leave(theirs, true)
  // Above the dialog, and not in the chat beneath it.
  expect(await theirs.locator(':popover-open', { has: veil }).count()).toBe(1)
  await leave(theirs, false)
  // The photo was covered and not closed. It can be opened only once, so closing it here would
  // lose it.
  expect([await veil.count(), await photo(theirs).count()]).toEqual([0, 1])
})
