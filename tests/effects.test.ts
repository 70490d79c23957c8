import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp } from './support/app'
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
let path: string
let elsewhere: string
beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob] = await Promise.all([server.join('annie', 'Ann Lee'), server.join('bobby', 'Bob Ray')])
  const cat = await server.join('carla', 'Carla Moe')
  path = `/chat/${await good(ann.db.rpc('open_dm', { p_other: bob.id }))}`
  elsewhere = `/chat/${await good(bob.db.rpc('open_dm', { p_other: cat.id }))}`
})
afterAll(async () => {
  await closeApp()
  await server.close()
})

const opened: Page[] = []
afterEach(() => Promise.all(opened.splice(0).map(page => page.context().close())))

async function open(person: Somebody, at = path) {
  const page = await openOnline(server, person, { path: '/chats' })
  opened.push(page)
  await page.addInitScript(() => {
    window.begun = []
    const look = () => {
      const count = document.querySelectorAll('[class*=_particle_]').length
      if (count && count !== window.begun.at(-1)) window.begun.push(count)
    }
    new MutationObserver(look).observe(document, { childList: true, subtree: true })
  })
  await page.goto(server.url + at)
  await writingIn(page).waitFor()
  return page
}

const begun = (page: Page) => page.evaluate(() => window.begun)
/** Longer than an effect waits until its message has been seen. */
const settled = (page: Page) => page.waitForTimeout(900)
const PARTY = 25
const SNOW = 24
const MONEY = 18

const messageOf = (body: string, effect: string) => ({
  conversation_id: path.split('/')[2],
  sender_id: ann.id,
  body,
  effect,
})

async function send(page: Page, text: string, effect: string) {
  await writingIn(page).fill(text)
  await page.getByRole('button', { name: 'Send', exact: true }).click({ button: 'right' })
  await page.getByRole('toolbar', { name: 'Send with effect' }).getByRole('button', { name: effect }).click()
}

test('an effect plays for both, once, when its message is seen, and again from its sign', async () => {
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
  expect(await begun(theirs)).toEqual([])
  expect(await begun(mine)).toEqual([PARTY])

  const sign = theirs.getByRole('button', { name: 'Replay effect' })
  const at = (await sign.boundingBox())!
  await sign.click()
  const first = await theirs.locator('[class*=_particle_]').first().boundingBox()
  expect(Math.abs(first!.x + first!.width / 2 - at.x - at.width / 2)).toBeLessThan(30)
})

test('an effect waits for whoever looks elsewhere', async () => {
  const page = await open(bob)
  await settled(page)
  await expect.poll(() => page.locator('[class*=_particle_]').count()).toBe(0)
  const look = (away: boolean) =>
    page.evaluate(away => {
      window.begun = []
      document.hasFocus = () => !away
      window.dispatchEvent(new Event(away ? 'blur' : 'focus'))
    }, away)
  await look(true)
  await good(ann.db.from('messages').insert(messageOf('Surprise', 'money')))
  await page.getByText('Surprise').last().waitFor()
  await settled(page)
  expect(await begun(page)).toEqual([])
  await look(false)
  await expect.poll(() => begun(page)).toEqual([MONEY])
})

test('photos arrive with the effect that was chosen over them', async () => {
  const [mine, theirs] = await Promise.all([open(ann), open(bob)])
  // What came before is new to these two browsers.
  await settled(theirs)
  for (const page of [mine, theirs]) {
    await expect.poll(() => page.locator('[class*=_particle_]').count()).toBe(0)
    await page.evaluate(() => {
      window.begun = []
    })
  }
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
  expect(await begun(page)).toEqual([])

  await page.getByRole('button', { name: 'Replay effect' }).last().click()
  await expect.poll(() => begun(page)).toEqual([SNOW])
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
  const left = await signs.last().evaluate(async sign => {
    ;(sign as HTMLElement).click()
    // The confetti before it would be over by then.
    await new Promise(done => setTimeout(done, 1700))
    return document.querySelectorAll('[class*=_particle_]').length
  })
  expect(left).toBe(SNOW)
  expect(await writingIn(page).inputValue()).toBe('twenty letters of it')
})

test('an earthquake shakes the messages alone, and leaves them in their place', async () => {
  const page = await open(ann)
  await send(page, 'Boom', 'Earthquake')
  await page.getByText('Boom').last().waitFor()
  const sign = page.getByRole('button', { name: 'Replay effect' }).last()
  const [before, shaken, after] = await sign.evaluate(async element => {
    const places = () =>
      ['article', '[aria-label="Voice call"]', '[aria-label="Attach"]'].map(name => {
        const { x, y } = [...document.querySelectorAll(`main ${name}`)].at(-1)!.getBoundingClientRect()
        return [Math.round(x), Math.round(y)]
      })
    const shakes = () => document.getAnimations().filter(({ effect }) => effect!.getTiming().duration === 650)
    for (const left of shakes()) left.finish()
    const before = places()
    ;(element as HTMLElement).click()
    await new Promise(requestAnimationFrame)
    const [shake] = shakes()
    shake!.pause()
    shake!.currentTime = 0.08 * 650
    const shaken = places()
    shake!.finish()
    return [before, shaken, places()]
  })
  const [message, ...rest] = before!
  expect(shaken).toEqual([[message![0]! - 11, message![1]! + 4], ...rest])
  expect(after).toEqual(before)
})
