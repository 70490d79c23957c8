/*
 * Runs the mini-apps of bots in a browser: pages that a messenger shows in an iframe over a chat.
 * The setup starts a test server, a host for the pages and a bot that answers through it, then
 * opens the browser with a rule that leads to that host. The online tests share this server and
 * the person Ann; the others open the demo, which needs no session. Presses go either into the
 * frame or to the buttons around it, and the helpers keep these two apart. The results are read
 * back from what the page writes about itself, from the address and from the state of the route
 * element.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { root } from '../scripts/ensure.mjs'
import { openPageHost } from '../server/page-host'
import { runBot } from '../server/sample-bot'
import { good, password, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp, newPerson, openApp, openBrowser } from './support/app'
import { openOnline, sessionOf } from './support/online'

let server: TestServer
let ann: Somebody
/**
 * The direct chat with the bot that runs here; `rude` is the one with a second bot, of which no
 * more exists than its menu button.
 */
let chat: string
let rude: string
/**
 * Ends the loop of the bot, which is started without being awaited and would otherwise outlive the
 * tests.
 */
const end = new AbortController()
const closing: (() => Promise<void>)[] = []

// The order matters: the page host needs the token of the first bot, both menu addresses need the
// port of the host, and the browser takes that port as a launch flag, so it is opened last.
beforeAll(async () => {
  const interfaceAt = `${root}build/app/web`
  server = await startTestServer()
  ann = await server.join('annie', 'Ann Lee')
  const bot = await good(
    ann.db.functions.invoke('create-bot', { body: { name: 'Helper', handle: 'help_bot' } }),
  )
  chat = await good(ann.db.rpc('open_dm', { p_other: bot.id }))
  // The bot starts after this message is stored, so its first answer is to something that already
  // waits in the chat.
  await good(ann.db.from('messages').insert({ conversation_id: chat, body: 'Hello' }).select())
  const host = (await openPageHost({ interfaceAt, token: bot.token }))!
  closing.push(host.close)
  // Not awaited, because it runs until the signal. The empty catch keeps the rejection of an
  // aborted request from counting as an unhandled error of the test run.
  void runBot(`${server.url}/botapi`, bot.token, end.signal, `${host.url}/apps`).catch(() => {})
  const other = await good(
    ann.db.functions.invoke('create-bot', { body: { name: 'Rude', handle: 'rude_bot' } }),
  )
  rude = await good(ann.db.rpc('open_dm', { p_other: other.id }))
  // The second bot gets no loop. A single call to the bot API with its token sets a menu button
  // that leads to another page of the same host.
  const menu_button = { type: 'web_app', text: 'Rude', web_app: { url: `${host.url}/apps/rude/` } }
  const set = `${server.url}/botapi/bot${other.token}/setChatMenuButton`
  await fetch(set, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ menu_button }),
  })
  await openBrowser([
    '--ignore-certificate-errors',
    // The demo's bot has its pages there.
    `--host-resolver-rules=MAP velmo.example:443 127.0.0.1:${new URL(host.url).port}`,
  ])
})
// The bot is told to stop first, then the browser goes, then the page host. The server closes
// last, since the others talk to it up to their own end.
afterAll(async () => {
  end.abort()
  await closeApp()
  for (const close of closing) await close()
  await server.close()
})

/**
 * A frame locator is looked up anew on each use, so it still works after the page inside has
 * loaded again or moved to another address.
 */
const inside = (page: Page) => page.frameLocator('iframe[title="mini-app"]')
/** Until the page has heard it: a browser ignores presses in a frame that has just moved, or was just covered. */
async function pressInside(page: Page, name: string) {
  // A handle, not a locator: it stays bound to this one element. If the press makes the page go
  // away, reading from the handle rejects, and that is taken as heard. A locator would find the
  // same button in the new page, without the mark.
  const button = (await inside(page).getByRole('button', { name, exact: true }).elementHandle())!
  await button.evaluate(element => {
    // The same button can be pressed twice in one test, as with "Choice". The mark of the first
    // press would make the second look heard at once.
    element.removeAttribute('data-heard')
    const hear = () => element.setAttribute('data-heard', 'yes')
    // In the capture phase the mark is set before the button's own bubbling handlers run, so it is
    // there even if one of them stops the event.
    element.addEventListener('click', hear, { capture: true, once: true })
  })
  await expect
    .poll(async () => {
      // A lost click leaves the attribute at null, so the poll clicks again. Once a click is heard
      // the poll ends, and the action of the button is not set off a second time.
      await button.click()
      // What it does may take the page away.
      return button.getAttribute('data-heard').catch(() => 'yes')
    })
    .toBe('yes')
}
/**
 * For the buttons that the messenger draws around the page. A plain locator does not look into
 * iframes, so a button of the same name inside is not hit.
 */
