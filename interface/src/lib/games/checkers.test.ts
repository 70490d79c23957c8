/*
 * Tests the moves, results and opponent of draughts. A second, slower move generator, written from
 * the rules, is compared with the real one through random games, and the number of move sequences
 * from the start is pinned. Boards with few pieces then fix single rules, with moves written as
 * the squares that a piece visits.
 */
import { describe, expect, it } from 'vitest'
import {
  type CheckersMove,
  checkersApply,
  checkersBot,
  checkersInitial,
  checkersMoves,
  checkersResult,
} from './checkers'
import type { CheckersState } from './records'

/**
 * Squares are numbered row by row, `y * 8 + x`: 35 is column 3 of row 4. Side 0 plays `w` and `W`
 * towards row 0, side 1 plays `b` and `B` towards row 7.
 */
const place = (pieces: Record<number, string>, turn: 0 | 1 = 0): CheckersState => ({
  board: Array.from({ length: 64 }, (_, square) => pieces[square] ?? '.').join(''),
  turn,
  quiet: 0,
})

const paths = (state: CheckersState) => checkersMoves(state).map(move => move.path.join('-'))

/**
 * Counts from 1, so `line(3)` is 1, 2, 3. `line(0)` is empty, and `every` on it holds: a
 * neighbouring victim needs no free squares before it.
 */
const line = (length: number) => Array.from({ length }, (_, step) => step + 1)

/**
 * The rules anew, by walking the squares: first every chain of jumps, stopped anywhere, then those are
 * dropped that could have taken more after the same jumps.
 */
function plainMoves({ board, turn }: CheckersState): string[] {
  const [mine, theirs, ahead, far] =
    turn === 0 ? (['wW', 'bB', -1, 0] as const) : (['bB', 'wW', 1, 7] as const)
  // The mark for squares off the board is neither a piece nor empty, so steps and jumps both end
  // at the edge.
  const at = (x: number, y: number) => (x < 0 || y < 0 || x > 7 || y > 7 ? '#' : board[y * 8 + x]!)
  const ways = [
    [-1, -1],
    [1, -1],
    [-1, 1],
    [1, 1],
  ] as const
  const chains: { path: number[]; taken: number[] }[] = []
  const quiet: string[] = []
  for (let start = 0; start < 64; start++) {
    if (!mine.includes(board[start]!)) continue
    // The moving piece has left its first square, so it may pass or land there, though the board
    // still shows it.
    const free = (x: number, y: number) => at(x, y) === '.' || y * 8 + x === start
    const jump = (x: number, y: number, king: boolean, path: number[], taken: number[]) => {
      if (taken.length) chains.push({ path, taken })
      for (const [dx, dy] of ways)
        for (const near of king ? line(7) : [1]) {
          const [vx, vy] = [x + dx * near, y + dy * near]
          const victim = vy * 8 + vx
          // Captured pieces stay on the board until the move ends. They cannot be taken twice, and
          // `free` still finds them in the way.
          if (!theirs.includes(at(vx, vy)) || taken.includes(victim)) continue
          if (!line(near - 1).every(step => free(x + dx * step, y + dy * step))) continue
          for (const beyond of king ? line(7) : [1]) {
            if (!line(beyond).every(step => free(vx + dx * step, vy + dy * step))) continue
            const [lx, ly] = [vx + dx * beyond, vy + dy * beyond]
            // A man that lands on the far row goes on capturing as a king within the same move.
            jump(lx, ly, king || ly === far, [...path, ly * 8 + lx], [...taken, victim])
          }
        }
    }
    const [x, y, king] = [start % 8, Math.floor(start / 8), 'WB'.includes(board[start]!)]
    jump(x, y, king, [start], [])
    for (const [dx, dy] of ways)
      for (const steps of king ? line(7) : dy === ahead ? [1] : [])
        if (line(steps).every(step => at(x + dx * step, y + dy * step) === '.'))
          quiet.push(`${start}-${start + steps * (dy * 8 + dx)}`)
  }
  // The last square is left out of the comparison, since a king may choose where it lands. With a
  // king on 56 and victims on 42 and 19, 56-35 falls away because 56-28-10 takes 42 first and then
  // 19 as well.
  const whole = chains.filter(
    ({ path, taken }) =>
      !chains.some(
        more =>
          more.taken.length > taken.length &&
          path.slice(0, -1).every((square, index) => more.path[index] === square) &&
          taken.every((victim, index) => more.taken[index] === victim),
      ),
  )
  // Quiet moves count only where nothing can be taken.
  return (whole.length ? whole.map(({ path }) => path.join('-')) : quiet).sort()
}

