/*
 * Opens the app's routes cold by address, over another screen, and in a chain of fifty chats.
 * `addressFor` turns a route into an address and `markerOf` says what must be visible once its
 * screen is there; the first two tests run through `routeNames` with them. The last test compares
 * the number of elements before and after, to see that going back removes what was opened.
 */
import type { Page } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import { addressOf, type RouteName, routeNames } from '../interface/src/router/routes'
import { appUrl, closeApp, openApp } from './support/app'
import { goBack, inFront, openMoves } from './support/moves'

afterAll(closeApp)

/** What only this screen shows, for those that show it with any parameters. */
const known: Partial<Record<RouteName, string>> = {
  index: 'text=Айгерим Омарова',
  '(tabs)/chats': 'text=Айгерим Омарова',
  // There is no chat of that id.
  'chat/[id]': 'text=Conversation unavailable',
  'call/[id]': 'text=Conversation unavailable',
  workspace: 'nav button[aria-current="true"]',
  '+not-found': 'text=No such page',
}

const words = 'text=/\\S/ >> visible=true'

/**
 * Without an entry in `known`, visible text of whatever kind will do. For a tab it must be inside
 * a section that isn't inert, so that a neighbouring tab's text doesn't count.
 */
const markerOf = (route: RouteName) =>
  known[route] ?? (route.startsWith('(tabs)/') ? `section:not([inert]) >> ${words}` : words)

const params: Record<string, string> = {
  id: '1',
  author: '1',
  handle: 'a',
  post: '1',
  token: '1',
  game: 'pong',
}

function addressFor(route: RouteName) {
  if (route === '+not-found') return '/no/such/place'
  // For `chat/[id]` this gives `['id']`, and so the parameters `{ id: '1' }`. A new parameter name
  // in a route needs a value in `params`.
  const names = Array.from(route.matchAll(/\[(\w+)\]/g), ([, name = '']) => name)
  return addressOf({ route, params: Object.fromEntries(names.map(name => [name, params[name]])) })
}

/** Without anything to share or to show. */
const leaveByThemselves: RouteName[] = ['share', 'browser', 'mini-app']

const elements = (page: Page) => page.evaluate(() => document.body.querySelectorAll('*').length)

test('every address opens its screen cold', async () => {
  const url = await appUrl()
  // Three pages share this list. `pop` takes a route off at once, so no two pages get the same
  // one, and a slow screen holds up just its own page.
  const waiting = [...routeNames]
  const openNext = async () => {
    const page = await openApp()
    for (let route = waiting.pop(); route; route = waiting.pop()) {
      // Goes on as soon as the answer begins; the marker is what tells that the screen is there.
      await page.goto(url + addressFor(route), { waitUntil: 'commit' })
      // Two screens have this address; whoever types it gets the tab.
      await inFront(page, markerOf(route === 'settings' ? '(tabs)/settings' : route)).waitFor()
    }
    expect(page.errors).toEqual([])
  }
  await Promise.all([openNext(), openNext(), openNext()])
})

test('every screen opens over another one and gives it back', async () => {
  const page = await openMoves()
  for (const route of routeNames) {
    await inFront(page, `[data-open="${route}"]`).click()
    await inFront(page, markerOf(route)).waitFor()
    // Screens that leave by themselves are already back, and another step would go past the
    // starting screen.
    if (!leaveByThemselves.includes(route)) await page.goBack()
    await inFront(page, 'text=Fifty chats').waitFor()
  }
  expect(page.errors).toEqual([])
})

test('fifty chats and fifty times back leave nothing behind', async () => {
  const page = await openMoves()
  const before = await elements(page)
  await inFront(page, 'text=Fifty chats').click()
  await page.waitForURL('**/chat/50')
  // Makes sure that the chats do add elements, since otherwise the equal count at the end would
  // prove nothing.
  expect(await elements(page)).toBeGreaterThan(before + 100)
  for (let i = 0; i < 50; i++) await goBack(page)
  await inFront(page, 'text=Fifty chats').waitFor()
  expect(await elements(page)).toBe(before)
  expect(new URL(page.url()).pathname).toBe('/workspace')
})
