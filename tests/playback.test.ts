/*
 * Plays voices, a video note and a song of seeded chats in a real browser and checks what sounds,
 * what is redrawn and where the note is shown. One server and one signed-in person serve all
 * tests, while open() gives each test a new browser context with the probes for sound and drawing
 * in it. Deletions last: the fourth test removes a voice and the song, so the tests that count on
 * the first five articles have to run before it. The last test needs only the video note.
 */
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { disk } from '../server/disk'
import { accessCode, seed } from '../server/seed'
import { good, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp, newPerson } from './support/app'
import { countDraws, takeDrawnRows } from './support/draws'
import { heardAt, lagOf, listenTo } from './support/heard'
import { openOnline } from './support/online'

let server: TestServer
let me: Somebody
beforeAll(async () => {
  server = await startTestServer()
  // Seeding comes before signIn, which uses an account and a code that the seed brings.
  await server.own(query => seed(query, disk(server.copy.files)))
  me = await server.signIn('quietfox', accessCode)
})
afterAll(async () => {
  await closeApp()
  await server.close()
})

let page: Page
// Closing the context rather than the page also ends a second tab that a test has opened in it.
afterEach(() => page.context().close())

const chat = (title: string) => page.getByRole('region', { name: 'Chats' }).getByText(title).first()
/**
 * The name turns from Play to Pause and back, so the pattern takes both and the same locator can
 * start a voice and stop it.
 */
const play = (n: number) =>
  page
    .locator('article')
    .nth(n)
    .getByRole('button', { name: /^(Play|Pause|Video)/ })
/**
 * Gives 0 or 1 for expect.poll to repeat. The exact name leaves out a song, whose button is called
 * "Pause: " and its title.
 */
const isPlaying = (n: number) =>
  page.locator('article').nth(n).getByRole('button', { name: 'Pause', exact: true }).count()
const bar = (kind: string) => page.getByRole('main').getByText(kind, { exact: true })

/** The chat with three voices, a video note and a song. */
async function open() {
  const storage = { 'sb-localhost-auth-token': JSON.stringify(me.session) }
  const context = await newPerson({ storage })
  // Both probes go into the context before openOnline loads the app in it, so that nothing from
  // the first moment on is missed.
  await listenTo(context)
  await countDraws(context)
  page = await openOnline(server, me, { context, path: '/chats' })
  await chat('Ben Hill').click()
  // Articles are addressed by position from here on, so the messages have to be there first.
  await page.locator('article').getByRole('button', { name: 'Video message' }).waitFor()
}

test('voices play one after another, and only what plays is drawn', async () => {
  await open()
  await play(0).click()
  await expect.poll(() => isPlaying(0)).toBe(1)
  // The set stays in the page and grows there while the test goes on; only a handle comes back. A
  // set keeps the order of insertion, so reading it later gives the order in which the articles
  // first showed Pause.
  const played = await page.evaluateHandle(() => {
    const played = new Set<number>()
    const look = () => {
      for (const [n, article] of document.querySelectorAll('article').entries())
        if (article.querySelector('[aria-label=Pause]')) played.add(n)
    }
    setInterval(look, 50)
    return played
  })
  await page.getByRole('main').getByRole('button', { name: 'Speed 1×' }).first().click()
  // The button is named after the current speed, so the second press has to look for the new name.
  await page.getByRole('main').getByRole('button', { name: 'Speed 1.5×' }).first().click()
  await page.waitForTimeout(500)
  // Empties the list of what the presses above have drawn. The next call then covers only the
  // second of plain playing in between, in which no row may be drawn.
  await takeDrawnRows(page)
  await page.waitForTimeout(1000)
  expect(await takeDrawnRows(page)).toEqual([])
  await expect.poll(() => bar('Video message').count()).toBe(1)
  expect((await played.evaluate(all => [...all])).slice(0, 3)).toEqual([0, 1, 2])
  expect(await page.evaluate(() => window.most)).toBe(1)
})

test('a voice is moved in by keyboard', async () => {
  await open()
  await play(0).click()
  await expect.poll(() => isPlaying(0)).toBe(1)
  // Paused, so that the position changes by keys alone and not by the passing of time.
  await play(0).click()
  const focused = () =>
    page.evaluate(() => {
      const { ariaLabel, role, ariaValueNow } = document.activeElement!
      return [role, ariaLabel, ariaValueNow]
    })
  await play(0).focus()
  await page.keyboard.press('ArrowRight')
  await page.keyboard.press('Home')
  // From the start that Home sets, the steps give 0 + 1 + 1 - 1 = 1.
  for (const key of ['ArrowRight', 'ArrowRight', 'ArrowLeft']) await page.keyboard.press(key)
  expect(await focused()).toEqual(['slider', 'Voice message', '1'])
  await page.keyboard.press('ArrowDown')
  expect((await focused())[1]).toMatch(/^Speed/)
})