/**
 * Needs a depth of at least 1. The last level is counted without being played, and a position
 * without moves adds nothing.
 */
function sequences(state: CheckersState, depth: number): number {
  const moves = checkersMoves(state)
  return depth === 1
    ? moves.length
    : moves.reduce((sum, move) => sum + sequences(checkersApply(state, move), depth - 1), 0)
}

describe('draughts', () => {
  it('agrees with a plain reading of the rules throughout games', () => {
    for (let game = 0; game < 10; game++)
      for (let state = checkersInitial(); checkersResult(state) === null; ) {
        // The games are random, so the position is put into the message of a failure to make it
        // repeatable.
        expect(paths(state).sort(), JSON.stringify(state)).toEqual(plainMoves(state))
        const moves = checkersMoves(state)
        state = checkersApply(state, moves[Math.floor(Math.random() * moves.length)]!)
      }
  })

  it('counts the move sequences from the start', () => {
    expect(line(5).map(depth => sequences(checkersInitial(), depth))).toEqual([7, 49, 302, 1469, 7482])
  })

  // `paths` doesn't sort, so these lists fix the order of the moves too.
  it.each([
    ['a man captures backwards but never steps back', place({ 35: 'w', 44: 'b' }), ['35-53']],
    ['a king must land where it can go on', place({ 56: 'W', 42: 'b', 19: 'b' }), ['56-28-10', '56-28-1']],
    ['any capture will do', place({ 19: 'w', 10: 'b', 28: 'b' }), ['19-1', '19-37']],
    [
      'a captured piece still bars the way',
      place({ 0: 'W', 9: 'b', 27: 'b', 45: 'b', 63: 'b' }),
      ['0-18-36-54'],
    ],
    ['a blocked side has no moves', place({ 56: 'w', 49: 'b', 42: 'b' }), []],
  ])('%s', (_, state, expected) => expect(paths(state)).toEqual(expected))

  it('crowns a man amid its capture, and counts the quiet moves of kings', () => {
    const state = place({ 17: 'w', 10: 'b', 12: 'b', 30: 'b', 39: 'b' })
    // The man is crowned on 3 and takes 12 as a king. It must stop on 21, because 39 stands right
    // behind 30.
    expect(checkersMoves(state)).toEqual([{ path: [17, 3, 21], captured: [10, 12], promotes: true }])
    const after = checkersApply({ ...state, quiet: 7 }, { path: [17, 3, 21] })
    expect(after).toEqual({ ...place({ 21: 'W', 30: 'b', 39: 'b' }, 1), quiet: 0, last: [17, 3, 21] })
    const king = { ...place({ 56: 'W', 1: 'b' }), quiet: 29 }
    expect(checkersResult(king)).toBeNull()
    // The king's step raises the quiet moves from 29 to 30, which is a draw.
    expect(checkersResult(checkersApply(king, { path: [56, 49] }))).toBe('draw')
  })

  it('ends for the side that cannot move', () => {
    expect(checkersResult(place({ 1: 'b' }))).toBe('b')
    expect(checkersResult(place({ 1: 'w' }, 1))).toBe('a')
    // The draw comes before the loss of a side that has no moves.
    expect(checkersResult({ ...place({ 1: 'b' }), quiet: 30 })).toBe('draw')
  })

  it('refuses a step beside a capture, and half a capture', () => {
    const state = place({ 56: 'W', 42: 'b', 19: 'b', 60: 'w' })
    // In turn: a quiet step while a capture is due, a capture broken off, two landing squares of
    // one jump taken as separate steps, and no path at all.
    for (const path of [[60, 51], [56, 28], [56, 28, 10, 1], []])
      expect(() => checkersApply(state, { path })).toThrow(/^bad move$/)
  })

  it('the opponent takes as much as it can', () => {
    const state = place({ 56: 'W', 42: 'b', 19: 'b', 15: 'w', 22: 'b' })
    const taken = (move: CheckersMove) => move.captured.length
    expect(new Set(checkersMoves(state).map(taken))).toEqual(new Set([1, 2]))
    // A single call could find the larger capture by luck.
    for (let game = 0; game < 20; game++) expect(taken(checkersBot(state))).toBe(2)
  })
})
