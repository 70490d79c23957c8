import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { afterAll, expect, test } from 'vitest'
import { root } from '../scripts/ensure.mjs'
import { openApp } from './support/app'
import { closeScripted, openScripted } from './support/scripted'

afterAll(closeScripted)

const FOLDER = 'assets/assets/stickers/'

test('the built app serves 270 stickers of 512 pixels, each under its hash and no two alike', async () => {
  const files = readdirSync(`${root}build/app/web/${FOLDER}`, { recursive: true, encoding: 'utf8' })
    .filter(file => file.endsWith('.webp'))
    .map(file => FOLDER + file.replaceAll('\\', '/'))
  expect(files.length).toBe(270)
  for (const file of files) {
    const hash = createHash('md5')
      .update(readFileSync(`${root}build/app/web/${file}`))
      .digest('hex')
    expect(file).toMatch(new RegExp(`/[a-z-]+\\.${hash}\\.webp$`))
  }

  const page = await openApp()
  const pictures = await page.evaluate(async files => {
    const canvas = new OffscreenCanvas(512, 512)
    const pen = canvas.getContext('2d', { willReadFrequently: true })!
    const seen: { file: string; size: string; painted: number; pixels: string }[] = []
    for (const file of files) {
      const image = await createImageBitmap(await (await fetch(`/${file}`)).blob())
      pen.clearRect(0, 0, 512, 512)
      pen.drawImage(image, 0, 0)
      const { data } = pen.getImageData(0, 0, 512, 512)
      let painted = 0
      for (let at = 3; at < data.length; at += 4) if (data[at]! > 0) painted += 1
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
  await expect.poll(() => message.evaluate(row => row === document.activeElement)).toBe(true)

  await openPicker()
  await press('Tab', 'ArrowRight', 'Enter', 'Tab', 'Tab', 'Tab', 'End', 'Enter')
  const picture = mine.locator('img')
  await expect.poll(() => picture.getAttribute('src')).toContain('tumbel-live/cry')

  await openPicker()
  await press('Escape')
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0)
  expect(await mine.count()).toBe(2)
  expect(page.errors).toEqual([])
})
