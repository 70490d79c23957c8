import type { BrowserContext, Page } from 'playwright-core'

declare global {
  interface Window {
    /** What has played, also outside the page's elements. */
    media: Set<HTMLMediaElement>
    /** How many sounded at once, at most. */
    most: number
    log: string[]
  }
}

/** Notes what every sound and film does. Call it before the page opens. */
export const listenTo = (context: BrowserContext) =>
  context.addInitScript(() => {
    window.media = new Set()
    window.most = 0
    window.log = []
    const { play } = HTMLMediaElement.prototype
    HTMLMediaElement.prototype.play = function () {
      if (!window.media.has(this))
        for (const type of ['loadstart', 'pause', 'ended', 'error'])
          this.addEventListener(type, () => window.log.push(`${this.localName} ${type}`))
      window.media.add(this)
      return play.call(this)
    }
    setInterval(() => {
      const sounding = [...window.media].filter(each => !each.paused && !each.ended)
      window.most = Math.max(window.most, sounding.length)
    }, 5)
  })

/** By how many seconds what sounds is behind the page's clock; it stays the same for as long as nothing breaks. */
export const lagOf = (page: Page) =>
  page.evaluate(() => {
    const sounding = [...window.media].find(each => !each.paused)
    return sounding ? performance.now() / 1000 - sounding.currentTime : Number.NaN
  })

/** The seconds at which something sounds right now; null: silence. */
export const heardAt = (page: Page) =>
  page.evaluate(() => [...window.media].find(each => !each.paused)?.currentTime ?? null)
