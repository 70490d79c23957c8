import type { Browser, BrowserContext, Page } from 'playwright-core'
import { chromium } from 'playwright-core'
import { findChromium } from '../../scripts/ensure.mjs'
import { serve } from '../../scripts/serve.mjs'
import { appUrl, closeApp, newPerson, openApp } from '../../tests/support/app'
import { writingIn } from '../../tests/support/open-chat'
import { watchList } from '../../tests/support/start-load'

const RUNS = 10
const IDLE_MS = 60_000
const EMPTY = '<!doctype html><title>Empty</title>.'

const median = (values: number[]) => values.toSorted((a, b) => a - b)[values.length >> 1]!

/** From the press on a chat until its messages are seen. Only a real press gives the row the focus. */
async function openChat(page: Page, name: string) {
  const row = page.getByRole('button', { name }).first()
  const time = await row.evaluateHandle((row, name) => {
    const isThere = () => {
      const pane = document.querySelector('[data-pane]')
      // A list that still looks for its place is in the page, and nobody sees it.
      return (
        pane
          ?.querySelector('article')
          ?.checkVisibility({ visibilityProperty: true, opacityProperty: true }) &&
        pane.querySelector('header, [class*=header]')?.textContent?.includes(name)
      )
    }
    const opened = new Promise<number>(done =>
      row.addEventListener(
        'click',
        async ({ timeStamp }) => {
          while (!isThere()) await new Promise(requestAnimationFrame)
          done(performance.now() - timeStamp)
        },
        { once: true, capture: true },
      ),
    )
    return { opened }
  }, name)
  await row.click()
  return time.evaluate(({ opened }) => opened)
}

/** From a key until its letter is painted. */
async function typeLetter(page: Page) {
  const field = writingIn(page)
  await field.click()
  await page.evaluate(() => {
    window.keyTimes = []
    addEventListener('keydown', ({ timeStamp }) =>
      requestAnimationFrame(() => setTimeout(() => window.keyTimes.push(performance.now() - timeStamp))),
    )
  })
  await page.keyboard.type('eleven keys', { delay: 50 })
  await page.waitForFunction(() => window.keyTimes.length > 10)
  return median(await page.evaluate(() => window.keyTimes))
}

/** A second start, and what a person does first. */
async function visit(context: BrowserContext, url: string) {
  const page = await openApp({ context, url })
  await page.waitForFunction(() => window.shownAt)
  const list = await page.evaluate(() => window.shownAt!)
  // As long as it takes to find a chat in the list.
  await page.waitForTimeout(1000)
  const first = await openChat(page, 'Семья')
  const later = median([
    await openChat(page, 'Product Crew'),
    await openChat(page, 'Данияр'),
    await openChat(page, 'Айгерим Омарова'),
  ])
  const letter = await typeLetter(page)
  await page.close()
  return { list, first, later, letter }
}

async function paintEmpty(context: BrowserContext, url: string) {
  const page = await context.newPage()
  await page.route(url, route => route.fulfill({ contentType: 'text/html', body: EMPTY }))
  await page.goto(url)
  const time = await page.evaluate(
    () =>
      new Promise<number>(found =>
        new PerformanceObserver(list => found(list.getEntries()[0]!.startTime)).observe({
          type: 'paint',
          buffered: true,
        }),
      ),
  )
  await page.close()
  return time
}

/** How much of a core a browser takes while nobody touches its page. */
async function idle(open: (browser: Browser) => Promise<unknown>) {
  const browser = await chromium.launch({ executablePath: findChromium() })
  await open(browser)
  // Until what only adorns has come to rest.
  await new Promise(done => setTimeout(done, 15_000))
  const session = await browser.newBrowserCDPSession()
  const used = async () => {
    const { processInfo } = await session.send('SystemInfo.getProcessInfo')
    return processInfo.reduce((sum, { cpuTime }) => sum + cpuTime, 0)
  }
  const before = await used()
  await new Promise(done => setTimeout(done, IDLE_MS))
  const share = ((await used()) - before) / (IDLE_MS / 1000)
  await browser.close()
  return share * 100
}

async function openToRest(browser: Browser, url: string) {
  const page = await browser.newPage()
  await page.goto(`${url}/chats`)
  await page.getByRole('button', { name: 'Семья' }).first().click()
  await page.locator('article').first().waitFor()
}

/** With a cursor that blinks, as an open chat has one. */
async function openEmpty(browser: Browser) {
  const page = await browser.newPage()
  await page.setContent(`${EMPTY}<input>`)
  await page.focus('input')
}

/**
 * Everything by turns, so that whatever else the machine does slows down all alike. `BEFORE=folder` adds an earlier
 * build.
 */
export default async function measure() {
  const older = process.env.BEFORE ? await serve({ folder: process.env.BEFORE }) : undefined
  const sites = { Velmo: await appUrl(), ...(older && { 'The build before': older.url }) }
  const opened = await Promise.all(
    Object.entries(sites).map(async ([name, url]) => {
      const context = await newPerson()
      await watchList(context)
      await visit(context, url)
      return { name, url, context, runs: [] as Awaited<ReturnType<typeof visit>>[] }
    }),
  )
  const blank = await newPerson()
  const paints: number[] = []
  for (let run = 0; run < RUNS; run++) {
    for (const { context, url, runs } of opened) runs.push(await visit(context, url))
    paints.push(await paintEmpty(blank, sites.Velmo))
  }

  const rests = await Promise.all([
    idle(openEmpty),
    ...opened.map(({ url }) => idle(browser => openToRest(browser, url))),
  ])
  await closeApp()
  await older?.close()

  const parts = {
    list: 'the list is painted',
    first: 'the first chat opens',
    later: 'a later chat opens',
    letter: 'a letter is typed',
  } as const
  return [
    { name: 'Empty page: painted', value: median(paints), unit: 'ms' },
    { name: 'Empty page with a cursor: an idle minute', value: rests[0]!, unit: '% of a core' },
    ...opened.flatMap(({ name, runs }, at) => [
      ...(Object.keys(parts) as (keyof typeof parts)[]).map(part => ({
        name: `${name}: ${parts[part]}`,
        value: median(runs.map(run => run[part])),
        unit: 'ms',
      })),
      { name: `${name}: an idle minute`, value: rests[at + 1]!, unit: '% of a core' },
    ]),
  ]
}
