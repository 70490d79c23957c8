/*
 * Opens the appearance panel in a browser, changes theme, accent, mode and animations there, and
 * measures what comes of it: pixels on the screen, the computed colour scheme, running animations,
 * scroll positions. Every test gets its pages from `openPanel`, which also sees to their closing,
 * while the browser is shared until the end. Settings that must be there from the start are put
 * into storage before the page opens.
 */
import type { Page } from 'playwright-core'
import { afterAll, expect, onTestFinished, test } from 'vitest'
import { closeApp, newPerson, openApp, openBrowser } from './support/app'

afterAll(closeApp)

const PANEL = '/workspace?panel=appearance'
const MODE = 'kiv.theme.mode'

/**
 * `look` is spread last, so a caller can replace even the path. Closing is registered before the
 * wait for the preview, so a page that fails to show it is closed too.
 */
async function openPanel(look: Parameters<typeof openApp>[0] = {}) {
  const page = await openApp({ path: PANEL, ...look })
  onTestFinished(() => page.context().close())
  await page.waitForSelector('[data-preview]')
  return page
}

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()

/** The colour that really stands on the screen, a little inside the left edge of a thing. */
async function colorOf(page: Page, name: string) {
  // There is no box for a thing that isn't visible, and the test then fails here.
  const { x, y, height } = (await page.locator(`[data-preview] [data-color=${name}]`).boundingBox())!
  // A single pixel: for a box at x 100, y 200 with a height of 40 it is the one at 106, 220.
  const png = await page.screenshot({ clip: { x: x + 6, y: y + height / 2, width: 1, height: 1 } })
  // The page decodes the picture itself with a canvas, which spares the tests a PNG library.
  return page.evaluate(async picture => {
    const file = await fetch(`data:image/png;base64,${picture}`)
    const pen = new OffscreenCanvas(1, 1).getContext('2d')!
    pen.drawImage(await createImageBitmap(await file.blob()), 0, 0)
    const rgb = [...pen.getImageData(0, 0, 1, 1).data].slice(0, 3)
    // Each channel needs two digits: 10, 16, 28 become 0a, 10, 1c and so #0A101C. Without the
    // padding the first would shrink to one digit.
    return `#${rgb.map(channel => channel.toString(16).padStart(2, '0')).join('')}`.toUpperCase()
  }, png.toString('base64'))
}

/**
 * The order has to match that of the lists in `themes`.
 */
const colorsOf = async (page: Page) => [
  await colorOf(page, 'bg'),
  await colorOf(page, 'surface'),
  await colorOf(page, 'bubble'),
]

/** Background, surface and own bubble. */
const themes: Record<string, string[]> = {
  White: ['#FFFFFF', '#FFFFFF', '#2B4EFF'],
  Black: ['#000000', '#000000', '#2B4EFF'],
  Stars: ['#000000', '#0E0F12', '#3A2FA8'],
  Halloween: ['#0A0710', '#16101E', '#C24A0B'],
  'New Year': ['#06101F', '#0D1A2E', '#B3202C'],
  Ocean: ['#030A12', '#0A1620', '#0B7A74'],
  Sakura: ['#FFFFFF', '#FFFFFF', '#C2407C'],
  Tangerines: ['#FFFFFF', '#FFFFFF', '#C64A0A'],
}

// The plain theme alone has other colours in the dark; the rest are expected to look the same in
// both schemes.
test.each([
  ['light', ['#F1F5FB', '#FFFFFF', '#2B4EFF']],
  ['dark', ['#0A101C', '#141C2B', '#2B4EFF']],
])('every theme shows its own colours in the %s scheme', async (mode, plain) => {
  const page = await openPanel()
  // An unfinished text that has to outlast all the switching. It would be lost if the field were
  // built anew.
  await page.fill('[data-preview] input', 'half a wo')
  await press(page, mode)
  for (const [name, colors] of Object.entries({ Velmo: plain, ...themes })) {
    // The first swatch of the accents bears the same name as the first theme.
    await page.getByRole('button', { name, exact: true }).first().click()
    expect(await colorsOf(page), name).toEqual(colors)
  }
  await press(page, 'White')
  await page.getByRole('button', { name: 'Rose', exact: true }).click()
  // An accent changes the bubble and leaves background and surface as the theme White has them.
  expect(await colorsOf(page)).toEqual(['#FFFFFF', '#FFFFFF', '#C2255C'])
  expect(await page.inputValue('[data-preview] input')).toBe('half a wo')
  expect(await page.locator('li b').allTextContents()).toEqual(Array(500).fill('1'))
  expect(page.errors).toEqual([])
})

const schemeOf = (page: Page) => page.evaluate(() => getComputedStyle(document.documentElement).colorScheme)

