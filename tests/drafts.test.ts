/*
 * Checks that drafts outlive a killed browser and a reload. A small page exposing the draft
 * functions as window.drafts is built and served from a temporary folder, and the browser's
 * profile lies in that folder too, so a new start finds what the killed one had stored. The tests
 * write through window.drafts, end the page abruptly and read again, sometimes straight from
 * IndexedDB.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { build } from 'vite'
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest'
import { root } from '../scripts/ensure.mjs'
import { serve } from '../scripts/serve.mjs'
import type { DraftsPage } from './support/drafts-page'
import { mortalBrowser } from './support/killed-browser'

declare const window: DraftsPage

const folder = mkdtempSync(join(tmpdir(), 'velmo-drafts-'))
const browser = mortalBrowser(join(folder, 'profile'))
let server: Awaited<ReturnType<typeof serve>>

beforeAll(async () => {
  // A library build leaves process.env.NODE_ENV in the code, and a browser has no process, so it
  // is replaced here by hand.
  await build({
    configFile: false,
    root,
    logLevel: 'error',
    resolve: { alias: { '@': join(root, 'interface/src') } },
    define: { 'process.env.NODE_ENV': '"production"' },
    build: {
      outDir: join(folder, 'web'),
      lib: { entry: join(root, 'tests/support/drafts-page.ts'), formats: ['es'], fileName: 'page' },
    },
  })
  writeFileSync(join(folder, 'web/index.html'), '<script type="module" src="/page.js"></script>')
  server = await serve({ folder: join(folder, 'web') })
})
afterEach(browser.kill)
afterAll(async () => {
  // The server is missing if the build failed, and the folder should go even then.
  await server?.close()
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
})

async function start(): Promise<Page> {
  const page = await (await browser.start()).newPage()
  await page.goto(server.url)
  await page.waitForFunction(() => window.drafts)
  return page
}

/**
 * The function is sent to the page as text, so it can use nothing from this file but its argument.
 */
const inDatabase = ([name, table]: readonly [string, string]) =>
  new Promise<number>(done => {
    const asked = indexedDB.open(name)
    asked.onsuccess = () => {
      const count = asked.result.transaction(table).objectStore(table).count()
      count.onsuccess = () => done(count.result)
    }
  })
const PHOTOS = ['velmo-drafts', 'photos'] as const
const LAST_WORDS = ['velmo-last-drafts', 'writes'] as const

it('has the text and the photos of a chat again after the browser was killed', async () => {
  let page = await start()
  await page.evaluate(() => {
    window.drafts.writeDraft('c', 'Almost')
    window.drafts.writeDraft('sent', 'This went out')
  })
  // From now on the disk takes nothing for a minute.
  await page.waitForTimeout(8000)
  await page.evaluate(() => {
    window.drafts.writeDraft('c', 'Almost sent')
    window.drafts.writeDraft('sent', '')
    // A blob address dies with its browser, so the pictures can return only if their bytes were
    // stored.
    const photo = (text: string) => ({ uri: URL.createObjectURL(new Blob([text])), width: 4, height: 3 })
    window.drafts.writeAlbumDraft('c', ['one', 'two', 'three'].map(photo))
  })
  // 16 seconds stay well within the minute named above, so the kill comes while the newest text
  // has not reached the disk by the usual way.
  await page.waitForTimeout(16_000)
  browser.kill()

  page = await start()
  // And once more, before the disk has what came back.
  await expect.poll(() => page.evaluate(() => window.drafts.draftOf('c').text)).toBe('Almost sent')
  // Half a second after the return the browser is killed again: what was restored must not be lost
  // by having been read once.
  await page.waitForTimeout(500)
  browser.kill()

  page = await start()
  const found = await page.evaluate(async () => {
    const album = await window.drafts.loadAlbumDraft('c')
    const photos = await Promise.all(album.map(async ({ uri }) => (await fetch(uri)).text()))
    return { ...window.drafts.draftOf('c'), album: photos }
  })
  // The number of photos comes from the draft itself, the words from reading each picture, so
  // order and content are checked along with the count.
  expect(found).toEqual({ text: 'Almost sent', photos: 3, album: ['one', 'two', 'three'] })

  // The old text of this chat was on disk before it was emptied, and it must not come back.
  expect(await page.evaluate(() => window.drafts.draftOf('sent').text)).toBe('')

  expect(await page.evaluate(inDatabase, PHOTOS)).toBe(3)
  // Emptying an album has to remove its pictures from the database as well, not just the reference
  // to them.
  await page.evaluate(() => window.drafts.writeAlbumDraft('c', []))
  await expect.poll(() => page.evaluate(inDatabase, PHOTOS)).toBe(0)
  // Checked first, so that the 0 after forgetting means something was really removed.
  expect(await page.evaluate(inDatabase, LAST_WORDS)).toBeGreaterThan(0)
  await page.evaluate(() => window.drafts.forgetDrafts())
  await expect.poll(() => page.evaluate(inDatabase, LAST_WORDS)).toBe(0)
})

it('has the words typed last after a reload, and none that were sent', async () => {
  const page = await start()
  /** Reloads before anything but the page's own storage can have taken the text. */
  async function typeAndReload(text: string) {
    // Listening begins before the reload, which might otherwise be over too soon to be noticed.
    const loaded = page.waitForEvent('load')
    await page.evaluate(text => {
      window.drafts.writeDraft('c', text)
      // The timeout lets evaluate return first; a reload in the middle of it would tear down its
      // context and make it fail.
      setTimeout(() => location.reload())
    }, text)
    await loaded
    await page.waitForFunction(() => window.drafts)
    // The database has been asked by then.
    await page.evaluate(() => window.drafts.loadAlbumDraft('c'))
    return page.evaluate(() => window.drafts.draftOf('c').text)
  }
  await page.evaluate(() => window.drafts.writeDraft('c', 'Hello'))
  // Gives 'Hello' time to be stored, so the next step has an older text that could wrongly win.
  await page.waitForTimeout(1000)
  expect(await typeAndReload('Hello world')).toBe('Hello world')
  // An emptied draft counts as a last word too: 'Hello world' from the step before must stay away.
  expect(await typeAndReload('')).toBe('')
})
