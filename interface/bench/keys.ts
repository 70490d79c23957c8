import type { Page } from 'playwright-core'

declare global {
  interface Window {
    /** For each key: how long until its letter stood on the screen. */
    keyTimes: number[]
  }
}

/** Types a text, a letter each `delay` ms, and answers how long each took to stand there, the quickest first. */
export async function timeKeys(page: Page, text: string, delay = 20): Promise<number[]> {
  await page.evaluate(() => {
    window.keyTimes = []
    addEventListener('keydown', ({ timeStamp }) =>
      requestAnimationFrame(() => {
        const { port1, port2 } = new MessageChannel()
        port1.onmessage = () => window.keyTimes.push(performance.now() - timeStamp)
        port2.postMessage(null)
      }),
    )
  })
  await page.keyboard.type(text, { delay })
  return (await page.evaluate(() => window.keyTimes)).sort((a, b) => a - b)
}
