/*
 * Drives the app in a browser to check its passcode lock: what can be seen, typed or reached while
 * it is locked, what is still there afterwards, and how a code is set, changed and turned off. A
 * test seeds the storage through lockedBy before the app starts, waits for the lock dialog, types
 * the code with unlock and looks at the page. Going away is played by goAway, after which the test
 * waits for the dialog or checks that it stayed away. Where a glimpse would already be a failure,
 * noteFrames gathers readable text inside the page and framesWith searches it later.
 */
import type { Page } from 'playwright-core'
import { afterAll, expect, it, onTestFinished } from 'vitest'
import { startTestServer } from '../server/testing'
import { holdBack, newPerson, openApp } from './support/app'
import { restingPlace } from './support/calm'
import { lockedBy } from './support/locked-by'
import { openOnline, savedOf } from './support/online'
import { closeScripted, openScripted } from './support/scripted'

afterAll(closeScripted)

/**
 * A locator is looked up anew at each use, so this serves to wait for the dialog, to wait until it
 * is gone, and to count it.
 */
const lockScreen = (page: Page) => page.getByRole('dialog', { name: 'Velmo is locked' })

/** As when the browser's tab or window goes out of sight and comes back. */
async function goAway(page: Page) {
  // The order matters: the page has to hear of being hidden first and of being back second, each
  // with its own event.
  for (const state of ['hidden', 'visible'])
    await page.evaluate(next => {
      // The own property covers the getter that documents inherit. It has to be configurable, or
      // defining it again for 'visible' would throw.
      Object.defineProperty(document, 'visibilityState', { get: () => next, configurable: true })
      // Replacing the property tells nobody, so the event is sent by hand, after the state its
      // listeners will read.
      document.dispatchEvent(new Event('visibilitychange'))
    }, state)
}

/**
 * Types without focusing anything, so the lock screen has to take the keys by itself. A code it
 * refuses ends in a timeout here.
 */
async function unlock(page: Page, code = '1234') {
  await page.keyboard.type(code)
  await lockScreen(page).waitFor({ state: 'detached' })
}

/** Notes what can be read in each frame from now on. */
const noteFrames = () => {
  // A set keeps equal frames once, so its size is the number of different texts seen, not of
  // frames.
  const frames = new Set<string>()
  // An init script runs before the document has a body, so the first looks can note an empty
  // string.
  const look = () => {
    // biome-ignore lint/performance/useDomNodeTextContent: it leaves out what is hidden
    frames.add(document.body?.innerText ?? '')
    // Looks again before each repaint for as long as the document lives. A reload ends it together
    // with its set.
    requestAnimationFrame(look)
  }
  look()
  // The function runs inside the page and can't hand its set to the test, so it leaves it on the
  // window for framesWith.
  Object.assign(window, { frames })
}
/**
 * Searches in the page and returns the matching texts whole, so a failed comparison prints what
 * was seen.
 */
const framesWith = (page: Page, text: string) =>
  page.evaluate(
    text => [...(window as unknown as { frames: Set<string> }).frames].filter(seen => seen.includes(text)),
    text,
  )

it('shows no chat before the code, in any frame of a reload', async () => {
  const context = await newPerson({ storage: lockedBy('1234', 60) })
  // Has to come before the page opens. It then runs in each new document, so after the reload the
  // set holds frames of the reload alone.
  await context.addInitScript(noteFrames)
  const page = await openApp({ context, path: '/chats' })
  const devtools = await context.newCDPSession(page)
  // Four times slower, a state that would pass between two frames has a better chance of being
  // caught in one.
  await devtools.send('Emulation.setCPUThrottlingRate', { rate: 4 })
  await page.reload()
  await page.getByText('Enter your passcode').waitFor()
  // Attached, not visible: the chat is in the document behind the lock. Without this wait its name
  // could be missing from the frames just because it hadn't come yet.
  await page.getByText('Айгерим Омарова').first().waitFor({ state: 'attached' })
  await page.waitForTimeout(500)
  expect(await framesWith(page, 'Айгерим')).toEqual([])
  // Proves that the noting worked, and that the readable text of the lock screen stayed the same
  // once it was there: a second version would make it 2.
  expect(await framesWith(page, 'Enter your passcode')).toHaveLength(1)
  expect(page.errors).toEqual([])
})

