import { existsSync } from 'node:fs'
import { setTimeout as pause } from 'node:timers/promises'
import { type Browser, type BrowserContext, chromium, type Page } from 'playwright-core'
import { expect } from 'vitest'
import { findChromium, root } from '../../scripts/ensure.mjs'
import { serve } from '../../scripts/serve.mjs'

export type Look = {
  path?: string
  /** Where it is served; the built interface without it. */
  url?: string
  width?: number
  height?: number
  dark?: boolean
  touch?: boolean
  /** What the page's storage holds before the first script runs. */
  storage?: Record<string, string>
  context?: BrowserContext
}

/** The last switch of this name counts, so it holds what the driver itself turns off for pages. */
const WITHOUT = [
  'AvoidCorsURLLoaderRestartOnRedirect',
  'AvoidUnnecessaryBeforeUnloadCheckSync',
  'DestroyProfileOnBrowserClose',
  'HttpsFirstBalancedModeAutoEnable',
  'HttpsUpgrades',
  'MediaRouter',
  'PaintHolding',
  'SuppressFullscreenFromUnfocusedView',
  'ThirdPartyStoragePartitioning',
  // Two pages behind the address bar of each window, which cost as much as the app's own start.
  'WebUIOmniboxAimPopup',
  'WebUIOmniboxPopup',
]

// Kept as promises: two people who come at once share one browser, or one of them would stay after `closePages`.
let browser: Promise<Browser> | undefined
let server: ReturnType<typeof serve> | undefined

/** The built interface's address; one server a test file. */
export async function appUrl(): Promise<string> {
  if (!existsSync(`${root}build/app/web/index.html`))
    throw new Error('Build the interface first: npm run build')
  server ??= serve()
  return (await server).url
}

/** Whoever needs more of the browser calls it first, with its switches. */
export function openBrowser(switches: string[] = []): Promise<Browser> {
  browser ??= chromium.launch({
    executablePath: findChromium(),
    args: [
      '--disable-quic',
      '--disable-background-networking',
      '--disable-component-update',
      '--disable-sync',
      `--disable-features=${WITHOUT}`,
      // A camera and a microphone, for whoever may use them.
      '--use-fake-device-for-media-stream=device-count=4',
      ...switches,
    ],
  })
  return browser
}

/** For `afterEach`: whatever a test has opened is closed. */
export async function closePages() {
  const contexts = (await browser)?.contexts() ?? []
  await Promise.all(contexts.map(context => context.close()))
}

/** A press right after `route` would get past it: what a page asks for is caught only a moment later. */
function catchAtOnce<Place extends Page | BrowserContext>(place: Place, pages: () => Page[]): Place {
  const route = place.route.bind(place)
  place.route = async (...given) => {
    const undo = await route(...given)
    const heard = pages().map(page => page.evaluate('0').catch(() => {}))
    // A page that is being loaded answers late.
    await Promise.race([Promise.all(heard), pause(1000)])
    return undo
  }
  return place
}

/** A context of its own: a person with an empty profile. */
export async function newPerson({ width = 1180, height = 820, dark, touch, storage }: Look = {}) {
  const context = await (await openBrowser()).newContext({
    viewport: { width, height },
    colorScheme: dark ? 'dark' : 'light',
    hasTouch: touch,
  })
  // On a busy machine the start alone may take half a minute.
  context.setDefaultTimeout(60_000)
  // People's browsers may be from early 2024.
  await context.addInitScript(() => {
    Reflect.deleteProperty(URL, 'parse')
    Reflect.deleteProperty(AbortSignal, 'any')
  })
  if (storage) {
    await context.addInitScript(entries => {
      // Only the first page starts from these; a reload keeps what the app has stored since. Frames and empty pages may
      // have no storage.
      if (window !== top || location.href === 'about:blank' || localStorage.length) return
      for (const [key, value] of entries) localStorage.setItem(key, value)
    }, Object.entries(storage))
  }
  return catchAtOnce(context, () => context.pages())
}

// One after the other, or of two that open at once each takes the other's for its own.
const lastOpened = new WeakMap<BrowserContext, Promise<Page>>()

/** In a window of its own: behind another tab a page draws once a second, and each press waits for that. */
export function newPage(context: BrowserContext): Promise<Page> {
  const page = Promise.resolve(lastOpened.get(context)).then(() => openWindow(context))
  lastOpened.set(context, page)
  return page
}

async function openWindow(context: BrowserContext) {
  const page = await openBeside(context)
  return catchAtOnce(page, () => [page])
}

async function openBeside(context: BrowserContext): Promise<Page> {
  const [beside] = context.pages()
  if (!beside) return context.newPage()
  // Never detached: that would also end what another session has set up in that page, as its fingerprint reader.
  const line = await context.newCDPSession(beside)
  const { targetInfo } = await line.send('Target.getTargetInfo')
  const { browserContextId } = targetInfo
  const coming = context.waitForEvent('page')
  await line.send('Target.createTarget', { url: 'about:blank', browserContextId, newWindow: true })
  return coming
}

/** Opens the built app and notes in `page.errors` what its console and scripts complain about. */
export async function openApp(look: Look = {}): Promise<Page & { errors: string[] }> {
  const context = look.context ?? (await newPerson(look))
  const page = Object.assign(await newPage(context), { errors: [] as string[] })
  page.on('pageerror', error => page.errors.push(String(error)))
  page.on('console', message => {
    if (message.type() === 'error') page.errors.push(message.text())
  })
  await page.goto((look.url ?? (await appUrl())) + (look.path ?? '/'))
  return page
}

/** Answers to these addresses wait until the answer is called. */
export async function holdBack(context: BrowserContext, address: string | RegExp) {
  let answer = () => {}
  const slow = new Promise<void>(done => {
    answer = done
  })
  await context.route(address, async route => {
    await slow
    await route.continue()
  })
  return answer
}

/** Two may fade at once: a menu, and what was opened from it. */
export const dialogsGone = (page: Page) => expect.poll(() => page.getByRole('dialog').count()).toBe(0)

/** For `afterAll`. */
export async function closeApp() {
  await (await browser)?.close()
  await (await server)?.close()
  browser = undefined
  server = undefined
}
