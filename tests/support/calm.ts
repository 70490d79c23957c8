import type { Locator, Page } from 'playwright-core'

/** Until the page has drawn a while without moving or changing: what was opened is there, and what was closed gone. */
export const calm = (page: Page) =>
  page.evaluate(async () => {
    const FRAMES = 24
    // Something may move on for long, as a song does.
    const end = performance.now() + 10_000
    let left = FRAMES
    const changes = new MutationObserver(() => {
      left = FRAMES
    })
    changes.observe(document, { subtree: true, childList: true, attributes: true, characterData: true })
    while (left > 0 && performance.now() < end) {
      await new Promise(requestAnimationFrame)
      left -= 1
      for (const { playState, effect } of document.getAnimations())
        if (playState === 'running' && Number.isFinite(effect?.getComputedTiming().iterations)) left = FRAMES
    }
    changes.disconnect()
  })

/** Where it stands once it has come to rest: a sheet still rising is gone from where it was measured. */
export async function restingPlace(thing: Locator) {
  await thing.evaluate(async element => {
    const FRAMES = 5
    const rises = () =>
      document.getAnimations().some(({ playState, effect }) => {
        const { target } = effect as KeyframeEffect
        const ends = Number.isFinite(effect?.getComputedTiming().iterations)
        return playState === 'running' && ends && target?.contains(element)
      })
    const where = () => {
      const { x, y, width, height } = element.getBoundingClientRect()
      return [x, y, width, height].join()
    }
    for (let still = 0, known = ''; still < FRAMES; still++) {
      if (rises() || where() !== known) still = 0
      known = where()
      await new Promise(requestAnimationFrame)
    }
  })
  return (await thing.boundingBox())!
}
