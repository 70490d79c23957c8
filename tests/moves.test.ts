/*
 * Walks through the app's screens in a real browser and checks that its history, its front screen
 * and the keyboard focus agree. The tests open a page with openMoves or openApp, act inside the
 * front screen through inFront, and then wait for an address, a screen or a text. Waiting does
 * much of the asserting: a locator that does not turn up in time fails the test. Where something
 * might happen before it is listened for, the waiting starts ahead of the action that sets it off.
 */
import type { Page } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import { appUrl, closeApp, newPerson, openApp } from './support/app'
import { front, goBack, inFront, openMoves } from './support/moves'

afterAll(closeApp)

/**
 * Leaves out the query, so /workspace?panel=moves gives /workspace; tests that care about the
 * panel wait for the whole address instead.
 */
const path = (page: Page) => new URL(page.url()).pathname

/** Leaves a mark on the front screen's element, which only that very element gives back. */
const mark = (page: Page, text: string) =>
  inFront(page, '> *').evaluate((element, text) => element.setAttribute('data-mark', text), text)
/**
 * Gives null for an element that was built anew, so a screen that was thrown away and rendered
 * again fails the comparison.
 */
const markOf = (page: Page) => inFront(page, '> *').getAttribute('data-mark')

test('Back and Forward of the browser find the screens as they were left', async () => {
  const page = await openMoves()
  // The history's length at the start depends on how the page was opened, so the test counts from
  // here instead of from zero.
  const entries = await page.evaluate(() => history.length)
  await inFront(page, 'text=Chats 1, 2').click()
  // One click opens several screens. Marking before all three entries are there could mark a
  // screen that is about to be covered.
  await page.waitForFunction(entries => history.length === entries + 3, entries)
  await mark(page, 'first')
  await page.goBack()
  expect(path(page)).toBe('/chat/2')
  await mark(page, 'second')
  await page.goForward()
  expect([path(page), await markOf(page)]).toEqual(['/chat/1', 'first'])
  await goBack(page)
  await page.waitForURL('**/chat/2')
  expect(await markOf(page)).toBe('second')
})

test('what is opened while a busy browser still goes back stays open', async () => {
  const context = await newPerson()
  // Makes going back slow: traverseTo returns at once, but the real traversal starts two seconds
  // later, and finished settles after that. The original has to be bound before it is replaced, as
  // it needs navigation as its receiver.
  await context.addInitScript(() => {
    const traverse = navigation.traverseTo.bind(navigation)
    navigation.traverseTo = key => {
      const finished = new Promise(done => setTimeout(done, 2000)).then(() => traverse(key).finished)
      return { finished } as ReturnType<typeof traverse>
    }
  })
  const page = await openMoves(context)
  await inFront(page, '[data-open="sounds"]').click()
  await front(page, 'sounds').waitFor()
  // Not awaited yet, so that the listener is in place before Back is pressed. It is awaited once
  // the chat is open, which puts the late popstate after the new screen.
  const arrived = page.evaluate(() => new Promise(done => addEventListener('popstate', done, { once: true })))
  await goBack(page)
  await inFront(page, '[data-open="chat/[id]"]').click()
  await front(page, 'chat/[id]').waitFor()
  await arrived
  await page.waitForURL(/\/chat\/1/)
  await front(page, 'chat/[id]').waitFor()
  // A single Back must reach the list of moves. If the sounds screen had stayed in the history,
  // this would stop there.
  await page.goBack()
  await inFront(page, 'text=Fifty chats').waitFor()
})

test('whoever works by keyboard comes back to the control they left from', async () => {
  const page = await openMoves()
  await inFront(page, '[data-open="sounds"]').press('Enter')
  await inFront(page, '[aria-label="Back"]').press('Enter')
  // The :focus in the selector is the assertion: the wait ends when that very control has the
  // focus.
  await inFront(page, '[data-open="sounds"]:focus').waitFor()
  // Tabs are no screens of their own.
  await page.goto(`${await appUrl()}/chats`)
  await page.getByRole('button', { name: 'Find a person' }).press('Enter')
  await page.waitForURL('**/people')
  await page.goBack()
  await page.locator('[aria-label="Find a person"]:focus').waitFor()
})

test('a reload keeps the way back', async () => {
  const page = await openMoves()
  await inFront(page, '[data-open="chat/[id]"]').click()
  await front(page, 'chat/[id]').waitFor()
  // The reload empties the page's memory, so the way back has to be found from what outlives the
  // document.
  await page.reload()
  await goBack(page)
  await inFront(page, 'text=Fifty chats').waitFor()
  await page.waitForURL('**/workspace?panel=moves')
})

test('a broken screen comes back with a retry', async () => {
  const page = await openMoves()
  await inFront(page, 'text=Break this screen').click()
  await inFront(page, 'text=This screen did not open').waitFor()
  await inFront(page, 'button:text("Try again")').click()
  await inFront(page, 'text=Break this screen').waitFor()
})

test('a screen that could not load leaves the others usable, and comes with the network', async () => {
  const page = await openMoves()
  // Scripts that already run are not touched by this; what fails is a screen whose code is still
  // to be fetched.
  await page.route('**/*.js', route => route.abort())
  await inFront(page, '[data-open="sounds"]').click()
  await inFront(page, 'text=This screen did not open').waitFor()
  await inFront(page, 'button:text("Back")').click()
  // The block still stands here, so the workspace must open while script requests fail.
  await inFront(page, '[data-open="workspace"]').click()
  await inFront(page, 'nav').waitFor()
  await page.goBack()
  await page.unroute('**/*.js')
  // The same screen is asked for a second time, so one failed load must not be kept as its lasting
  // answer.
  await inFront(page, '[data-open="sounds"]').click()
  await front(page, 'sounds').getByRole('switch').first().waitFor()
})