const press = (page: Page, name: string) =>
  page.locator('[data-route="mini-app"]').getByRole('button', { name, exact: true }).click()
/**
 * The page's list is read from the bottom up: the line at its top ends up last, which is why
 * `at(-1)` gives the top one.
 */
const events = async (page: Page) => (await inside(page).locator('#events li').allInnerTexts()).reverse()
/**
 * Counts what is open and uncovered. A mini-app that lies under something else stays in the
 * document but is inert, so 0 means closed or covered.
 */
const isOpen = (page: Page) => page.locator('[data-route="mini-app"]:not([inert])').count()

/** A browser ignores presses in a frame that has just moved. */
const settled = (page: Page) =>
  page.locator('iframe[title="mini-app"]').evaluate(async frame => {
    // The empty string equals no rectangle, so the first round stores the place and starts the
    // clock. Any later change starts it again: a frame that slides for 300 ms is settled after
    // about 1000 ms.
    let [place, since] = ['', performance.now()]
    while (performance.now() - since < 700) {
      const now = JSON.stringify(frame.getBoundingClientRect())
      if (now !== place) [place, since] = [now, performance.now()]
      await new Promise(done => setTimeout(done, 50))
    }
  })

test('a bot’s page greets by its signed name, asks, is answered, and has Back while it wants it', async () => {
  const page = await openOnline(server, ann, { path: `/chats?chat=${chat}` })
  // Collects the documents loaded into frames, leaving out the main one. The count of one near the
  // end proves that neither the dialogs nor the change of size loaded the page again.
  const documents: string[] = []
  page.on('request', request => {
    if (request.isNavigationRequest() && request.frame() !== page.mainFrame()) documents.push(request.url())
  })
  const opener = page.getByRole('button', { name: /Example/ })
  // Opened by keyboard from a focused button, so that the end of the test can ask whether the
  // focus has come back to it.
  await opener.focus()
  await page.keyboard.press('Enter')
  await inside(page).getByText('Hello, Ann Lee!').waitFor()
  await inside(page).getByText('Your name is signed by the messenger.').waitFor()
  // The launch data must not show up in the address of the messenger itself.
  expect(page.url()).not.toContain('tgWebApp')
  await settled(page)

  await pressInside(page, 'Choice')
  await page.getByRole('dialog', { name: 'A drink' }).getByRole('button', { name: 'Tea' }).click()
  await inside(page).getByText('chosen: "tea"').waitFor()
  await pressInside(page, 'Choice')
  await page.locator('dialog:modal').waitFor()
  // Leaving the question without a choice is an answer too: the page is told null and is not left
  // waiting.
  await page.keyboard.press('Escape')
  await inside(page).getByText('chosen: null').waitFor()

  await pressInside(page, 'Show it')
  await press(page, 'Order')
  await inside(page).getByText('mainButtonClicked').waitFor()
  await expect.poll(() => page.getByRole('button', { name: 'Order' }).getAttribute('aria-busy')).toBe('true')

  await pressInside(page, 'Take Back')
  await press(page, 'Back')
  await inside(page).getByText('backButtonClicked').waitFor()
  // While the page holds Back, the browser's own way back reaches it as the same event as the
  // button. One press and one step through the history make two lines, and the app stays open.
  await page.evaluate(() => history.back())
  await expect
    .poll(async () => (await events(page)).filter(line => line === 'backButtonClicked').length)
    .toBe(2)
  // Without this the page would still be holding Back while the rest of the test goes on.
  await pressInside(page, 'Give Back away')

  // What was typed stays, whatever changes around the page.
  await inside(page).locator('#field').fill('Half an order')
  // A narrower window changes the layout around the frame. An iframe that is moved to another
  // parent loads again and loses its input, so the text in the field shows that it stayed where it
  // was.
  await page.setViewportSize({ width: 1000, height: 700 })
  await expect.poll(async () => (await events(page)).at(-1)).toContain('viewportChanged')
  expect(await inside(page).locator('#field').inputValue()).toBe('Half an order')
  expect(documents).toHaveLength(1)
  await page.setViewportSize({ width: 1180, height: 820 })

  await pressInside(page, 'Ask before closing')
  // Having asked for it, the page is not closed by the first press; the messenger puts its own
  // question, and the button in that dialog closes it.
  await press(page, 'Close')
  await page.getByRole('dialog', { name: 'Close the app?' }).getByRole('button', { name: 'Close' }).click()
  await expect.poll(() => isOpen(page)).toBe(0)
  await expect.poll(() => opener.evaluate(button => button === document.activeElement)).toBe(true)
  expect(page.errors).toEqual([])
})

