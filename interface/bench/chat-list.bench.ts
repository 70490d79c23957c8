/*
 * Measures the chat list in two ways: how soon a reloaded app shows its stored chats, and how long
 * the list's own code works inside a page. The first uses the app with a scripted server, the
 * second a Vite server that hands the bench module to an otherwise empty page. They run one after
 * the other, so that neither slows the other down.
 */
import { fileURLToPath } from 'node:url'
import { createServer } from 'vite'
import { newPerson } from '../../tests/support/app'
import { closeScripted, openScripted } from '../../tests/support/scripted'

const configFile = fileURLToPath(new URL('../../vite.config.ts', import.meta.url))

/**
 * Sorts the given array in place. Of five values it takes the one at index 2.
 */
const median = (values: number[]) => values.sort((a, b) => a - b)[Math.floor(values.length / 2)]!

/** From the address being opened to the first chats on the screen, with a list of 300 stored. */
async function firstRows() {
  // All reloads share this context, and with it the storage that the first visit filled.
  const context = await newPerson()
  const page = await openScripted(
    server => {
      for (let i = 0; i < 300; i++) {
        const kind = (['dm', 'group', 'channel'] as const)[i % 3]
        server.addChat({ id: `c${i}`, members: ['demo-user', 'ann'], kind, title: `Chat ${i}` })
        server.write(`c${i}`, 'ann', `Hello from ${i}`)
      }
    },
    { path: '/chats', context },
  )
  // Without a stored list the reloads would measure a start from nothing.
  await page.waitForFunction(() => localStorage.getItem('velmo.cache.list'))
  // Runs anew in each document that is loaded from here on, before the page's own scripts. It
  // looks once a frame, and `performance.now()` counts from the start of that load.
  await context.addInitScript(() => {
    const look = () => {
      if (document.getElementById('root')?.textContent?.includes('Hello from'))
        window.shownAt = performance.now()
      else requestAnimationFrame(look)
    }
    requestAnimationFrame(look)
  })
  const times: number[] = []
  for (let run = 0; run < 5; run++) {
    await page.reload()
    await page.waitForFunction(() => window.shownAt)
    times.push(await page.evaluate(() => window.shownAt!))
  }
  await context.close()
  return median(times)
}

/** What can be measured only inside a page, with the browser's own storage. */
async function inPage() {
  const vite = await createServer({
    configFile,
    server: { port: 0, hmr: false, ws: false },
    logLevel: 'error',
  })
  await vite.listen()
  const context = await newPerson()
  const body = `<!doctype html><script type="module">
    import * as bench from '/bench/page/chat-list.ts'
    window.bench = bench
  </script>`
  // Answering under Vite's own address lets the page import `/bench/page/chat-list.ts` from that
  // server. The pattern matches only addresses that end in `/bench`, so the module itself still
  // comes from Vite.
  await context.route('**/bench', route => route.fulfill({ contentType: 'text/html', body }))
  const page = await context.newPage()
  await page.goto(`${vite.resolvedUrls!.local[0]}bench`)
  await page.waitForFunction(() => window.bench)
  const applied = await page.evaluate(() => window.bench!.applyAnswer())
  const longestTurn = await page.evaluate(() => window.bench!.storeChats())
  await context.close()
  await vite.close()
  return { applied, longestTurn }
}

export default async function measure() {
  const shown = await firstRows()
  const { applied, longestTurn } = await inPage()
  await closeScripted()
  return [
    { name: 'Start to the first of 300 stored chats', value: shown, unit: 'ms' },
    { name: 'Applying an answer of 1,000 chats, one of them changed', value: applied, unit: 'ms' },
    { name: 'Longest turn while 12 full chats are stored', value: longestTurn, unit: 'ms' },
  ]
}

declare global {
  interface Window {
    /** When the first chats stood on the screen. */
    shownAt?: number
    /**
     * Just a type: the page module is not loaded into Node by this.
     */
    bench?: typeof import('./page/chat-list')
  }
}
