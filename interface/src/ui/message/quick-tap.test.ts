/*
 * Checks the two pure functions behind quick reactions, with no hook or page. Tap sequences run
 * through `quickTap`, and sets of reactions through `quickReactionMove` with a limit of 3.
 */
import { expect, it } from 'vitest'
import type { Reaction } from '@/lib/messenger/records/message'
import { quickReactionMove, quickTap, type Tap } from './quick-tap'

/**
 * The distance to such a place is NaN, and `NaN > 24` is false, so time alone decides.
 */
const nowhere = Number.NaN

/** Which of these taps end a double tap. */
function doubles(...taps: [at: number, x: number][]) {
  // Carries what one call keeps into the next, as the press handler does with its ref.
  let kept: Tap | undefined
  return taps.map(([at, x]) => {
    const { double, next } = quickTap(kept, { at, x, y: 0 })
    kept = next
    return double
  })
}

it('pairs taps that are close in time and place', () => {
  expect(doubles([0, 0], [300, 24])).toEqual([false, true])
  expect(doubles([0, 0], [301, 0])).toEqual([false, false])
  // The second tap lands 25 away, one too far, but is itself kept, so the third pairs with it.
  expect(doubles([0, 0], [10, 25], [20, 25])).toEqual([false, false, true])
  // A double keeps nothing, so the third tap starts a new pair.
  expect(doubles([0, 0], [10, 0], [20, 0], [30, 0])).toEqual([false, true, false, true])
  expect(doubles([0, nowhere], [300, 500])).toEqual([false, true])
})

const mine = (emoji: string, sticker: string | null = null): Reaction => ({
  emoji,
  sticker,
  count: 1,
  mine: true,
})

// Taking away needs my own 👍 without a sticker. My 👍 with one gives 'put' even at the limit, since
// that emoji is already among mine.
it.each<[string, Reaction[], string]>([
  ['nobody’s', [], 'put'],
  ['somebody else’s', [{ ...mine('👍'), mine: false }], 'put'],
  ['mine', [mine('👍', 'cat'), mine('👍')], 'take'],
  ['mine with a sticker, and two more', [mine('👍', 'cat'), mine('🔥'), mine('🎉')], 'put'],
  ['three others of mine', [mine('❤️'), mine('🔥'), mine('🎉')], 'full'],
])('a quick reaction over %s', (_, reactions, move) =>
  expect(quickReactionMove(reactions, '👍', 3)).toBe(move),
)