test('late launch data load the page again, and its links stay out of the way back', async () => {
  const page = await openOnline(server, ann, { path: '/chats' })
  await page
    .getByRole('link', { name: /Chats/ })
    .or(page.getByRole('tab', { name: /Chats/ }))
    .first()
    .click()
  await page.getByText('Helper').first().click()
  // Kept for the end: after the app is closed the address has to be this one again, and one step
  // back has to leave it.
  const before = await page.evaluate(() => location.href)
  let answer = () => {}
  const seen = new Promise<void>(done => {
    // The function given to a promise runs at once, so `answer` already releases the request when
    // the route below is set up.
    answer = done
  })
  // Holds the launch data back until `answer` is called. The catch covers a page that is gone by
  // then.
  await page.route('**/rpc/bot_webapp_init*', route => seen.then(() => route.continue()).catch(() => {}))
  await page.getByRole('button', { name: /Example/ }).click()
  // The page has to show up without the data, greeting a stranger, and learn the name once they
  // arrive.
  await inside(page).getByText('Hello, stranger!').waitFor()
  answer()
  await inside(page).getByText('Hello, Ann Lee!').waitFor()
  // Two links are followed inside, to pages 2 and 3, and the greeting by name shows that the
  // signed data are still known there.
  for (const at of [2, 3]) {
    await inside(page).locator('#next').click()
    await inside(page).getByText(`Page ${at}.`).waitFor()
    await inside(page).getByText('Hello, Ann Lee!').waitFor()
  }
  await press(page, 'Close')
  await expect.poll(() => page.evaluate(() => location.href)).toBe(before)
  // One step must be enough. Had the reload or the two links left entries in the history, it would
  // end on the same address.
  await page.evaluate(() => history.back())
  await expect.poll(() => page.evaluate(() => location.href)).not.toBe(before)
  expect(page.errors).toEqual([])
})

test('a rude page gets nowhere, and can be closed', async () => {
  const page = await openOnline(server, ann, { path: `/chats?chat=${rude}` })
  await page.getByRole('button', { name: 'Open the bot app: Rude' }).click()
  await inside(page).getByText('What a page may try').waitFor()
  await settled(page)
  const opened: string[] = []
  // Listens on the context, since pages opened from the frame are new tabs and not events of this
  // page.
  page.context().on('page', each => opened.push(each.url()))
  const dialogs = () => page.locator('dialog:modal').count()
  for (const trick of ['Speak through a second frame', '20 KB of text', 'A script as a link']) {
    await pressInside(page, trick)
    // That nothing happens cannot be polled for, so a fixed time passes first. The name of the
    // trick stands in both arrays so that a failure tells which one it was.
    await page.waitForTimeout(300)
    expect([trick, await dialogs(), await isOpen(page)]).toEqual([trick, 0, 1])
  }
  // Taken before the press, so the time a slow press needs counts towards the number allowed.
  // After 3000 ms that is 1 + 3000 / 1500 = 3 tabs.
  const pressedAt = Date.now()
  await pressInside(page, '1000 links')
  await page.waitForTimeout(1000)
  expect(opened.length).toBeGreaterThan(0)
  // One every 1.5 s: a busy machine needs longer for so many.
  expect(opened.length).toBeLessThanOrEqual(1 + (Date.now() - pressedAt) / 1500)
  await pressInside(page, 'Ten buttons')
  const rows = page.getByRole('dialog').getByRole('button', { name: /^Button/ })
  // Ten buttons are asked for, and three are shown.
  await expect.poll(() => rows.count()).toBe(3)
  await page.keyboard.press('Escape')

  // A page that floods the messenger with messages is replaced by an error, from which Reload
  // brings it back in working order.
  await pressInside(page, 'Talk without end')
  await page.getByText("Couldn't open the app").waitFor()
  await press(page, 'Reload')
  await inside(page).getByText('What a page may try').waitFor()
  await settled(page)

  await pressInside(page, 'Keep Back')
  await page.locator('[data-route="mini-app"]').getByRole('button', { name: 'Back', exact: true }).waitFor()
  await pressInside(page, 'Endless popups')
  const since = Date.now()
  // Turns the wait into a yes or no: a dialog within 1.2 s gives true, the timeout gives false
  // instead of failing the test.
  const asksAgain = () =>
    page
      .locator('dialog:modal')
      .waitFor({ timeout: 1200 })
      .then(
        () => true,
        () => false,
      )
  // Each popup is dismissed until the messenger lets no further one through. If it never stopped
  // them, this loop would not end.
  while (await asksAgain()) {
    await page.keyboard.press('Escape')
    await expect.poll(dialogs).toBe(0)
  }
  // The page holds Back at this point, so the way out leads through the messenger's own menu,
  // where Close works without asking the page.
  await press(page, 'More')
  await page.locator('dialog:modal').getByRole('button', { name: 'Close', exact: true }).click()
  await expect.poll(() => isOpen(page)).toBe(0)
  expect(Date.now() - since).toBeLessThan(10_000)
})

