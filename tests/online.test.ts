/*
 * Runs two signed-in people against a real test server while answers get lost, live connections
 * are cut, the network goes away or tokens run out. Each test calls start itself, because the
 * lifetime of a token differs, and afterEach closes the browser before the server. The texts are
 * numbered, so what a screen shows can be compared with what the database holds: write sends them,
 * readBack collects them from the screen and stored reads the rows.
 */
import type { Page } from 'playwright-core'
import { afterEach, expect, test } from 'vitest'
import { disk } from '../server/disk'
import { accessCode, seed } from '../server/seed'
import { startTestServer, type TestServer } from '../server/testing'
import { closeApp } from './support/app'
import { openOnline } from './support/online'
import { writingIn } from './support/open-chat'

let server: TestServer

async function start(tokenSeconds = 3600) {
  server = await startTestServer({ tokenSeconds })
  await server.own(query => seed(query, disk(server.copy.files)))
  // Raised so that the quick series of texts below doesn't run into the limit on messages.
  await server.limit('messages', 10_000)
}
afterEach(async () => {
  await closeApp()
  await server.close()
})

type Opened = Awaited<ReturnType<typeof openOnline>>

/** Vera in a wide window, Tom in a narrow and dark one, each with the other in front. */
async function openBoth(): Promise<[Opened, Opened]> {
  const [vera, tom] = await Promise.all([
    server.signIn('quietfox', accessCode).then(person => openOnline(server, person)),
    server
      .signIn('tomwood', accessCode)
      .then(person => openOnline(server, person, { width: 420, height: 800, dark: true })),
  ])
  await vera.getByText('Tom Wood').click()
  await tom.getByText('Vera Lind').click()
  // A visible message means that the chat is open, so a test disturbs the connection after loading
  // and not during it.
  for (const page of [vera, tom]) await page.locator('article').first().waitFor()
  return [vera, tom]
}

async function write(page: Page, name: string, count: number, every: number) {
  for (let n = 0; n < count; n++) {
    // The clock starts before the text is filled in, so `every` is the least time from one start
    // to the next and not a pause added to the sending. Twelve texts at 300 ms take at least 3.6
    // seconds.
    const next = page.waitForTimeout(every)
    await writingIn(page).fill(`${name} no ${n}.`)
    await page.keyboard.press('Enter')
    await next
  }
}

/** The numbered texts that the person sees while they scroll up, oldest first, each as often as it is there. */
async function readBack(page: Page, count: number): Promise<string[]> {
  const read = () =>
    page
      .locator('article')
      .evaluateAll(articles =>
        articles
          .toSorted((a, b) => a.getBoundingClientRect().top - b.getBoundingClientRect().top)
          .flatMap(({ textContent }) => /\w+ no \d+/.exec(textContent ?? '')?.[0] ?? []),
      )
  // Starts with what is on screen and puts older texts in front while scrolling up, at most 200
  // steps of 300 pixels. From each read it takes what stands above the oldest known text: with
  // "Tom no 5" first in `seen`, a read of "Vera no 4", "Tom no 4", "Tom no 5" finds it at 2 and
  // adds the two before it. A read without that text gives -1, which becomes 0, and adds nothing.
  const seen = await read()
  const box = (await page.locator('article').last().boundingBox())!
  // The wheel scrolls what lies under the pointer, so the pointer has to be over the messages.
  await page.mouse.move(box.x + 20, 400)
  for (let step = 0; step < 200 && seen.length < count; step++) {
    await page.mouse.wheel(0, -300)
    await page.waitForTimeout(50)
    const now = await read()
    seen.unshift(...now.slice(0, Math.max(0, now.indexOf(seen[0]!))))
  }
  return seen
}

/**
 * Cuts off the full stop, because the pattern in readBack ends at the number: "Tom no 3." in the
 * table has to equal "Tom no 3" from the screen.
 */
const stored = async () =>
  (
    await server.own(query =>
      query("select body from messages where body ~ ' no \\d+\\.$' order by created_at"),
    )
  ).map(({ body }) => body.slice(0, -1))

