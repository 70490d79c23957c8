/*
 * Checks when message effects play, for whom and how often, with real accounts on a test server.
 * In each page that open gives, an observer notes the particle count of every effect that begins,
 * and since party, snow and money differ in theirs, the list tells which ones played and in what
 * order. Some tests send through the interface, others insert Ann's message into the database.
 * That nothing played can be said only after a wait, which settled provides.
 */
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp, closePages, type Look } from './support/app'
import { lockedBy } from './support/locked-by'
import { openOnline } from './support/online'
import { writingIn } from './support/open-chat'
import { coloured } from './support/pictures'

declare global {
  interface Window {
    /** How many effects have begun, by the number of their particles. */
    begun: number[]
  }
}

let server: TestServer
let ann: Somebody
let bob: Somebody
let cat: Somebody
let path: string
beforeAll(async () => {
  server = await startTestServer()
  // One test alone writes 42 messages in quick succession, so the limit is raised for all of them.
  await server.limit('messages', 1000)
  ;[ann, cat] = await Promise.all([server.join('annie', 'Ann Lee'), server.join('carla', 'Carla Moe')])
})
let bobs = 0
// What came in an earlier test would be new to this one's browsers.
beforeEach(async () => {
  bob = await server.join(`bobby${++bobs}`, 'Bob Ray')
  path = `/chat/${await good(ann.db.rpc('open_dm', { p_other: bob.id }))}`
})
afterAll(async () => {
  await closeApp()
  await server.close()
})

const lockScreen = (page: Page) => page.getByRole('dialog', { name: 'Velmo is locked' })

afterEach(closePages)

/**
 * Signs in on the list of chats first and goes to the chat only when the observer is in place, so
 * no effect can begin unnoticed. The init script runs again on each load, so begun starts empty
 * after a reload.
 */
async function open(person: Somebody, at = path, profile: Pick<Look, 'context' | 'storage'> = {}) {
  const page = await openOnline(server, person, { ...profile, path: '/chats' })
  await page.addInitScript(() => {
    window.begun = []
    let last: Element | null | undefined
    const look = () => {
      // Matched by a part of the class name, since the build puts its own letters around it.
      const shot = document.querySelector('[class*=_particle_]')?.parentElement
      // An effect is counted when its container is a new one. Once the particles are gone, last is
      // undefined, and the next effect counts again.
      if (shot && shot !== last) window.begun.push(shot.childElementCount)
      last = shot
    }
    new MutationObserver(look).observe(document, { childList: true, subtree: true })
  })
  await page.goto(server.url + at)
  // With the app lock on, the chat's field does not come until the code is typed, so either of the
  // two will do.
  await writingIn(page).or(lockScreen(page)).waitFor()
  return page
}

const begun = (page: Page) => page.evaluate(() => window.begun)
/** Longer than an effect waits until its message has been seen. */
const settled = (page: Page) => page.waitForTimeout(900)
const PARTY = 25
const SNOW = 24
const MONEY = 18

/**
 * path is '/chat/' and an id, so splitting at the slashes gives '', 'chat' and the id, which is at
 * index 2.
 */
const messageOf = (body: string, effect: string) => ({
  conversation_id: path.split('/')[2],
  sender_id: ann.id,
  body,
  effect,
})

async function send(page: Page, text: string, effect: string) {
  await writingIn(page).fill(text)
  // The right button opens the choice of effects, where the left one would send at once.
  await page.getByRole('button', { name: 'Send', exact: true }).click({ button: 'right' })
  await page.getByRole('toolbar', { name: 'Send with effect' }).getByRole('button', { name: effect }).click()
}

test('an effect plays for both, once, when its message is seen, and again from its sign', async () => {
  // Bob is online but in another chat, so the message reaches him without being seen.
  const elsewhere = `/chat/${await good(bob.db.rpc('open_dm', { p_other: cat.id }))}`
  const [mine, theirs] = await Promise.all([open(ann), open(bob, elsewhere)])
  await send(mine, 'Happy birthday', 'Party')
  await expect.poll(() => begun(mine)).toEqual([PARTY])
  await settled(theirs)
  expect(await begun(theirs)).toEqual([])

  await theirs.goto(server.url + path)
  await expect.poll(() => begun(theirs)).toEqual([PARTY])
  await theirs.reload()
  await theirs.getByText('Happy birthday').last().waitFor()
  await settled(theirs)
  // The list began anew with the reload, so an empty one means that the effect was not played a
  // second time.
  expect(await begun(theirs)).toEqual([])
  expect(await begun(mine)).toEqual([PARTY])

  const sign = theirs.getByRole('button', { name: 'Replay effect' })
  const at = (await sign.boundingBox())!
  await sign.click()
  const first = await theirs.locator('[class*=_particle_]').first().boundingBox()
  // The replay has to start from the sign: the middle of the first particle may lie less than 30
  // pixels to either side of it.
  expect(Math.abs(first!.x + first!.width / 2 - at.x - at.width / 2)).toBeLessThan(30)
})