it('takes a code that was typed before the pad had come', async () => {
  const context = await newPerson({ storage: lockedBy('1234', 60) })
  // The pad's script waits until showPad is called, so the keys below are pressed while there is
  // just a picture of the lock.
  const showPad = await holdBack(context, '**/lock-*.js')
  const page = await openApp({ context, path: '/chat/c-aigerim' })
  await page.getByRole('img', { name: 'Velmo is locked' }).waitFor()
  // The keys make 1, 15, 1 again after Backspace, then 1234. The lock opens only if the early keys
  // were kept in order and the correction counted.
  await page.keyboard.type('15')
  await page.keyboard.press('Backspace')
  await page.keyboard.type('234')
  showPad()
  const field = page.getByPlaceholder('Message')
  await field.waitFor()
  // An empty field shows that none of the early keys ended up in the chat under the lock.
  expect(await field.inputValue()).toBe('')
})

it('shows a call alone, and nothing of the page when one leaves it', async () => {
  const page = await openApp({ path: '/workspace?panel=lock', storage: lockedBy('1234', 0) })
  await lockScreen(page).waitFor()
  await unlock(page)
  await page.getByText('Call', { exact: true }).click()
  const call = page.getByText('Demo mode · media disabled')
  await call.waitFor()
  await goAway(page)
  // This set lives on the present window, so going back below has to stay within the same document
  // for framesWith to find it.
  await page.evaluate(noteFrames)
  await page.waitForTimeout(300)
  // During a call, going away and back brings no lock: the call is still visible and there are 0
  // lock dialogs.
  expect([await call.isVisible(), await lockScreen(page).count()]).toEqual([true, 0])
  // Leaving the call's screen is what brings the lock, though the page wasn't hidden again.
  await page.goBack()
  await lockScreen(page).waitFor()
  await page.waitForTimeout(300)
  await page.getByRole('button', { name: 'Back to the call' }).click()
  await call.waitFor()
  expect(await lockScreen(page).count()).toBe(0)
  expect(await framesWith(page, 'Wrong code')).toEqual([])
})

it('places no call by keyboard where a link has opened its screen', async () => {
  const page = await openApp({ path: '/call/c-aigerim', storage: lockedBy('1234', 0) })
  await lockScreen(page).waitFor()
  const button = page.getByText('Voice call')
  // The button is already in the document under the lock, so the check for visibility below isn't
  // passed by a screen that is still loading.
  await button.waitFor({ state: 'attached' })
  expect(await button.isVisible()).toBe(false)
  await unlock(page)
  await button.waitFor()
})

it('keeps what was half done, closes menus, and lets nothing through to the page', async () => {
  const page = await openApp({ path: '/chat/c-aigerim', storage: lockedBy('1234', 0) })
  await lockScreen(page).waitFor()
  await unlock(page)
  const field = page.getByPlaceholder('Message')
  await field.fill('Half a sentence')
  // The right button opens the menu with "Send later", so that a menu stands open when the lock
  // comes.
  await page.getByRole('button', { name: 'Send', exact: true }).click({ button: 'right' })
  await page.getByRole('dialog').getByText('Send later').waitFor()
  await goAway(page)
  await lockScreen(page).waitFor()

  // Names the dialog that holds the focus, or the body if none does. The body has no label, so it
  // gives an empty value, which is filtered out below.
  const focus = () =>
    page.evaluate(() => document.activeElement?.closest('[role="dialog"], dialog, body')?.ariaLabel)
  const places = new Set<unknown>()
  // Far more presses than a lock screen has places, so the focus goes round it many times and
  // would show a way out.
  for (let n = 0; n < 100; n++) {
    await page.keyboard.press('Tab')
    places.add(await focus())
  }
  expect([...places].filter(Boolean)).toEqual(['Velmo is locked'])
  // Pressed on the lock screen. What they did to the page would show after unlocking, where the
  // field has to hold its sentence and the focus.
  await page.keyboard.press('Control+KeyK')
  await page.keyboard.press('Escape')
  const taken = await page.evaluate(() => {
    // dispatchEvent returns false when a listener has prevented the default, so the negation gives
    // true for an event that was stopped. Without cancelable it would return true in any case.
    const send = (type: string) =>
      document.body.dispatchEvent(new DragEvent(type, { bubbles: true, cancelable: true }))
    return ['dragover', 'drop', 'paste'].map(type => !send(type))
  })
  expect(taken).toEqual([true, true, true])
  await unlock(page)
  expect(await field.inputValue()).toBe('Half a sentence')
  // Nothing is clicked first: the "!" lands at the end only if the field has its focus and caret
  // back and no menu takes the key.
  await page.keyboard.type('!')
  expect(await field.inputValue()).toBe('Half a sentence!')
  expect(page.errors).toEqual([])
})

