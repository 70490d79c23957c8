import type { Page } from 'playwright-core'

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
