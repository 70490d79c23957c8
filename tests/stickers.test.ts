/*
 * Checks the stickers that come with the app, first as files and then in use. The first test reads
 * the build folder, compares names with contents and has a browser decode each picture. The others
 * open a scripted chat, filled by `talk` or `longTalk`, and use the picker for reactions and the
 * panel for sending. What they look at is focus, the messages that result and which rows of the
 * list were drawn again.
 */
import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { afterAll, expect, test } from 'vitest'
import { root } from '../scripts/ensure.mjs'
import { newPerson, openApp } from './support/app'
import { countDraws, drawsRest, takeDrawnRows } from './support/draws'
import { reachIntoChat, writingIn } from './support/open-chat'
import { closeScripted, openScripted } from './support/scripted'

afterAll(closeScripted)

const FOLDER = 'assets/assets/stickers/'

test('the built app serves 270 stickers of 512 pixels, each under its hash and no two alike', async () => {
  // Paths come back relative to the folder and with backslashes on Windows. They are turned into
  // slashes because the same strings serve as addresses in the page below.
  const files = readdirSync(`${root}build/app/web/${FOLDER}`, { recursive: true, encoding: 'utf8' })
    .filter(file => file.endsWith('.webp'))
    .map(file => FOLDER + file.replaceAll('\\', '/'))
  expect(files.length).toBe(270)
  for (const file of files) {
    const hash = createHash('md5')
      .update(readFileSync(`${root}build/app/web/${file}`))
      .digest('hex')
    // The name carries the MD5 of the bytes, so a changed picture can't keep its old address.
    expect(file).toMatch(new RegExp(`/[a-z-]+\\.${hash}\\.webp$`))
  }

  const page = await openApp()
  const pictures = await page.evaluate(async files => {
    const canvas = new OffscreenCanvas(512, 512)
    const pen = canvas.getContext('2d', { willReadFrequently: true })!
    const seen: { file: string; size: string; painted: number; pixels: string }[] = []
    for (const file of files) {
      const image = await createImageBitmap(await (await fetch(`/${file}`)).blob())
      // One canvas serves all files; without this the previous sticker would show through the
      // transparent parts of the next.
      pen.clearRect(0, 0, 512, 512)
      pen.drawImage(image, 0, 0)
      const { data } = pen.getImageData(0, 0, 512, 512)
      let painted = 0
      // Starts at the first alpha byte and goes from pixel to pixel, counting those that aren't
      // fully transparent. The 40,000 asked for below are about 15 % of 512 × 512.
      for (let at = 3; at < data.length; at += 4) if (data[at]! > 0) painted += 1
      // Taken from the decoded pixels, so the same picture compressed in two ways still counts as
      // a double. A digest is also far less to hand back than the 1 MiB of pixels in each sticker,
      // and as a string it can be compared in a `Set`.
      const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', data))
      seen.push({ file, size: `${image.width} × ${image.height}`, painted, pixels: digest.join(' ') })
    }
    return seen
  }, files)
  for (const { file, size, painted } of pictures) {
    expect(size, file).toBe('512 × 512')
    expect(painted, file).toBeGreaterThan(40_000)
  }
  expect(new Set(pictures.map(({ pixels }) => pixels)).size).toBe(270)
})

type Server = Parameters<Parameters<typeof openScripted>[0]>[0]

function talk(server: Server) {
  server.addPerson('anna', 'Anna Petrova')
  server.addChat({ id: 'c', members: ['demo-user', 'anna'] })
  server.write('c', 'anna', 'Tea at seven?')
}

test('by keyboard alone any emoji and any sticker becomes a reaction', async () => {
  const page = await openScripted(talk, { path: '/chat/c' })
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key)
  }
  const message = page.locator('article [data-item]', { hasText: 'Tea at seven?' }).first()
  // Goes from the message to its menu and on to the menu's last entry. The wait for a third tab
  // makes sure that the picker is filled before the next keys are sent.
  const openPicker = async () => {
    await message.focus()
    await press('Enter')
    await page.getByRole('menu').waitFor()
    await press('Tab', 'End', 'Enter')
    await page.getByRole('dialog', { name: 'Reaction' }).getByRole('tab').nth(2).waitFor()
  }
  const mine = page.locator('article button[aria-pressed=true]')

  await openPicker()
  // Past the two modes and the way out, and past the groups.
  await press('Tab', 'Tab', 'Tab', 'Tab', 'ArrowRight', 'Enter')
  await expect.poll(() => mine.allTextContents()).toEqual(['😃'])
  // Focus has to come back to the message, or someone without a mouse would lose their place in
  // the chat.
  await expect.poll(() => message.evaluate(row => row === document.activeElement)).toBe(true)

  await openPicker()
  // Switches to the other mode first, then goes on to the content, where End leads to the last
  // sticker.
  await press('Tab', 'ArrowRight', 'Enter', 'Tab', 'Tab', 'Tab', 'End', 'Enter')
  const picture = mine.locator('img')
  await expect.poll(() => picture.getAttribute('src')).toContain('tumbel-live/cry')

  await openPicker()
  await press('Escape')
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0)
  // Escape chose nothing and took nothing back: the emoji and the sticker from before are still
  // there.
  expect(await mine.count()).toBe(2)
  expect(page.errors).toEqual([])
})

