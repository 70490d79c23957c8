import type { Page } from 'playwright-core'

const FRAMES = 24

/** Until nothing in the page moves or changes any more: what was opened is there, and what was closed gone. */
export const calm = (page: Page) =>
  page.evaluate(
    frames =>
      new Promise<void>(done => {
        let left = frames
        const changes = new MutationObserver(() => {
          left = frames
        })
        changes.observe(document, { subtree: true, childList: true, attributes: true, characterData: true })
        const look = () => {
          const moves = document
            .getAnimations()
            .some(
              ({ playState, effect }) =>
                playState === 'running' &&
                effect?.getComputedTiming().iterations !== Number.POSITIVE_INFINITY,
            )
          left = moves ? frames : left - 1
          if (left > 0) return requestAnimationFrame(look)
          changes.disconnect()
          done()
        }
        look()
      }),
    FRAMES,
  )
