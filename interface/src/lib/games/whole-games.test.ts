/*
 * Plays random games from the opening to a result, using the same functions for moves and results
 * that the games export. playOut freezes every state before handing it on; modules run in strict
 * mode, so a rule that writes to its input throws and fails the test. Every move is drawn by pick
 * from the moves that the rules allow.
 */
import { expect, it } from 'vitest'
import { checkersApply, checkersInitial, checkersMoves, checkersResult } from './checkers'
import { chessInitial, chessMove, chessPieces, chessResult, chessTargets } from './chess'
import { canAttack, canDefend, durakActor, durakApply, durakNew, durakPublic } from './durak'
import { FOUR_COLS, fourCanMove, fourInitial, fourMove, fourResult } from './four'
import type { DurakAction, DurakState, GameResult } from './records'
import { tttCanMove, tttInitial, tttMove, tttResult } from './ttt'

const GAMES = 20
const MOST_MOVES = 10_000

const upTo = (count: number) => Array.from({ length: count }, (_, index) => index)

/**
 * Freezes nested objects and arrays too, as Object.freeze alone would leave the cells or hands
 * inside a state writable. Returns the same value, not a copy.
 */
function freeze<T>(value: T): T {
  if (value && typeof value === 'object') for (const part of Object.values(Object.freeze(value))) freeze(part)
  return value
}

const pick = <T>(choices: T[]): T => {
  // An empty list means that the rules call the game unfinished yet offer no move, which must fail
  // here and not as an undefined move later.
  expect(choices).not.toEqual([])
  return choices[Math.floor(Math.random() * choices.length)]!
}

function playOut<State>(state: State, resultOf: (state: State) => GameResult, next: (state: State) => State) {
  // Compared before it is raised, so 10,000 moves pass and the next one fails; this stops a game
  // that would never end.
  let moves = 0
  for (let at = freeze(state); resultOf(at) === null; at = freeze(next(at)))
    expect(moves++).toBeLessThan(MOST_MOVES)
}

function durakActions(state: DurakState): DurakAction[] {
  const [seat, view] = [durakActor(state), durakPublic(state)]
  const hand = state.hands[seat]
  // Taking is on offer throughout this phase, so the defender has a choice even when no card in
  // hand beats anything.
  if (state.phase === 'defend')
    return [
      { type: 'take' },
      ...hand.flatMap(card =>
        upTo(state.table.length).flatMap((index): DurakAction[] =>
          canDefend(view, hand, index, card) ? [{ type: 'defend', index, card }] : [],
        ),
      ),
    ]
  const attacks = hand
    .filter(card => canAttack(view, hand, card))
    .map((card): DurakAction => ({ type: 'attack', card }))
  // With an empty table there is no bout to close, so the attacker has to play a card.
  return state.table.length ? [...attacks, { type: 'done' }] : attacks
}

function cardsOf({ deck, hands, table, discard }: DurakState): number {
  // A beaten pair holds two cards, an open one a single card.
  const onTable = table.reduce((sum, { d }) => sum + (d ? 2 : 1), 0)
  return deck.length + hands[0].length + hands[1].length + onTable + discard
}

const games: Record<string, () => void> = {
  'tic-tac-toe': () =>
    playOut(tttInitial(), tttResult, state =>
      tttMove(state, pick(upTo(9).filter(cell => tttCanMove(state, cell)))),
    ),
  'four in a row': () =>
    playOut(fourInitial(), fourResult, state =>
      fourMove(state, pick(upTo(FOUR_COLS).filter(column => fourCanMove(state, column)))),
    ),
  draughts: () =>
    playOut(checkersInitial(), checkersResult, state => checkersApply(state, pick(checkersMoves(state)))),
  durak: () =>
    playOut(
      durakNew(Math.random),
      state => state.result,
      state => {
        const next = durakApply(state, durakActor(state), pick(durakActions(state)))
        // Four suits of nine ranks: after each action the deck, hands, table and discard together
        // must still hold all 36, so none is lost or doubled.
        expect(cardsOf(next)).toBe(36)
        return next
      },
    ),
  chess: () =>
    playOut(chessInitial(), chessResult, state => {
      // Squares whose piece can't move are dropped first, since pick fails on an empty list of
      // targets.
      const movers = Object.keys(chessPieces(state)).filter(from => chessTargets(state, from).length)
      const from = pick(movers)
      return chessMove(state, from, pick(chessTargets(state, from)))
    }),
}

it.each(Object.entries(games))('random games of %s end and change no record', (name, play) => {
  for (let game = 0; game < (name === 'chess' ? 1 : GAMES); game++) play()
})