test('never do two things sound', async () => {
  await open()
  let seed = 7
  for (let n = 0; n < 40; n++) {
    // A fixed start gives the same clicks in each run. The first round makes 7 * 48271 = 337897,
    // which presses article 2 and then waits 97 ms. The products stay far below 2^53, so they are
    // exact.
    seed = (seed * 48271) % 2147483647
    await play(seed % 5).click()
    await page.waitForTimeout(seed % 300)
  }
  expect(await page.evaluate(() => window.most)).toBe(1)
})

test('of two tabs only the one in which something was played last sounds', async () => {
  await open()
  const other = await page.context().newPage()
  await other.goto(page.url())
  const tabs = [page, other]
  // The first tab comes again at the end, to show that a tab that was silenced can take the sound
  // back.
  for (const tab of [page, other, page]) {
    await tab.getByRole('button', { name: /^(Play|Pause): Evening train/ }).click()
    await expect.poll(() => heardAt(tab)).toBeGreaterThan(0)
    await expect.poll(() => heardAt(tabs.find(each => each !== tab)!)).toBeNull()
  }
})

test('what is deleted falls silent', async () => {
  await open()
  await play(0).click()
  await expect.poll(() => heardAt(page)).toBeGreaterThan(0)
  const voices = me.db.from('messages').select('id').eq('message_type', 'audio').order('created_at')
  const [first] = await good(voices)
  const ben = await server.signIn('ben_hill', accessCode)
  // Ben deletes it from his own session, so the silence has to come by way of the server and not
  // from a press in this page.
  await good(ben.db.rpc('delete_message', { p_message: first!.id }))
  await expect.poll(() => heardAt(page)).toBeNull()

  // Also while one reads elsewhere, as soon as one is back.
  await page.getByRole('button', { name: 'Play: Evening train' }).click()
  await expect.poll(() => heardAt(page)).toBeGreaterThan(0)
  await chat('Tom Wood').click()
  const [song] = await good(ben.db.from('messages').select('id').eq('message_type', 'file'))
  await good(ben.db.rpc('delete_message', { p_message: song!.id }))
  // In another chat the song goes on though it is deleted; it stops once the bar has led back to
  // its chat.
  expect(await heardAt(page)).toBeGreaterThan(0)
  await bar('Music').click()
  await expect.poll(() => heardAt(page)).toBeNull()
})

test('a note plays on wherever one goes, without a break', async () => {
  await open()
  const ben = await server.signIn('ben_hill', accessCode)
  // Just this one column is read, because the row is spread into the new messages below.
  const [film] = await good(ben.db.from('messages').select('conversation_id').eq('message_type', 'video'))
  await page.locator('article').getByRole('button', { name: 'Video message' }).click()
  await expect.poll(() => heardAt(page)).toBeGreaterThan(0)
  const lag = await lagOf(page)
  const tile = page.locator('[class*=_tile_] video')
  const back = () => bar('Video message').click()
  // Each move is paired with the place where the video has to be afterwards. Fifteen new messages
  // push the note out of sight, which is enough to bring up the tile.
  const moves: [shown: 'in its chat' | 'in the tile', () => Promise<unknown>][] = [
    [
      'in the tile',
      () =>
        good(
          ben.db.from('messages').insert(Array.from({ length: 15 }, (_, n) => ({ ...film, body: `${n}` }))),
        ),
    ],
    ['in its chat', back],
    ['in the tile', () => chat('Tom Wood').click()],
    ['in the tile', () => page.getByRole('tab', { name: 'Settings' }).click()],
    ['in the tile', () => tile.locator('xpath=ancestor::button').click()],
    ['in its chat', back],
  ]
  for (const [shown, move] of moves) {
    await move()
    await expect.poll(() => tile.count()).toBe(shown === 'in the tile' ? 1 : 0)
    // The lag measured at the start is the yardstick: a pause or a jump during a move would shift
    // it.
    expect(Math.abs((await lagOf(page)) - lag)).toBeLessThan(0.3)
  }
  expect(await page.locator('article video').count()).toBe(1)
  // A second loadstart would mean that the video was loaded anew on the way.
  expect(await page.evaluate(() => window.log)).toEqual(['video loadstart'])
})