function longTalk(server: Server) {
  server.addPerson('anna', 'Anna Petrova')
  server.addChat({ id: 'c', members: ['demo-user', 'anna'] })
  // Even numbers are the user's own, odd ones anna's, so the newest, “No 499”, is hers.
  for (let n = 0; n < 500; n++) server.write('c', n % 2 ? 'anna' : 'demo-user', `No ${n}`)
}

test.each([
  [1180, 820],
  [420, 800],
])('at %i × %i the panel sends stickers and draws no message for its own sake', async (width, height) => {
  const context = await newPerson({ width, height })
  await countDraws(context)
  const page = await openScripted(longTalk, { path: '/chat/c', context })
  await page.getByText('No 499').waitFor()
  await drawsRest(page)
  // The result is dropped on purpose: rows drawn while the chat opened must not count against the
  // panel.
  await takeDrawnRows(page)

  await page.getByRole('button', { name: 'Stickers' }).click()
  await page.getByRole('tab', { name: 'Stickers' }).click()
  await drawsRest(page)
  const drawn = await takeDrawnRows(page)
  // Under the composer it makes the list scroll, which takes rows above the window out of the page and back.
  if (width > height) expect(drawn).toEqual([])
  // Ends on the last tab, which brings the 🛸 pressed below into view.
  for (const tab of await page.getByRole('tablist').last().getByRole('tab').all()) await tab.click()
  expect(await takeDrawnRows(page)).toEqual([])

  // It stays where it is, so that a second press sends the same one.
  const last = page.getByRole('button', { name: '🛸' })
  await last.click()
  await last.click()
  const sent = page.locator('article img[src*="space-delivery/bye"]')
  await expect.poll(() => sent.count()).toBe(2)

  await last.click({ button: 'right' })
  await page.getByRole('dialog').getByRole('button', { name: 'Send' }).waitFor()
  // The first Escape closes the preview and leaves the panel, where the sticker can still be
  // found. The second closes the panel and hands focus to the field.
  await page.keyboard.press('Escape')
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0)
  expect(await last.count()).toBe(1)
  await page.keyboard.press('Escape')
  await expect.poll(() => last.count()).toBe(0)
  expect(await writingIn(page).evaluate(field => field === document.activeElement)).toBe(true)

  // A press on a sent sticker opens the panel again at the pack it came from, so the same 🛸 is
  // there.
  await sent.last().click()
  await expect.poll(() => page.getByRole('tab', { selected: true }).allTextContents()).toContain('Stickers')
  await last.waitFor()

  // With words in the field it goes with them, and with edited ones alone.
  await writingIn(page).fill('See you')
  await page.getByRole('button', { name: 'Stickers' }).last().click()
  await last.click()
  await page.getByRole('button', { name: 'Remove' }).waitFor()
  // Still two: the sticker now waits beside the words and leaves with them on Enter.
  expect(await sent.count()).toBe(2)
  await writingIn(page).press('Enter')
  await page.locator('article', { hasText: 'See you' }).getByRole('button', { name: 'Stickers' }).waitFor()
  const before = await sent.count()
  await reachIntoChat(page)
  // Puts the newest message, “See you”, into editing through the app's own state, without going
  // through the menu.
  await page.evaluate(() => window.openChat.set({ editing: window.openChat.now().session.messages.at(-1)! }))
  await page.waitForTimeout(400)
  await page.getByRole('button', { name: 'Stickers' }).last().click()
  await last.click()
  await expect.poll(() => sent.count()).toBe(before + 1)
  // The sticker went out as a message of its own, and the words being edited stayed in the field.
  expect(await writingIn(page).inputValue()).toBe('See you')
  expect(page.errors).toEqual([])
})