test('a screen whose file a newer build has renamed comes by a reload', async () => {
  const page = await openMoves()
  await page.route('**/SoundsScreen-*.js', route => route.fulfill({ status: 404 }))
  await inFront(page, '[data-open="sounds"]').click()
  const again = inFront(page, 'button:text("Try again")')
  await again.waitFor()
  // Waited for before the click, or a quick reload could be over unnoticed. The 404 stays in
  // place, so the reload itself is what counts, not the screen after it.
  const reloaded = page.waitForEvent('load')
  await again.click()
  await reloaded
})

test('a screen that lacked the network opens by itself once it is back', async () => {
  const page = await openMoves()
  // Aborting can reject when the request or its page is already gone; caught here, that does not
  // become an unhandled rejection.
  await page.route('**/*.js', route => route.abort().catch(() => {}))
  await inFront(page, '[data-open="sounds"]').click()
  await inFront(page, 'text=This screen did not open').waitFor()
  await page.unroute('**/*.js')
  // The browser was never offline, as just its scripts were blocked, so the event has to be sent
  // by hand. Nobody presses "Try again" in this test.
  await page.evaluate(() => window.dispatchEvent(new Event('online')))
  await front(page, 'sounds').waitFor()
})

test('who is not signed in is sent to the start, but may follow a link', async () => {
  const context = await newPerson({ storage: { 'velmo.cache.owner': '-' } })
  const page = await openApp({ context, path: '/chat/1' })
  await front(page, 'index').waitFor()
  expect(path(page)).toBe('/')
  for (const open of ['/g', '/recovery', '/no/such/place']) {
    // Each path begins with a slash, so it replaces the whole path of the current address and
    // keeps the server.
    await page.goto(new URL(open, page.url()).href)
    await front(page).waitFor()
    expect(path(page)).toBe(open)
  }
})

test('links from the desktop shell open over what is there', async () => {
  const context = await newPerson()
  // Stands in for the desktop bridge and keeps the callback that the app hands to onOpenPath as
  // window.open. It must exist before the app's scripts run, hence an init script.
  await context.addInitScript(() => {
    const bridge = { onOpenPath: (open: (path: string) => void) => Object.assign(window, { open }) }
    Object.assign(window, { velmoDesktop: bridge })
  })
  const page = await openApp({ context, path: '/chats' })
  await front(page).waitFor()
  const open = (link: string) => page.evaluate(link => void window.open(link), link)
  // This link and the next must add no history entry. From /chats the two later links make two
  // steps, so two Backs end on /chats again just when these were ignored.
  await open('/u/')
  await open('/x/1')
  await open('/c/velmo/0b5e')
  await front(page, 'c/[handle]/[post]').waitFor()
  await open('/j/token')
  await front(page, 'j/[token]').waitFor()
  await page.goBack()
  await page.goBack()
  expect(path(page)).toBe('/chats')
})

test('a finger from the left edge takes the front screen away, but not a game', async () => {
  const context = await newPerson({ width: 420, height: 800, touch: true })
  const page = await openApp({ context, path: '/workspace?panel=moves' })
  const browser = await context.newCDPSession(page)
  // Called without x it sends an empty list of points, which is what the protocol wants for
  // touchEnd.
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...x: number[]) =>
    browser.send('Input.dispatchTouchEvent', { type, touchPoints: x.map(x => ({ x, y: 300 })) })
  const openAndPull = async (route: string) => {
    await inFront(page, `[data-open="${route}"]`).tap()
    // Waits until the screen has arrived, so that the pull does not start while it is still on its
    // way in.
    await page.locator(`[data-phase="here"][data-route="${route}"]`).waitFor()
    await touch('touchStart', 5)
    // Fifteen moves, from 20 to 300 of a width of 420. The finger is still down afterwards, so the
    // caller can look at the screen in the middle of the gesture.
    for (let x = 20; x <= 300; x += 20) await touch('touchMove', x)
  }
  const beneath = page.locator('text=Fifty chats')

  await openAndPull('chat/[id]')
  await beneath.waitFor()
  // The screen beneath already shows, yet the address changes only after the finger lifts.
  expect(path(page)).toBe('/chat/1')
  await touch('touchEnd')
  await page.waitForURL('**/workspace?panel=moves')

  await openAndPull('g/[game]')
  await touch('touchEnd')
  // Nothing is meant to happen here, so there is no event to wait for, just time in which a wrong
  // move would show.
  await page.waitForTimeout(500)
  expect(path(page)).toBe('/g/pong')
  expect(await beneath.isVisible()).toBe(false)
})

test('Back closes an open menu and leaves the chat beneath it', async () => {
  const page = await openApp({ path: '/chats' })
  await page.getByText('Семья').first().click()
  const message = page.locator('article').last()
  await message.waitFor()
  const beneath = page.url()
  const menu = page.getByRole('menu')
  const ways = [
    () => page.getByRole('button', { name: 'Velmo', exact: true }).press('Enter'),
    () => message.locator('[class*=_bubble_]').last().click({ button: 'right' }),
  ]
  for (const open of ways) {
    await open()
    await menu.waitFor()
    await page.goBack()
    await expect.poll(() => menu.count()).toBe(0)
    await expect.poll(() => page.url()).toBe(beneath)
  }
  // One more Back must leave the chat itself, so neither closed menu may have left a spare history
  // entry.
  await page.goBack()
  await expect.poll(() => new URL(page.url()).search).toBe('')
  expect(page.errors).toEqual([])
})
