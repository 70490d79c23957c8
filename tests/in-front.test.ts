/*
 * These tests put several things on top of each other, such as dialogs, an open photo, a second
 * tab or a ringing call, and check which of them a press or an Escape reaches. All of them use the
 * same two people and the same chat, so messages and photos stay for the tests that follow. The
 * last test also leaves the chat protected, and a test placed after it would start from that.
 * Failures, downloads and calls are set off by hand, at the moment when the other thing is already
 * open.
 */
import type { Page } from 'playwright-core'
import { afterEach, expect, test } from 'vitest'
import { drawPicture } from '../server/picture'
import { good } from '../server/testing'
import { ann, bob, chat, server } from './support/ann-and-bob'
import { closePages, newPerson } from './support/app'
import { front } from './support/moves'
import { openOnline, sessionOf } from './support/online'
import { writingIn } from './support/open-chat'
import { coloured, dropFiles } from './support/pictures'

afterEach(closePages)

const sendPhoto = async (page: Page) => {
  await writingIn(page).waitFor()
  // The photo is dropped once the writing field is there, and the function returns when a photo
  // stands in the chat, so callers can open it right away.
  await dropFiles(page, await coloured(page, 1))
  await page.getByRole('dialog').getByRole('button', { name: 'Send', exact: true }).click()
  await page.locator('article').getByRole('button', { name: 'Photo' }).last().waitFor()
}

test('a forward that comes back after a failure leaves the sticker that is being made', async () => {
  const body = 'Coffee?'
  await good(bob.db.from('messages').insert({ conversation_id: chat, sender_id: bob.id, body }))
  const page = await openOnline(server, ann, { path: `/chat/${chat}` })
  let fail = () => {}
  const failure = new Promise<void>(done => {
    fail = done
  })
  // The forward stays unanswered until fail is called, so the refusal can arrive while something
  // else is open.
  await page.route('**/rpc/*forward*', async route => {
    await failure
    await route.fulfill({ status: 400, json: { message: 'not_allowed' } })
  })
  await page.locator('article').getByText(body).click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Forward', exact: true }).click()
  const to = page.getByRole('dialog', { name: 'Forward to' })
  await to.getByRole('checkbox').first().click()
  await to.getByRole('button', { name: /^Send/ }).click()
  // The dialog closes without waiting for the server, which is what makes room for the sticker in
  // the meantime.
  await to.waitFor({ state: 'detached' })

  await page.getByRole('button', { name: 'Stickers' }).last().click()
  for (const name of ['Stickers', 'My stickers']) await page.getByRole('tab', { name, exact: true }).click()
  const make = page.getByRole('button', { name: 'Make a sticker' })
  // The wait and the click start together, so the chooser cannot open before anyone listens.
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), make.click()])
  await chooser.setFiles([{ name: 'a.png', mimeType: 'image/png', buffer: drawPicture(300, 300, 90) }])
  const editor = page.getByRole('dialog', { name: 'New sticker' }).filter({ hasText: 'Fit' })
  await editor.waitFor()
  // Now the refusal arrives and brings the forward dialog back, above the editor. One Escape must
  // close that dialog and leave the editor standing.
  fail()
  await to.waitFor()
  await page.keyboard.press('Escape')
  await to.waitFor({ state: 'detached' })
  expect(await editor.count()).toBe(1)
})

test('with the same chat in two tabs, whatever is pressed acts in the one in front', async () => {
  await good(bob.db.from('messages').insert({ conversation_id: chat, sender_id: bob.id, body: 'Tea?' }))
  const page = await openOnline(server, ann, { path: `/browse?chat=${chat}` })
  await sendPhoto(page)
  const go = (name: string) => page.getByRole('tablist').first().getByRole('tab', { name }).click()
  // A function and not a fixed value, because the tab in front changes during the test.
  const here = () => front(page).getByRole('main')
  // Looked for in the whole page on purpose: if both tabs answered one press, two dialogs would
  // match and the wait would fail.
  const to = page.getByRole('dialog', { name: 'Forward to' })
  const select = (words: string) => here().locator('article').getByText(words)
  await go('Chats')
  await page.getByRole('region', { name: 'Chats' }).getByText('Bob Ray').click()
  await here().getByText('Tea?').waitFor()

  // The tab Chats is in front when the loop begins, so each round starts with a real change of tab
  // and the same steps run once in each.
  for (const tab of ['Feed', 'Chats']) {
    await go(tab)
    await select('Tea?').click({ button: 'right' })
    await page.getByRole('menuitem', { name: 'Forward', exact: true }).click()
    await to.waitFor()
    await page.keyboard.press('Escape')
    await to.waitFor({ state: 'detached' })
    // A dropped file belongs to the tab in front as well. Escape gives it up, so no photo is added
    // in either round.
    await dropFiles(page, await coloured(page, 1))
    await page.getByRole('dialog', { name: /^Sending/ }).waitFor()
    await page.keyboard.press('Escape')

    await select('Tea?').click({ button: 'right' })
    await page.getByRole('menuitem', { name: 'More', exact: true }).click()
    await page.getByRole('menuitem', { name: 'Select' }).click()
    // The whole row takes the press.
    await here().locator('article').last().click({ force: true })
    await here().getByRole('button', { name: 'Forward', exact: true }).click()
    await to.waitFor()
    // The first Escape closes the dialog, and the one after it is for the selection underneath.
    await page.keyboard.press('Escape')
    await to.waitFor({ state: 'detached' })
    await page.keyboard.press('Escape')

    await here().getByTitle('Opens the profile').click()
    // Photos in messages have a button of the same name, so those inside an article are left out
    // and the profile's one remains.
    await front(page).locator('button[aria-label=Photo]:not(article *)').click()
    await page.getByRole('dialog').getByRole('button', { name: 'More' }).click()
    await page.getByRole('menuitem', { name: 'Show in chat' }).click()
    await here().getByTitle('Opens the profile').waitFor()
    // Showing the photo in the chat must stay in the tab it was asked from: /browse for Feed,
    // /chats for Chats.
    expect(new URL(page.url()).pathname).toBe(tab === 'Feed' ? '/browse' : '/chats')
  }
  expect(page.errors).toEqual([])
})

