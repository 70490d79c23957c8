/*
 * Checks the tic-tac-toe rules and the choices of the computer opponent on boards written as nine
 * signs, "x" for seat 0 and "o" for seat 1.
 */
import { describe, expect, it } from 'vitest'
import type { TttState } from './records'
import { tttBot, tttInitial, tttLine, tttMove, tttResult } from './ttt'

const board = (drawn: string, turn: 0 | 1 = 0): TttState => ({
  cells: [...drawn].map(sign => (sign === 'x' ? 0 : sign === 'o' ? 1 : null)),
  turn,
})

describe('tic-tac-toe', () => {
  it('plays a game to its end and refuses what is not allowed', () => {
    const start = tttInitial()
    // Seat 0 gets 4, 2 and 6, seat 1 gets 0 and 1. The index and array that reduce also passes are
    // ignored by tttMove.
    const end = [4, 0, 2, 1, 6].reduce(tttMove, start)
    expect(end).toEqual({ ...board('oox.x.x..', 1), last: 6 })
    expect([tttLine(end), tttResult(end), tttResult(start)]).toEqual([[2, 4, 6], 'a', null])
    // In order: a game already won, a taken cell, and three indexes at which the array holds
    // undefined, not null.
    for (const [state, cell] of [
      [end, 8],
      [tttMove(start, 4), 4],
      [start, 9],
      [start, -1],
      [start, 0.5],
    ] as const)
      expect(() => tttMove(state, cell)).toThrow(/^bad move$/)
  })

  it.each([
    ['a full board with a line is a win', 'xoxoxoxox', 'a'],
    ['a full board without one is a draw', 'xoxxoxoxo', 'draw'],
  ])('%s', (_, drawn, result) => expect(tttResult(board(drawn))).toBe(result))

  it.each([
    ['wins rather than blocks', 'xx.oo....', 1, 5],
    ['blocks', 'xx..o....', 1, 2],
    ['takes the centre', 'x........', 1, 4],
    ['takes the lowest corner', 'x...o...x', 1, 2],
    ['takes what is left', 'xoxxooo.x', 0, 7],
    ['gives up on a full board', 'xoxxoxoxo', 1, undefined],
  ] as const)('the opponent %s', (_, drawn, turn, cell) => expect(tttBot(board(drawn, turn))).toBe(cell))
})