test('a new installation starts light, an older one follows the system', async () => {
  // The system is dark both times. What tells the two apart is the stored list of tabs, even an
  // empty one.
  expect(await schemeOf(await openPanel({ dark: true }))).toBe('light')
  expect(await schemeOf(await openPanel({ dark: true, storage: { 'velmo.tabs': '[]' } }))).toBe('dark')
})

/** Changes the system's own scheme and waits until the page has heard of it. */
async function turnSystem(page: Page, colorScheme: 'light' | 'dark') {
  await page.evaluate(() => {
    // Listens before the change is made, so it can't be missed. The promise is left on `window`
    // and not returned, because `evaluate` would wait for it and the change would never be made.
    const heard = new Promise(done =>
      matchMedia('(prefers-color-scheme: dark)').addEventListener('change', done, { once: true }),
    )
    // One more frame gives the page's own listeners time to act.
    Object.assign(window, { heard: heard.then(() => new Promise(requestAnimationFrame)) })
  })
  await page.emulateMedia({ colorScheme })
  await page.evaluate('heard')
}

test('only mode "system" follows the system while the app runs', async () => {
  const page = await openPanel()
  const seen: Record<string, string[]> = {}
  for (const mode of ['system', 'light', 'dark']) {
    await press(page, mode)
    seen[mode] = [await schemeOf(page)]
    await turnSystem(page, 'dark')
    seen[mode].push(await schemeOf(page))
    // Back to light, so that the next mode starts from the same point and its turn to dark is a
    // change again.
    await turnSystem(page, 'light')
  }
  expect(seen).toEqual({ system: ['light', 'dark'], light: ['light', 'light'], dark: ['dark', 'dark'] })
})

test('the night begins by itself', async () => {
  const context = await newPerson({ storage: { [MODE]: 'schedule' } })
  // Installed before the page opens, so the app sees this time from its start. Two minutes on from
  // 21:59 is 22:01, past the hour at which the night begins.
  await context.clock.install({ time: new Date('2026-03-04T21:59:00') })
  const page = await openPanel({ context })
  expect(await schemeOf(page)).toBe('light')
  await context.clock.runFor(120_000)
  expect(await schemeOf(page)).toBe('dark')
})

type TraceEvent = { name: string; args: { data?: { type?: string } } }

const animations = (page: Page) =>
  page.evaluate(() => {
    const preview = document.querySelector('[data-preview]')!
    return document
      .getAnimations()
      .filter(({ effect }) => preview.contains((effect as KeyframeEffect).target)).length
  })

test('a scene moves without scripts, and only while its screen is in front', async () => {
  const look = { theme: 'halloween' }
  const page = await openPanel({ storage: { [MODE]: 'light', 'velmo.appearance': JSON.stringify(look) } })
  await expect.poll(() => animations(page)).toBe(9)

  const browser = await openBrowser()
  await page.waitForTimeout(500)
  await browser.startTracing(page, { categories: ['devtools.timeline'] })
  await page.waitForTimeout(2000)
  const { traceEvents } = JSON.parse(String(await browser.stopTracing()))
  // Looks for script callbacks per frame and for animation events, either of which would mean that
  // the scene wakes the page's scripts.
  const woken = traceEvents.filter(
    ({ name, args }: TraceEvent) => name === 'FireAnimationFrame' || args.data?.type?.startsWith('animation'),
  )
  // An empty trace would pass the next check without having proved anything.
  expect(traceEvents.length).toBeGreaterThan(0)
  expect(woken).toEqual([])

  await press(page, 'Cover this screen with another')
  await expect.poll(() => animations(page)).toBe(0)
  await page.goBack()
  await expect.poll(() => animations(page)).toBe(9)
  await page.getByRole('group', { name: 'animations' }).getByText('off').click()
  await expect.poll(() => animations(page)).toBe(0)
})

test('a mouse wheel moves a sideways strip, and the page once the strip has come to its end', async () => {
  const page = await openPanel({ width: 500, height: 700 })
  const strip = page.locator('[data-strip]').first()
  await strip.hover()
  const left = () => strip.evaluate(element => element.scrollLeft)
  const top = () => strip.evaluate(element => element.closest('section')!.scrollTop)
  const start = await top()
  await page.mouse.wheel(0, 100)
  await expect.poll(left).toBe(100)
  await page.mouse.wheel(0, 5000)
  // 5000 is far more than is left, so the strip stops at its greatest offset. The page doesn't
  // take over the rest of that same turn.
  await expect.poll(left).toBe(await strip.evaluate(element => element.scrollWidth - element.clientWidth))
  expect(await top()).toBe(start)
  await page.mouse.wheel(0, 120)
  // The strip is at its end now, and the next turn goes to the page in full: 120 more than at the
  // start.
  await expect.poll(top).toBe(start + 120)
})