test('the demo’s bot has a page too, which is quiet while it is covered', async () => {
  const page = await openApp({ path: '/chats?chat=c-demobot' })
  await page.getByRole('button', { name: /Пример/ }).click()
  await inside(page).getByText('Nobody has signed this name.').waitFor()
  await settled(page)
  await pressInside(page, 'Open a person')
  // The person's page now covers the app. The frame is still loaded, which the next steps rely on.
  await expect.poll(() => isOpen(page)).toBe(0)
  const frame = page.frames().find(each => each.url().includes('/apps/demo/'))!
  // Calls the page's interface directly, because a covered frame cannot be pressed.
  await frame.evaluate(() => {
    const app = Reflect.get(window, 'Velmo').WebApp
    app.showConfirm('Anybody here?', (yes: boolean) => Object.assign(window, { said: yes }))
    app.openLink('https://velmo.example/u/nobody')
  })
  // The question is answered with no and without a dialog, so the page does not hang; the link it
  // tries to open leaves the address where it was.
  await expect.poll(() => frame.evaluate(() => Reflect.get(window, 'said'))).toBe(false)
  expect(await page.locator('dialog:modal').count()).toBe(0)
  expect(page.url()).toContain('/u/anna')
})

test('where nothing can be stored, each way to another page takes the launch data along', async () => {
  const context = await newPerson()
  await context.addInitScript(() => {
    // An init script runs in each frame of the context. The messenger on top keeps its storage,
    // and just the pages inside are refused.
    if (window === top) return
    const get = () => {
      throw new DOMException('Access is denied', 'SecurityError')
    }
    // The getter itself throws, as in browsers that block storage: merely touching the property
    // fails, before any method is called.
    for (const name of ['localStorage', 'sessionStorage']) Object.defineProperty(window, name, { get })
  })
  const page = await openApp({ context, path: '/chats?chat=c-demobot' })
  await page.getByRole('button', { name: /Пример/ }).click()
  await inside(page).getByText('Nobody has signed this name.').waitFor()
  // A link, a form sent by POST and a change of address from script. The launch data have to
  // survive each of them with no storage to keep them in.
  const ways = [
    () => document.getElementById('next')!.click(),
    () => {
      const form = Object.assign(document.createElement('form'), { method: 'post', action: '?page=3' })
      document.body.append(form)
      form.requestSubmit()
    },
    () => location.assign('?page=4'),
  ]
  for (const [at, go] of ways.entries()) {
    // Looked up again in each round. The index gives the page to expect: the first way, at 0,
    // leads to page 2.
    const frame = page.frames().find(each => each.url().includes('/apps/demo/'))!
    // The move can destroy the context in which the function runs, and the call then rejects
    // although the move succeeded.
    await frame.evaluate(go).catch(() => {})
    await inside(page)
      .getByText(`Page ${at + 2}.`)
      .waitFor()
    await inside(page).getByText('Nobody has signed this name.').waitFor()
  }
})

