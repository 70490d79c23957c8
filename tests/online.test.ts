import { afterAll, beforeAll, expect, test } from 'vitest'
import { password, startTestServer, type TestServer } from '../server/testing'
import { closeApp, openApp } from './support/app'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(async () => {
  await closeApp()
  await server.close()
})

test('one signs in on the server’s own page, and stays signed in', async () => {
  await server.join('annie')
  const page = await openApp({ url: server.url, path: '/chats' })
  await page.getByPlaceholder('Velmo ID').fill('@Annie ')
  await page.locator('input[type=password]').fill(password)
  await page.keyboard.press('Enter')
  await page.waitForURL('**/chats')
  await page.reload()
  await expect.poll(() => page.locator('[role=tablist]').count()).toBeGreaterThan(0)
  expect([new URL(page.url()).pathname, page.errors]).toEqual(['/chats', []])
})
