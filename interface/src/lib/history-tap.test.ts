/*
 * Plays presses through begin, moves and end to see which count as a tap, then checks what a tap
 * closes.
 */
import { expect, it } from 'vitest'
import { historyTapActs, tapBegin, tapEnds, tapMove } from './history-tap'

type Step = [touches: number, x: number, y: number]

// The slop of 10 is included: a move to 106, 108 is hypot(6, 8) = 10 away and passes, 11 does not.
// A broken tap stays broken, even if the finger returns to 100, 100.
it.each<[string, number, Step[], Step, boolean]>([
  ['a press that ends where it began', 1, [], [0, 100, 100], true],
  ['one that trembles', 1, [[1, 106, 108]], [0, 100, 110], true],
  ['one that moves', 1, [[1, 100, 111]], [0, 100, 100], false],
  ['one that ends elsewhere', 1, [], [0, 111, 100], false],
  ['two fingers', 2, [], [0, 100, 100], false],
  ['a second finger on the way', 1, [[2, 100, 100]], [0, 100, 100], false],
  ['a place that is none', 1, [[1, Number.NaN, 100]], [0, 100, 100], false],
])('%s', (_, touches, moves, end, expected) => {
  const tap = moves.reduce(
    (tap, move) => tapMove(tap, ...move),
    tapBegin(touches, 100, 100, 0) as ReturnType<typeof tapMove>,
  )
  expect(tapEnds(tap, ...end)).toBe(expected)
})

it('closes nothing when a control in the list took the press', () => {
  const open = { web: true, keyboardShown: true, panelShown: true, startedAt: 100 }
  // The control's press must be strictly older than the tap: 99 is before 100, an equal time is
  // not. On the web the keyboard is left alone either way.
  expect(historyTapActs({ ...open, keptAt: 99 })).toEqual({ keyboard: false, panel: true })
  expect(historyTapActs({ ...open, keptAt: 100 })).toEqual({ keyboard: false, panel: false })
})