/**
 * Replaces both the state that can be asked for and the event that tells of a change, so the page
 * finds them in agreement. A reload undoes it.
 */
const look = (away: boolean) => (page: Page) =>
  page.evaluate(away => {
    document.hasFocus = () => !away
    window.dispatchEvent(new Event(away ? 'blur' : 'focus'))
  }, away)

/** What keeps somebody from seeing an open chat, and how they come back. */
const ELSEWHERE: Record<
  string,
  [leave: (page: Page) => Promise<void>, back: (page: Page) => Promise<unknown>]
> = {
  'in another window': [look(true), look(false)],
  'under another screen': [
    async page => {
      await page.getByRole('main').getByText('Ann Lee').first().click()
      await writingIn(page).waitFor({ state: 'hidden' })
    },
    page => page.goBack(),
  ],
  'under a sheet': [
    page => page.getByRole('button', { name: 'Attach' }).click(),
    page => page.keyboard.press('Escape'),
  ],
}

test.each(Object.entries(ELSEWHERE))('%s an effect waits until one is back', async (where, [leave, back]) => {
  const page = await open(bob)
  await leave(page)
  await good(ann.db.from('messages').insert(messageOf(`Come ${where}`, 'money')))
  // Under another screen the message is in the document but not visible, so being attached has to
  // be enough.
  await page.getByText(`Come ${where}`).last().waitFor({ state: 'attached' })
  await settled(page)
  expect(await begun(page)).toEqual([])
  await back(page)
  await expect.poll(() => begun(page)).toEqual([MONEY])
  await settled(page)
  // Looked at once more after a pause, since an effect that had waited might otherwise play twice.
  expect(await begun(page)).toEqual([MONEY])
})

test('of several that wait the newest plays to its end, and one further up when it is reached', async () => {
  const words = 'We met by the old bridge. '
  const rows = [
    messageOf('First', 'money'),
    ...Array.from({ length: 30 }, (_, n) => messageOf(`${words}${n}`, '')),
  ]
  // Eleven messages, from Last 0 with the party to Last 10 with the snow, with nine plain ones
  // between.
  const waiting = ['party', ...Array(9).fill(''), 'snow'].map((effect, n) => messageOf(`Last ${n}`, effect))
  for (const { effect, ...row } of [...rows, ...waiting])
    await good(ann.db.from('messages').insert({ ...row, effect: effect || null }))
  // So that it opens at its end.
  await good(bob.db.rpc('mark_conversation_read', { p_conversation_id: path.split('/')[2] }))
  const page = await open(bob)
  await page.getByText('Last 10').last().waitFor()
  // Long enough for a waiting party to follow the snow, if it were merely put off.
  await page.waitForTimeout(3500)
  expect(await begun(page)).toEqual([SNOW])
  await page.mouse.move(800, 400)
  // Far more than the height of the chat, so it ends at the top, where the money waits on the
  // first message.
  await page.mouse.wheel(0, -20_000)
  await expect.poll(() => begun(page)).toEqual([SNOW, MONEY])
})

test('an effect waits for the code of the app lock', async () => {
  // The lock is in storage before the page starts, so the message arrives behind the lock screen.
  const page = await open(bob, path, { storage: lockedBy('1234', 0) })
  await good(ann.db.from('messages').insert(messageOf('Secret party', 'party')))
  await settled(page)
  expect(await begun(page)).toEqual([])
  await page.keyboard.type('1234')
  await expect.poll(() => begun(page)).toEqual([PARTY])
})

test('of two tabs the one that is looked at plays an effect, and the other never does', async () => {
  const one = await open(bob)
  // The same context makes this a second tab of one browser, sharing its storage with the first.
  const other = await open(bob, path, { context: one.context() })
  await look(true)(one)
  await good(ann.db.from('messages').insert(messageOf('Once', 'money')))
  await expect.poll(() => begun(other)).toEqual([MONEY])
  // The focus changes hands after the effect has played. The first tab must then know that it is
  // already over.
  await look(true)(other)
  await look(false)(one)
  await settled(one)
  expect(await begun(one)).toEqual([])
})

