/*
 * Starts the app twice in one browser context, with a scripted server of 300 chats, and checks
 * that the second start draws the list from what the first left in localStorage. The function fill
 * freezes the server's link when it finds that cache, which is missing on the first start.
 */
import { afterAll, expect, test } from 'vitest'
import { newPerson } from './support/app'
import { closeScripted, openScripted } from './support/scripted'

afterAll(closeScripted)

declare global {
  interface Window {
    /** How many chats the first picture with anything on it showed. */
    firstRows?: number
  }
}

test('the second start shows the chats in its first picture, before the server has answered', async () => {
  const context = await newPerson()
  const fill = (server: Parameters<Parameters<typeof openScripted>[0]>[0]) => {
    for (let i = 0; i < 300; i++) {
      const kind = (['dm', 'group', 'channel'] as const)[i % 3]
      server.addChat({ id: `c${i}`, members: ['demo-user', `p${i}`], kind, title: `Chat ${i}` })
      server.write(`c${i}`, `p${i}`, `Hello from ${i}`)
    }
    if (localStorage.getItem('velmo.cache.list')) server.link.freeze()
  }
  const page = await openScripted(fill, { path: '/chats', context })
  await page.getByText('Hello from 299').waitFor()
  await page.waitForFunction(() => localStorage.getItem('velmo.cache.list'))

  // Added after the first start, so it acts on the reload alone, ahead of the page's own scripts.
  // It looks once a frame until the root has text, then stops, so later rows don't count. Three
  // rows split the text into four pieces, which gives 3.
  await context.addInitScript(() => {
    const look = () => {
      const text = document.getElementById('root')?.textContent
      if (text) window.firstRows = text.split('Hello from').length - 1
      else requestAnimationFrame(look)
    }
    requestAnimationFrame(look)
  })
  await page.reload()
  await page.waitForFunction(() => window.firstRows !== undefined)
  expect(await page.evaluate(() => window.firstRows)).toBeGreaterThan(5)
  // Whoever has touched nothing yet sees no control marked.
  await page.waitForTimeout(500)
  expect(await page.locator('button:focus-visible').count()).toBe(0)
  expect(page.errors).toEqual([])
})