test('what a download offers can be pressed over an open photo, which stays', async () => {
  const context = await newPerson({ storage: sessionOf(ann) })
  // Runs before the page's own scripts, so the app finds the desktop bridge as soon as it starts.
  await context.addInitScript(() => {
    const revealed: string[] = []
    const bridge = {
      onDownload(tell: (event: object) => void) {
        // The app's listener is kept on the window, where the test can call it later as if a
        // download had ended.
        Object.assign(window, { tell })
        return () => {}
      },
      revealDownload: (path: string) => revealed.push(path),
    }
    Object.assign(window, { revealed, velmoDesktop: bridge })
  })
  const page = await openOnline(server, ann, { context, path: `/chat/${chat}` })
  await sendPhoto(page)
  // The function runs inside the page and cannot see the test's variables, so the name is handed
  // over as an argument.
  const end = (name: string) =>
    page.evaluate(
      name => (window as unknown as Told).tell({ state: 'completed', name, path: `/home/${name}` }),
      name,
    )
  type Told = { tell: (event: object) => void; revealed: string[] }
  const photo = page.getByRole('dialog').locator('img')
  const show = page.getByRole('button', { name: 'Show in folder' })

  await page.locator('article').getByRole('button', { name: 'Photo' }).last().click()
  await photo.first().waitFor()
  await end('a.pdf')
  // The first offer is taken with the mouse and the second with the keyboard, since an open photo
  // could stand in the way of either.
  await show.click()
  await show.waitFor({ state: 'detached' })
  await end('b.pdf')
  await show.waitFor()
  // Tab is pressed at most 20 times, until the button has the focus. If it never gets there, Enter
  // goes elsewhere and the wait for the button to vanish fails.
  for (let n = 0; n < 20 && !(await show.evaluate(node => node === document.activeElement)); n++)
    await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await show.waitFor({ state: 'detached' })
  expect(await page.evaluate(() => (window as unknown as Told).revealed)).toEqual([
    '/home/a.pdf',
    '/home/b.pdf',
  ])
  await photo.first().waitFor()
  expect(page.errors).toEqual([])
})

test('a call that rings stands above the veil of a protected chat', async () => {
  // The photo is sent while the chat is still unprotected; then the pages are closed and the chat
  // is opened afresh with protection on.
  await sendPhoto(await openOnline(server, ann, { path: `/chat/${chat}` }))
  await closePages()
  await good(ann.db.rpc('set_protected', { p_conversation: chat, p_on: true }))
  const page = await openOnline(server, ann, { path: `/chat/${chat}` })
  await page.getByLabel('Protected chat').waitFor()
  await page.locator('article').getByRole('button', { name: 'Photo' }).last().click()
  await page.getByRole('dialog').locator('img').first().waitFor()
  await page.evaluate(() => {
    // The page is told that it has lost the focus: the answer of hasFocus and the blur event have
    // to agree, and no real window needs to change.
    document.hasFocus = () => false
    window.dispatchEvent(new Event('blur'))
  })
  await page.getByText('Protected chat hidden').waitFor()
  const call = { conversation_id: chat }
  // Bob's call is written straight into the table, so no page of his is needed to make Ann's ring.
  await good(bob.db.from('call_sessions').insert(call).select('id').single())
  // The trial click makes every check of a real one, including that the button itself would
  // receive the press, but does not accept the call.
  const accept = page.getByRole('button', { name: 'Accept' })
  // Nothing lies over it.
  await accept.click({ trial: true })
  await server.own(query => query("update call_sessions set status = 'missed'"))
  await accept.waitFor({ state: 'detached' })
  // When the ringing ends, the veil is still open in the top layer, so the call stood above it
  // without lifting it.
  expect(await page.locator(':popover-open').getByText('Protected chat hidden').count()).toBe(1)
})
