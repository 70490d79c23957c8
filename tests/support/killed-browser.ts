import { type ChildProcess, spawn } from 'node:child_process'
import { type BrowserContext, chromium } from 'playwright-core'
import { findChromium } from '../../scripts/ensure.mjs'

/** A browser that can end as it does when the power goes, and be started again on what the disk has by then. */
export function mortalBrowser(profile: string) {
  let browser: ChildProcess | undefined

  function kill() {
    // With all its processes.
    if (browser?.pid) process.kill(-browser.pid, 'SIGKILL')
    browser = undefined
  }

  async function start(): Promise<BrowserContext> {
    const options = [
      '--headless=new',
      '--no-sandbox',
      '--remote-debugging-port=0',
      `--user-data-dir=${profile}`,
    ]
    const started = spawn(findChromium(), options, { detached: true, stdio: ['ignore', 'ignore', 'pipe'] })
    browser = started
    const address = await new Promise<string>(done => {
      let said = ''
      started.stderr.on('data', (text: Buffer) => {
        said += text
        const found = /ws:\/\/\S+/.exec(said)
        if (found) done(found[0])
      })
    })
    const [context] = (await chromium.connectOverCDP(address)).contexts()
    return context!
  }

  return { start, kill }
}
