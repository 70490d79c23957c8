import type { Page } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import { closeApp, openApp } from './support/app'

afterAll(closeApp)

type Spot = { x: number; y: number }

/** The hues of the result at these parts of its width and height, in degrees, and its size. */
const resultAt = (page: Page, spots: Spot[]) =>
  page.locator('img[data-result]').evaluate(async (image, spots) => {
    const bitmap = await createImageBitmap(await (await fetch((image as HTMLImageElement).src)).blob())
    const { width, height } = bitmap
    const context = new OffscreenCanvas(width, height).getContext('2d')!
    context.drawImage(bitmap, 0, 0)
    const hues = spots.map(({ x, y }) => {
      const [r, g, b] = context.getImageData(Math.round(x * width), Math.round(y * height), 1, 1).data
      const most = Math.max(r!, g!, b!)
      const span = most - Math.min(r!, g!, b!)
      const hue = most === r ? (g! - b!) / span : most === g ? 2 + (b! - r!) / span : 4 + (r! - g!) / span
      return Math.round((hue * 60 + 360) % 360)
    })
    return { width, height, hues }
  }, spots)

const drag = async (page: Page, from: Spot, to: Spot, steps = 8) => {
  await page.mouse.move(from.x, from.y)
  await page.mouse.down()
  await page.mouse.move(to.x, to.y, { steps })
  await page.mouse.up()
}

const boxOf = async (page: Page) => (await page.locator('[class*=stage] > [class*=box]').boundingBox())!

test('an edited photo is cut from the photo itself, and a line stays where it was drawn', async () => {
  const page = await openApp({ path: '/workspace?panel=photos' })
  const edit = () => page.getByText('Edit 4000 × 3000').click()
  const editor = page.getByRole('dialog', { name: 'Edit photo' })
  const done = () => editor.getByRole('button', { name: 'Done' }).click()
  const cutRightHalf = async () => {
    await edit()
    await editor.getByRole('radio', { name: 'Crop' }).click()
    await editor.getByRole('button', { name: 'Rotate' }).click()
    const { x, y, width, height } = await boxOf(page)
    await drag(page, { x: x + 2, y: y + height / 2 }, { x: x + 2 + width / 2, y: y + height / 2 })
  }
  await cutRightHalf()
  await done()
  // Turned to the left, the last column comes to the top; the right half is the last row and half of the second.
  const spots = [0.05, 0.3, 0.55, 0.8].map(y => ({ x: 0.95, y }))
  const cut = await resultAt(page, [...spots, { x: 0.02, y: 0.05 }])
  expect(Math.abs(cut.width - 1500)).toBeLessThanOrEqual(10)
  expect(cut.height).toBe(4000)
  const near = (hues: number[], expected: number[]) =>
    expect(hues.map((hue, i) => Math.abs(hue - expected[i]!) < 5 || hue)).toEqual(expected.map(() => true))
  near(cut.hues, [330, 300, 270, 240, 210])

  await cutRightHalf()
  await editor.getByRole('radio', { name: 'Draw' }).click()
  const shown = await boxOf(page)
  const [from, to] = [0.2, 0.7].map(part => ({
    x: shown.x + shown.width * part,
    y: shown.y + shown.height * (1 - part),
  }))
  await drag(page, from!, to!, 30)
  await done()
  await expect.poll(async () => (await resultAt(page, [])).height).toBe(1600)
  const middle = { x: 0.45, y: 0.55 }
  // The line is 6 px wide on the screen: with 3 px to either side it is still under the pointer.
  const px = 2 / shown.width
  const drawn = await resultAt(page, [
    middle,
    { x: middle.x - px, y: middle.y },
    { x: middle.x + px, y: middle.y },
  ])
  near(drawn.hues, [3, 3, 3])
  expect(page.errors).toEqual([])
})
