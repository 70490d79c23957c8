/*
 * Checks what is found again after the browser was killed shortly after something was written.
 * Each test has a folder of its own, in which the browser is started, used, killed and started
 * anew, so what the second start shows has to come from that folder or from the server. openServed
 * prepares Ann's signed-in chat, and the waits before a kill set how much time the app has to
 * bring its data to the disk. After a kill the old page is of no use, so the tests open a new one.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { BrowserContext, Page } from 'playwright-core'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { ann, bob, chat, server } from './support/ann-and-bob'
import { mortalBrowser } from './support/killed-browser'
import { savedOf, sessionOf } from './support/online'
import { writingIn } from './support/open-chat'

let folder: string
let browser: ReturnType<typeof mortalBrowser>
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'velmo-power-'))
  browser = mortalBrowser(folder)
})
// The browser goes first, as it writes into the folder. Its files can be held a moment longer,
// hence the retries.
afterEach(() => {
  browser.kill()
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
})

async function open(context: BrowserContext, path: string) {
  const page = await context.newPage()
  await page.goto(server.url + path)
  return page
}

/** Ann's chat with Bob, when the disk has just been served: it then takes nothing more for a minute. */
async function openServed() {
  const context = await browser.start()
  const page = await open(context, '/')
  const stored = { ...sessionOf(ann), 'velmo.accounts.v1': JSON.stringify([ann, bob].map(savedOf)) }
  // Storage belongs to an address, so a page of the app has to be open before it is filled. void
  // keeps the storage object from being sent back as the result.
  await page.evaluate(stored => void Object.assign(localStorage, stored), stored)
  await page.goto(`${server.url}/chat/${chat}`)
  await writingIn(page).waitFor()
  await page.waitForTimeout(8000)
  return page
}

/** Large photos, as noise can't be packed. */
const noise = (page: Page, count: number) =>
  page.evaluate(async count => {
    // Returned as base64, because raw bytes don't pass well from the page to the test. Buffer.from
    // undoes it there.
    const pictures: string[] = []
    for (let n = 0; n < count; n++) {
      const canvas = new OffscreenCanvas(600, 400)
      const context = canvas.getContext('2d')!
      const image = context.createImageData(600, 400)
      image.data.forEach((_, at) => {
        // A pixel has four bytes, the last being its opacity: at 3, 7, 11 and so on it is 255, and
        // the rest is random.
        image.data[at] = at % 4 === 3 ? 255 : Math.random() * 256
      })
      context.putImageData(image, 0, 0)
      const bytes = new Uint8Array(await (await canvas.convertToBlob({ type: 'image/jpeg' })).arrayBuffer())
      pictures.push(btoa(Array.from(bytes, byte => String.fromCharCode(byte)).join('')))
    }
    return pictures
  }, count)

const photosIn = (page: Page) =>
  page
    .getByLabel('Note text')
    .locator('img')
    .evaluateAll(images => images.map(image => (image as HTMLImageElement).src))

it('a draft, an unsent text, a note with photos and a sheet are there after the power went', async () => {
  let page = await openServed()
  await page
    .context()
    .route('**/rest/v1/messages**', (route, request) =>
      request.method() === 'POST' ? route.abort() : route.continue(),
    )
  // Posting messages is refused while reading goes on, so this text stays unsent and has to be
  // kept by the browser.
  await writingIn(page).fill('Never got there')
  await page.keyboard.press('Enter')
  await page.getByText('Never got there').first().waitFor()
  await writingIn(page).fill('Half a thought')
  await page.waitForTimeout(700)

  await page.goto(`${server.url}/space`)
  await page.getByRole('button', { name: 'New note' }).click()
  await page.getByLabel('Note text').waitFor()
  await page.keyboard.type('Trip')
  const pictures = await noise(page, 5)
  for (const [at, picture] of pictures.entries()) {
    const choosing = page.waitForEvent('filechooser')
    await page.getByRole('button', { name: 'Photo' }).last().click()
    const buffer = Buffer.from(picture, 'base64')
    await (await choosing).setFiles([{ name: 'a.jpg', mimeType: 'image/jpeg', buffer }])
    // Waits until the picture is in the note before the next is picked: 1 image after the first, 5
    // after the last.
    await expect.poll(async () => (await photosIn(page)).length).toBe(at + 1)
  }
  // Taken before the kill, to compare the images and their order with what the note shows after
  // it.
  const photos = await photosIn(page)
  await page.getByRole('button', { name: 'Back' }).click()
  await page.getByRole('button', { name: 'New sheet' }).click()
  await page.getByText('A1', { exact: true }).waitFor()
  await page.keyboard.type('Rent')
  await page.keyboard.press('Enter')
  await page.waitForTimeout(14_000)
  // What a second tab finds in the storage isn't on the disk either.
  await (await open(page.context(), '/space')).getByText('Trip').waitFor()
  browser.kill()

  page = await open(await browser.start(), '/space')
  await page.getByRole('button', { name: /Rent/ }).waitFor()
  await page.getByRole('button', { name: /^Trip/ }).click()
  // Polled, as the pictures may come in after the note has opened.
  await expect.poll(() => photosIn(page)).toEqual(photos)
  await page.goto(`${server.url}/chat/${chat}`)
  await expect.poll(() => writingIn(page).inputValue()).toBe('Half a thought')
  await page.getByText('Never got there').first().waitFor()
})

it('of two accounts each finds its own words again, and none of the other’s', async () => {
  let page = await openServed()
  const goTo = async (velmoId: string) => {
    await page.goto(`${server.url}/settings`)
    await page.getByText(`@${velmoId}`).click()
    await page.getByRole('heading', { name: 'Chats' }).first().waitFor()
  }
  await writingIn(page).fill('Of Ann')
  // Ann's words have ten seconds to be kept, Bob's just two, so his come much closer to the kill.
  await page.waitForTimeout(10_000)
  await goTo('bobby')
  await page.goto(`${server.url}/chat/${chat}`)
  await writingIn(page).fill('Of Bob')
  await page.waitForTimeout(2000)
  browser.kill()

  page = await open(await browser.start(), `/chat/${chat}`)
  // The new start opens as Ann: the switch to Bob isn't expected to have lasted, though what he
  // wrote is. He has to be chosen again before his words are looked for.
  await expect.poll(() => writingIn(page).inputValue()).toBe('Of Ann')
  await goTo('bobby')
  await page.goto(`${server.url}/chat/${chat}`)
  await expect.poll(() => writingIn(page).inputValue()).toBe('Of Bob')
})

it('a code that was set a moment before locks the next start', async () => {
  let page = await openServed()
  await page.goto(`${server.url}/passcode`)
  await page.getByRole('button', { name: 'Turn passcode on', exact: true }).click()
  // The same code is typed under both headings. Waiting for the second keeps the repeat from
  // running into the first.
  for (const title of ['Create a passcode', 'Repeat the passcode']) {
    await page.getByRole('heading', { name: title }).waitFor()
    await page.keyboard.type('1234')
  }
  await page.getByText('Passcode is on').waitFor()
  // One second is what the app has to get the code onto the disk. If it were lost, the next start
  // would show the chats unlocked.
  await page.waitForTimeout(1000)
  browser.kill()

  page = await open(await browser.start(), '/chats')
  await page.getByText('Enter your passcode').waitFor()
  await page.keyboard.type('1234')
  await page.getByText('Enter your passcode').waitFor({ state: 'hidden' })
})
