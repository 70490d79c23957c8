/*
 * Weighs what the app loads at its start and watches which screen stands in front while files are
 * late. The size tests share one helper that measures, compares with a limit and asks for the
 * largest files when the limit is reached. The others drive a page of their own and read its
 * cards, its path or its history; two of them slow down or hold requests under `assets/` to see
 * what a press does meanwhile.
 */
import type { Route } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import { good, startTestServer } from '../server/testing'
import { closeApp, newPerson, openApp } from './support/app'
import { front, pathOf } from './support/moves'
import { largestOfStart, startLoad } from './support/start-load'

declare global {
  interface Window {
    /** The screens that slid or faded. */
    moved: string[]
  }
}

afterAll(closeApp)

/** In KB gzip. Who passes it loads something later, or drops it: the message names what weighs most. */
const LIMIT = 200
/** The backend's client library comes on top. */
const ONLINE_LIMIT = 255

/**
 * Both comparisons are strict, so a start of exactly 200 KB fails against 200 and still gets its
 * list. The list is fetched before the assertion because the message has to be complete when
 * `expect` is called.
 */
async function expectSmall(limit: number, ...start: Parameters<typeof startLoad>) {
  const size = await startLoad(...start)
  const largest = size < limit ? [] : await largestOfStart(...start)
  expect(size, `The start loads ${size.toFixed(1)} KB. Largest:\n${largest.join('\n')}\n`).toBeLessThan(limit)
}

test('the scripts until the chat list is painted stay small', async () => {
  await expectSmall(LIMIT, 'production', { language: 'en' })
  await expectSmall(LIMIT, 'production', { language: 'ru' })
})

test('they stay small with a backend too', async () => {
  const server = await startTestServer()
  const ann = await server.join('ann_lee')
  await good(ann.db.rpc('create_group', { p_title: 'Hiking', p_member_ids: [] }))
  const signedIn = { server, person: ann, chat: 'Hiking' }
  await expectSmall(ONLINE_LIMIT, 'online', { language: 'en', signedIn })
  await server.close()
})

test('whoever is signed in sees their chats at once, not a screen that gives way to them', async () => {
  const context = await newPerson()
  // An init script runs before the page's own scripts, so no early card slips past the observer. A
  // card may be recorded more than once, which does no harm: one entry is enough to break the
  // comparison below.
  await context.addInitScript(() => {
    window.moved = []
    new MutationObserver(() => {
      for (const card of document.querySelectorAll('[data-phase]:not([data-phase="here"])'))
        window.moved.push(card.getAttribute('data-route')!)
    }).observe(document, { subtree: true, childList: true })
  })
  const page = await openApp({ context })
  await page.getByRole('button', { name: 'Семья' }).first().waitFor()
  expect(await page.evaluate(() => [location.pathname, ...window.moved])).toEqual(['/chats'])
})

const LATE_MS = 4000

test('a press shows its screen though the files are late, the last one counts, and Back leaves it', async () => {
  const context = await newPerson({ width: 420, height: 800 })
  // Scripts whose names begin with `index`, `start` or `en` pass at once, the rest wait four
  // seconds. The reload below can drop a request that is still waiting; the catch keeps that from
  // failing the run.
  await context.route(/assets\/(?!index|start|en)[^/]*\.js/, async route => {
    await new Promise(done => setTimeout(done, LATE_MS))
    await route.continue().catch(() => {})
  })
  const page = await openApp({ context, path: '/chats' })
  const row = (name: string) => page.getByRole('button', { name }).first()
  await row('Айгерим Омарова').waitFor()
  const entries = await page.evaluate(() => history.length)

  /** Presses in one go, and tells how long it took until a card stood there. */
  const press = async (...names: string[]) => {
    // The handles are looked up before the clock starts, so the time holds presses and the wait
    // for the card, not the search for rows.
    const rows = await Promise.all(names.map(name => row(name).elementHandle()))
    return page.evaluate(async rows => {
      const start = performance.now()
      for (const row of rows) {
        ;(row as HTMLElement).click()
        await new Promise(done => setTimeout(done, 30))
      }
      while (!document.querySelector('[data-route="chat/[id]"]')) await new Promise(requestAnimationFrame)
      return performance.now() - start
    }, rows)
  }
  expect(await press('Семья')).toBeLessThan(LATE_MS / 4)
  await front(page, 'chat/[id]').getByRole('button', { name: 'Back' }).click()
  await front(page, '(tabs)/chats').waitFor()

  await press('Семья', 'Product Crew', 'Данияр')
  // Going back does not shorten `history.length`, and a new entry replaces those ahead. One more
  // than at the start thus means that three presses left one entry, not three.
  expect(await page.evaluate(() => history.length)).toBe(entries + 1)
  await front(page, 'chat/[id]').getByText('Данияр').first().waitFor()
  await page.goBack()
  await front(page, '(tabs)/chats').waitFor()

  await page.reload()
  await row('Семья').click()
  await page.goBack()
  // Outlasts the delay by half a second, so a chat screen whose files come after Back has had its
  // chance to push itself in front.
  await page.waitForTimeout(LATE_MS + 500)
  expect(await front(page).getAttribute('data-route')).toBe('(tabs)/chats')
  expect(page.errors).toEqual([])
})

test('a first press asks for all that its screen needs at once', async () => {
  const page = await openApp({ path: '/chats' })
  await front(page, '(tabs)/chats').getByText('Айгерим Омарова').first().waitFor()
  await page.waitForLoadState('networkidle')
  const held: Route[] = []
  await page.route(/assets\/[^/]*\.(js|css)/, route => void held.push(route))

  for (const route of ['licenses', 'members/[id]', 'manage/[id]', 'about/[id]', 'profile', 'space-list']) {
    await page.evaluate(path => {
      // `pushState` fires no `popstate` by itself, so the event is sent by hand.
      history.pushState(null, '', path)
      dispatchEvent(new PopStateEvent('popstate'))
    }, pathOf(route))
    await expect.poll(() => held.length, { message: route }).toBeGreaterThan(0)
    // Ends once 200 ms pass without a new request: with 2 held it waits, finds 3, waits again,
    // still finds 3 and stops.
    for (let known = 0; known < held.length; await page.waitForTimeout(200)) known = held.length
    // `splice(0)` also empties the list for the next route. A file asked for after this stays
    // held, so a screen that loads in two steps never shows its text and the test fails.
    await Promise.all(held.splice(0).map(file => file.continue().catch(() => {})))
    await front(page, route).locator('text=/\\S/ >> visible=true').first().waitFor()
  }
})
