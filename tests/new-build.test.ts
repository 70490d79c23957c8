/*
 * Builds the app into a temporary folder, serves it, and builds it anew while a page of the first
 * build stays open. The page must go on with its own files as long as the folder of earlier ones
 * exists, and reload once that is gone. A property on window tells the two apart, since it lasts
 * exactly as long as the document.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { earlierFolder } from '../scripts/earlier.mjs'
import { build } from '../scripts/ensure.mjs'
import { serve } from '../scripts/serve.mjs'
import { closeApp, newPerson, openApp } from './support/app'

const folder = mkdtempSync(join(tmpdir(), 'velmo-builds-'))
let builds = 0
/** All files of another build have other names. */
function buildAnew() {
  builds += 1
  process.env.VELMO_BUILD_STAMP = `build ${builds}`
  // Nothing awaits this, so the callers count on the build being complete when it returns.
  build('--outDir', folder)
}
const forgetEarlier = () => rmSync(earlierFolder(folder), { recursive: true, force: true })

let server: Awaited<ReturnType<typeof serve>>
beforeAll(async () => {
  buildAnew()
  server = await serve({ folder })
})
afterAll(async () => {
  await closeApp()
  await server.close()
  rmSync(folder, { recursive: true })
  forgetEarlier()
})

test('a page lives on with the files of its own build, and begins anew once they are gone', async () => {
  const context = await newPerson()
  const page = await openApp({ context, url: server.url, path: '/chats' })
  await page.getByRole('button', { name: 'Семья' }).first().click()
  const words = page.getByPlaceholder('Message')
  await words.fill('Half a word')
  // Nothing comes ahead of what one opens here.
  const files = /assets\/(?!new-build)[^/]*\.js/
  // A handler that does nothing leaves the requests hanging, neither answered nor failed.
  const hold = () => page.route(files, () => {})
  const letGo = () => page.unroute(files)
  await hold()
  await page.waitForTimeout(3000)
  await page.evaluate(() => Object.assign(window, { first: true }))
  const isFirst = () => page.evaluate(() => 'first' in window)

  // Two builds, so the page's own files are not even those of the build just before.
  buildAnew()
  buildAnew()
  await letGo()
  await page.getByRole('button', { name: 'Attach' }).click()
  await page.getByRole('dialog').getByText('Poll').waitFor()
  await page.keyboard.press('Escape')
  expect(await isFirst()).toBe(true)

  await hold()
  forgetEarlier()
  // As in a sheet that somebody fills in.
  await page.evaluate(() =>
    document.body.append(Object.assign(document.createElement('input'), { id: 'name' })),
  )
  await page.locator('#name').fill('Ann')
  await page.evaluate(() => {
    // pushState fires no popstate, so the event is sent by hand.
    history.pushState(null, '', '/licenses')
    dispatchEvent(new PopStateEvent('popstate'))
  })
  await letGo()
  // Time enough for a reload to show, were the filled field not holding it off.
  await page.waitForTimeout(5000)
  expect(await isFirst()).toBe(true)
  await page.locator('#name').fill('')
  await page.waitForFunction(() => !('first' in window))
  await page.getByText('MIT License').first().waitFor()
  await page.goBack()
  await expect.poll(() => words.inputValue()).toBe('Half a word')
})