test('photos arrive with the effect that was chosen over them', async () => {
  const [mine, theirs] = await Promise.all([open(ann), open(bob)])
  const { name, type, base64 } = (await coloured(mine, 1))[0]!
  await mine.getByRole('button', { name: 'Attach' }).click()
  const [picker] = await Promise.all([
    mine.waitForEvent('filechooser'),
    mine.getByRole('dialog').getByRole('button', { name: 'Choose photos' }).click(),
  ])
  await picker.setFiles({ name, mimeType: type, buffer: Buffer.from(base64, 'base64') })
  const album = mine.getByRole('dialog', { name: /^Sending/ })
  await album.getByRole('button', { name: 'Send', exact: true }).click({ button: 'right' })
  await album.getByRole('button', { name: 'Money' }).click()
  for (const page of [mine, theirs]) await expect.poll(() => begun(page)).toEqual([MONEY])
  await settled(mine)
  // Sending a photo replaces a preview with the stored message, and that must not set off the
  // effect again.
  expect(await begun(mine)).toEqual([MONEY])
})

test('whoever wants no motion sees none, then or later', async () => {
  const page = await open(bob)
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await good(ann.db.from('messages').insert(messageOf('Look', 'snow')))
  await page.getByText('Look').last().waitFor()
  await settled(page)
  await page.emulateMedia({ reducedMotion: 'no-preference' })
  await page.reload()
  await page.getByText('Look').last().waitFor()
  await settled(page)
  // Seen without motion still counts as seen, so allowing motion later does not bring the effect
  // back by itself.
  expect(await begun(page)).toEqual([])

  await page.getByRole('button', { name: 'Replay effect' }).last().click()
  await expect.poll(() => begun(page)).toEqual([SNOW])
  // The wish is heeded in the middle of an effect too: the snow just begun has to vanish.
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await expect.poll(() => page.locator('[class*=_particle_]').count()).toBe(0)
})

test('one writes and presses on under the snow', async () => {
  const page = await open(ann)
  await send(page, 'Winter', 'Snow')
  await writingIn(page).focus()
  await page.keyboard.type('twenty letters of it')
  const signs = page.getByRole('button', { name: 'Replay effect' })
  await signs.first().click()
  // The press and the count happen in one call inside the page, so the 1.7 seconds are not
  // stretched by the way there and back.
  const left = await signs.last().evaluate(async sign => {
    ;(sign as HTMLElement).click()
    // The confetti before it would be over by then.
    await new Promise(done => setTimeout(done, 1700))
    return document.querySelectorAll('[class*=_particle_]').length
  })
  // Exactly one set of snow is left, so the second press has begun anew and not added to the
  // first: two sets would be 48.
  expect(left).toBe(SNOW)
  expect(await writingIn(page).inputValue()).toBe('twenty letters of it')
})

test('an earthquake shakes the messages alone, and leaves them in their place', async () => {
  const page = await open(ann)
  await send(page, 'Boom', 'Earthquake')
  await page.getByText('Boom').last().waitFor()
  const sign = page.getByRole('button', { name: 'Replay effect' }).last()
  const [before, shaken, after] = await sign.evaluate(async element => {
    // Gives the rounded corners of the last message and of two buttons around the messages, which
    // are to stand still.
    const places = () =>
      ['article', '[aria-label="Voice call"]', '[aria-label="Attach"]'].map(name => {
        const { x, y } = [...document.querySelectorAll(`main ${name}`)].at(-1)!.getBoundingClientRect()
        return [Math.round(x), Math.round(y)]
      })
    // The shake is told from other animations by its duration of 650 ms.
    const shakes = () => document.getAnimations().filter(({ effect }) => effect!.getTiming().duration === 650)
    // The shake from sending may still run and would spoil the resting places measured next.
    for (const left of shakes()) left.finish()
    const before = places()
    ;(element as HTMLElement).click()
    await new Promise(requestAnimationFrame)
    const [shake] = shakes()
    shake!.pause()
    // Stopped at 8 % of its course, 52 ms in, the shake has a fixed offset that can be compared
    // exactly, whatever the speed of the machine.
    shake!.currentTime = 0.08 * 650
    const shaken = places()
    shake!.finish()
    return [before, shaken, places()]
  })
  const [message, ...rest] = before!
  // At that point the message is 11 pixels to the left and 4 down, while both buttons have not
  // moved.
  expect(shaken).toEqual([[message![0]! - 11, message![1]! + 4], ...rest])
  expect(after).toEqual(before)
})