it('brings a half-written folder back with the focus in its name', async () => {
  const page = await openApp({ path: '/chats', storage: lockedBy('1234', 0) })
  await lockScreen(page).waitFor()
  await unlock(page)
  await page.getByLabel('New folder').click()
  await page.getByPlaceholder('For example, Work').fill('Wor')
  await goAway(page)
  await lockScreen(page).waitFor()
  // innerText leaves out what isn't rendered, so the folder's form may stay in the document as
  // long as it can't be read.
  expect(await page.locator('body').innerText()).not.toContain('All groups')
  await unlock(page)
  // Typed without a click: "Wor" and "k" make "Work" only if both the text and the focus have come
  // back.
  await page.keyboard.type('k')
  expect(await page.getByPlaceholder('For example, Work').inputValue()).toBe('Work')
})

it('lets whoever forgot the code in only without accounts, in every tab and without the network', async () => {
  const server = await startTestServer()
  // Registered at once, so the server is closed even if a later step fails.
  onTestFinished(() => server.close())
  const ann = await server.join('annie', 'Ann Lee')
  const page = await openOnline(server, ann, { path: '/chats', storage: lockedBy('1234', 60, 15) })
  const context = page.context()
  // Opened in the same context, so it shares the storage of the first page as a second tab does.
  const other = await openOnline(server, ann, { path: '/chats', context })
  await lockScreen(other).waitFor()
  await lockScreen(page).getByText('Codes are no longer accepted').waitFor()

  // The route belongs to the first page, which thus has to sign out with no answer from the
  // server. The second tab isn't pressed at all and has to follow.
  await page.route(/\/(auth|rest|sb)\//, route => route.abort())
  await page.getByRole('button', { name: 'Forgot your passcode?' }).click()
  await page.getByRole('button', { name: 'Sign out of accounts' }).click()
  for (const tab of [page, other]) {
    await tab.getByText('Get started').last().waitFor()
    await lockScreen(tab).waitFor({ state: 'detached' })
  }
  // Covers localStorage and, as asked for here, IndexedDB, so a token left in either would be
  // found.
  const { origins } = await context.storageState({ indexedDB: true })
  expect(JSON.stringify(origins)).not.toContain(ann.session.refresh_token)
  expect(JSON.stringify(origins)).not.toContain('velmo.lock')
})

it('leaves nobody signed in whose keys are answered for only after that', async () => {
  const server = await startTestServer()
  onTestFinished(() => server.close())
  const ann = await server.join('annie', 'Ann Lee')
  const storage = { ...lockedBy('1234', 60, 15), 'velmo.accounts.v1': JSON.stringify([savedOf(ann)]) }
  const context = await newPerson({ storage })
  let answer = () => {}
  // The executor runs at once, so answer is the real function before anything can call it.
  const late = new Promise<void>(done => {
    answer = done
  })
  let asked = 0
  await context.route('**/auth/v1/**', async (route, request) => {
    // The server doesn't hear that they have signed out.
    if (!request.url().endsWith('/user')) return route.abort()
    asked += 1
    // The answer is fetched at once and held afterwards, so it is one given while the session was
    // still good, as a slow network would bring it.
    const response = await route.fetch()
    await late
    await route.fulfill({ response })
  })
  const page = await openApp({ context, path: '/chats', url: server.url })
  // Signing out has to begin while a question is under way, or there would be no late answer to
  // test.
  await expect.poll(() => asked).toBeGreaterThan(0)
  await page.getByRole('button', { name: 'Forgot your passcode?' }).click()
  await page.getByRole('button', { name: 'Sign out of accounts' }).click()
  await lockScreen(page).waitFor({ state: 'detached' })
  // Listens before the answer is let go, as it could otherwise arrive unnoticed.
  const answered = page.waitForResponse('**/auth/v1/**')
  answer()
  await answered
  // Time for the late answer to bring the account back, which the two checks below would show.
  await page.waitForTimeout(3000)
  expect(await page.getByText('Get started').last().isVisible()).toBe(true)
  expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toContain(ann.session.refresh_token)
})

it('tells the sender that a message was read only once the code is in', async () => {
  const page = await openScripted(
    server => {
      server.addPerson('anna', 'Anna Petrova')
      server.addChat({ id: 'c', members: ['demo-user', 'anna'] })
      server.write('c', 'anna', 'Hello')
    },
    { path: '/chat/c', storage: lockedBy('1234', 0) },
  )
  // Asks as Anna, whose own messages these are, so the status is what the sender sees.
  const annaSees = () =>
    page.evaluate(async () => {
      const messages = await window.scripted.connect('anna').listMessages('c')
      return messages.map(({ status }) => status)
    })
  await lockScreen(page).waitFor()
  await page.evaluate(() => {
    for (const text of ['Are', 'you', 'there?']) window.scripted.write('c', 'anna', text)
  })
  // The messages have reached the chat under the lock, so "sent" below means that they came but
  // weren't counted as read.
  await page.locator('article').getByText('there?').waitFor({ state: 'attached' })
  await page.waitForTimeout(1000)
  // Four are "Hello" from the setup and the three written during the lock.
  expect(await annaSees()).toEqual(Array(4).fill('sent'))
  await unlock(page)
  await expect.poll(annaSees).toEqual(Array(4).fill('read'))
})

it('is set by a code typed twice, changed and turned off, by whoever knows it', async () => {
  const page = await openApp({ path: '/passcode' })
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  const dialog = page.getByRole('dialog')
  const title = (text: string) => page.getByRole('heading', { name: text }).waitFor()
  // Waiting for the next heading makes sure that a code was taken before the next is typed. A last
  // code leads to no heading, so it is typed directly.
  const type = async (code: string, next: string) => {
    await page.keyboard.type(code)
    await title(next)
  }
  await press('Turn passcode on')
  await type('1234', 'Repeat the passcode')
  // A repeat that doesn't match throws away the first code too: one is back at the first step and
  // types both again.
  await type('1235', 'Create a passcode')
  await page.getByText('The codes did not match').waitFor()
  await type('1234', 'Repeat the passcode')
  await page.keyboard.type('1234')
  await dialog.getByText('Passcode is on').waitFor()
  await dialog.getByRole('button', { name: 'Done' }).click()

  await press('Change passcode')
  await page.getByRole('radio', { name: '6 digits' }).click()
  await type('123456', 'Repeat the passcode')
  await page.keyboard.type('123456')
  await dialog.getByText('Passcode changed').waitFor()
  await page.reload()
  await lockScreen(page).waitFor()
  await unlock(page, '123456')

  // Opening the lock isn't enough for the settings of the passcode, which ask for the code once
  // more.
  await title('Enter your passcode')
  await page.keyboard.type('654321')
  await page.getByText('Wrong passcode').waitFor()
  // Typed straight after the wrong code: its digits are gone by then, or these six would be added
  // to them.
  await page.keyboard.type('123456')
  await page.getByRole('button', { name: 'Auto-lock' }).click()
  await dialog.getByText('Immediately').click()
  await page.getByRole('button', { name: 'Auto-lock Immediately' }).waitFor()
  await press('Turn passcode off')
  // The button in the dialog has the same name as the one that opened it, so it is looked for in
  // the dialog.
  await dialog.getByRole('button', { name: 'Turn passcode off' }).click()
  await page.getByRole('button', { name: 'Turn passcode on' }).waitFor()
  expect(await page.evaluate(() => Object.keys(localStorage).filter(key => key.includes('lock')))).toEqual([])
  expect(page.errors).toEqual([])
})

it('keeps what is half drawn on a photo, and the viewer under it', async () => {
  const page = await openApp({ path: '/workspace?panel=photos', storage: lockedBy('1234', 0) })
  await lockScreen(page).waitFor()
  await unlock(page)
  await page.getByText('Five photos').click()
  await page.getByRole('button', { name: 'Edit', exact: true }).click()
  // The box has to have stopped moving, as the mouse below goes by coordinates and wouldn't follow
  // it.
  const { x, y } = await restingPlace(page.locator('[class*=stage] > [class*=box]'))
  await page.mouse.move(x + 50, y + 50)
  await page.mouse.down()
  // Moves in five steps, so the page gets several points of a stroke, not one jump.
  await page.mouse.move(x + 200, y + 200, { steps: 5 })
  await page.mouse.up()
  await goAway(page)
  await lockScreen(page).waitFor()
  await unlock(page)
  const editor = page.getByRole('dialog', { name: 'Edit photo' })
  await editor.getByRole('button', { name: 'Clear all' }).waitFor()
  await page.keyboard.press('Escape')
  // That leaving has to be confirmed shows that the editor still counts the stroke as unsaved work
  // after the lock.
  await page.getByRole('button', { name: 'Leave' }).click()
  await editor.waitFor({ state: 'hidden' })
  await page.getByText('3 of 5').waitFor()
})