test('each text arrives once and in order, although answers are lost', async () => {
  await start()
  const [vera, tom] = await openBoth()
  server.fail({ on: 'POST /sb/rest/v1/messages', every: 3, loseAnswer: true })
  await Promise.all([write(vera, 'Vera', 12, 300), write(tom, 'Tom', 12, 300)])
  // Two people with twelve texts each make 24 rows.
  await expect.poll(stored, { timeout: 60_000 }).toHaveLength(24)
  server.heal()
  const order = await stored()
  // What is still under way stands under the others, with a clock.
  await expect.poll(() => readBack(vera, order.length)).toEqual(order)
  await expect.poll(() => readBack(tom, order.length)).toEqual(order)
})

test('what was written while the live line was cut is there once it is back', async () => {
  await start()
  const [vera, tom] = await openBoth()
  // Twenty texts at 150 ms take at least 3 seconds, so the line is cut about seven times in
  // between.
  const cut = setInterval(server.cutSockets, 400)
  await write(tom, 'Tom', 20, 150)
  clearInterval(cut)
  await vera.locator('article', { hasText: 'Tom no 19.' }).waitFor()
  expect(await readBack(vera, 20)).toEqual(await stored())
})

test('once the network is back, texts arrive live at once', async () => {
  await start()
  const [vera, tom] = await openBoth()
  await vera.context().setOffline(true)
  // Cut after going offline: the other way round, the page could connect again in between.
  server.cutSockets()
  // By now the live line is tried for only every ten seconds.
  await vera.waitForTimeout(10_000)
  // Listens before the network returns, or a quick connection could be missed. Five seconds is
  // less than the ten between two tries, so waiting for the next regular try isn't enough to pass
  // reliably.
  const live = vera.waitForEvent('websocket', { timeout: 5000 })
  await vera.context().setOffline(false)
  await live
  await write(tom, 'Tom', 1, 0)
  await vera.locator('article', { hasText: 'Tom no 0.' }).waitFor()
})

test('the chats stay and heal by themselves when a token ends while the server can’t be reached', async () => {
  await start(60)
  const [vera, tom] = await openBoth()
  // Collects requests for data that carry no token, or just the server's public key, as if nobody
  // were signed in. It has to stay empty through the outage, the reload and the recovery.
  const asNobody: string[] = []
  vera.on('request', request => {
    const token = request.headers().authorization
    if (request.url().includes('/rest/v1/') && (!token || token === `Bearer ${server.key}`))
      asNobody.push(request.url())
  })
  await vera.route('**/sb/**', route => route.abort())
  server.cutSockets()
  await vera.waitForTimeout(2000)
  // With all calls to the server aborted, what shows after this reload comes from what the browser
  // kept.
  await vera.reload()
  await vera.getByText('Mountain weekend').waitFor()
  await vera.waitForTimeout(2000)
  expect(await vera.getByText('Mountain weekend').count()).toBeGreaterThan(0)
  await vera.unroute('**/sb/**')
  await write(tom, 'Tom', 1, 0)
  // The 90 seconds outlast the token's 60, so there is time to get a new one even if the old one
  // ends first.
  await vera.locator('article', { hasText: 'Tom no 0.' }).waitFor({ timeout: 90_000 })
  expect(asNobody).toEqual([])
})

test('photos are asked for once, also after a reload', async () => {
  await start()
  const vera = await openOnline(server, await server.signIn('quietfox', accessCode))
  let asked = 0
  vera.on('request', request => {
    if (request.method() === 'POST' && request.url().includes('/object/sign/attachments')) asked += 1
  })
  async function look() {
    await vera.getByText('Mountain weekend').first().click()
    const [topic, photos] = [
      vera.getByText('General', { exact: true }),
      vera.getByText('The lake, last year'),
    ]
    // The chat opens either on its topics or right on the photos. isVisible below doesn't wait, so
    // one of the two has to be there before it is asked.
    await topic.or(photos).first().waitFor()
    if (await topic.isVisible()) await topic.click()
    await photos.waitFor()
  }
  await look()
  await vera.waitForTimeout(2000)
  const first = asked
  await vera.getByText('Tom Wood').first().click()
  await look()
  await vera.reload()
  await look()
  await vera.waitForTimeout(1000)
  // One request after the first look, and still one after changing chats and reloading. The pair
  // in one comparison shows on failure which of the two stages asked too often.
  expect([first, asked]).toEqual([1, 1])
})