test('links followed inside stay out of the way back without the Navigation API, too', async () => {
  const context = await newPerson()
  // Set before any script of the page runs, so code that looks for this API finds it undefined.
  await context.addInitScript(() => Object.defineProperty(window, 'navigation', { value: undefined }))
  const page = await openApp({ context, path: '/chats' })
  // Makes a second entry in the history after `/chats`. After Close, one step back has to reach
  // `/chats`, which it could not if the link inside had left an entry of its own.
  await page.goto(new URL('/chats?chat=c-demobot', page.url()).href)
  await page.getByRole('button', { name: /Пример/ }).click()
  await inside(page).getByText('Nobody has signed this name.').waitFor()
  await settled(page)
  await inside(page).locator('#next').click()
  await inside(page).getByText('Page 2.').waitFor()
  await press(page, 'Close')
  await page.waitForURL('**/chats?chat=c-demobot')
  await page.evaluate(() => history.back())
  await page.waitForURL('**/chats')
})

test('a call comes before whatever a page asks, and the page is there again after it', async () => {
  const bob = await server.join('robert', 'Bob Ray')
  const talk = await good(bob.db.rpc('open_dm', { p_other: ann.id }))
  // The caller gets a context of his own. In Ann's he would share her storage, and with it her
  // session.
  const callers = await newPerson({
    storage: { ...sessionOf(bob), 'velmo.call-e2ee-allowed.v2': '1' },
  })
  await callers.grantPermissions(['microphone'])
  const page = await openOnline(server, ann, { path: `/chats?chat=${chat}` })
  await page.context().grantPermissions(['microphone'])
  await page.getByRole('button', { name: 'Open the bot app: Example' }).click()
  await inside(page).getByText('Hello, Ann Lee!').waitFor()
  await settled(page)
  await inside(page).locator('#field').fill('Half an order')
  await pressInside(page, 'Confirm')
  // The page's question is left open on purpose: the call has to come while it waits.
  await page.locator('dialog:modal').waitFor()

  const caller = await openOnline(server, bob, { context: callers, path: `/chat/${talk}` })
  await caller.getByRole('button', { name: 'Voice call' }).click()
  await page.getByRole('button', { name: 'Accept', exact: true }).click()
  await expect.poll(() => isOpen(page)).toBe(0)
  // The page is still covered by the call, so the text is waited for in the document, not on the
  // screen.
  await inside(page).getByText('confirmed: false').waitFor({ state: 'attached' })
  expect(await page.locator('dialog:modal').count()).toBe(0)
  await page.getByRole('button', { name: 'End call', exact: true }).click()
  await expect.poll(() => isOpen(page)).toBe(1)
  // The text is still in the field, so the frame was covered during the call and not loaded anew.
  expect(await inside(page).locator('#field').inputValue()).toBe('Half an order')
  await press(page, 'Close')
  await expect.poll(() => isOpen(page)).toBe(0)
})

test('the page goes with the account that opened it', async () => {
  await server.join('bobby', 'Bob Ray')
  const page = await openOnline(server, ann, { path: `/chats?chat=${chat}` })
  await page.getByRole('button', { name: 'Open the bot app: Example' }).click()
  await inside(page).getByText('Hello, Ann Lee!').waitFor()
  await settled(page)
  // The page now wants a question before it closes. A change of account must remove it without
  // one, which the last check looks at.
  await pressInside(page, 'Ask before closing')
  // A second window in the same context shares the storage, so the sign-in there changes the
  // account of the first window as well.
  const other = await openApp({ url: server.url, path: '/settings', context: page.context() })
  await other.getByText('Add an account').click()
  await other.getByRole('button', { name: 'I already have' }).press('Enter')
  await other.locator('input[name=username]:focus').fill('bobby')
  await other.keyboard.press('Enter')
  await other.locator('input[name=password]:focus').fill(password)
  await other.keyboard.press('Enter')
  await other.getByRole('heading', { name: 'Chats' }).first().waitFor()
  await expect.poll(() => page.locator('iframe').count()).toBe(0)
  expect(await page.locator('dialog:modal').count()).toBe(0)
})

test('the address of no page leads to the chats', async () => {
  // Addresses with a key that belongs to nothing, as after a reload or from an old bookmark.
  for (const path of ['/mini-app?k=x', '/browser?k=x']) {
    const page = await openApp({ path })
    await expect.poll(() => new URL(page.url()).pathname).toBe('/chats')
  }
})
