/*
 * Exercises `createGameSession` under fake timers with a backend that the test answers by hand.
 * `open` builds a session on that backend, follows it and lets the first load finish, so a test
 * starts from a loaded game. From there a test changes `state.game` for what the next read finds,
 * calls `state.heard` for a live change, or fails an entry of `waiting` for a move under way, and
 * then looks at the session's store. The table at the end leaves the session out and gives
 * `readGameState` states that it must turn down.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { durakNew, durakPublic } from '@/lib/games/durak'
import { initialState } from '@/lib/games/initial'
import { readGameState } from '@/lib/games/read-state'
import type { Card, DurakPublic } from '@/lib/games/records'
import { tttInitial, tttMove } from '@/lib/games/ttt'
import type { MessengerApi } from '@/lib/messenger/api'
import type { GameSession, GamesApi, SessionGame } from '@/lib/messenger/areas/games'
import { createGameSession } from './session'

beforeEach(() => void vi.useFakeTimers())
// A session that a test never stops may still be polling; its timers belong to the fake clock and
// end with it.
afterEach(() => void vi.useRealTimers())

const record = (part: object = {}) =>
  ({
    id: 'g',
    conversationId: 'c',
    kind: 'ttt',
    players: ['a', 'b'],
    names: ['A', 'B'],
    state: tttInitial(),
    turn: 0,
    status: 'active',
    result: null,
    endedBy: null,
    version: 1,
    mySeat: 0,
    ...part,
  }) as GameSession

/** A backend whose answers come when the test says so. */
function backend(first: GameSession | null) {
  const state = { game: first, heard: null as ((game: GameSession) => void) | null, reads: 0 }
  const waiting: { done: (value?: never) => void; fail: (error: unknown) => void }[] = []
  // The promise hangs until a test pops its entry from `waiting` and settles it, so the shown
  // state can be checked while the request is under way.
  const slow = () => new Promise<never>((done, fail) => void waiting.push({ done: done as never, fail }))
  const api = {
    async getGame() {
      state.reads += 1
      return state.game
    },
    resignGame: vi.fn(async () => {}),
    moveGame: slow,
    durakAct: slow,
    durakHand: vi.fn(async () => ({ cards: ['6s'] as Card[], version: state.game!.version })),
    // `heard` is set only while a watch runs, so null in it proves that the session has ended its
    // watch.
    watchGame(_, listener) {
      state.heard = listener
      return () => {
        state.heard = null
      }
    },
  } satisfies Partial<GamesApi>
  return {
    state,
    waiting,
    api: api as unknown as MessengerApi,
    hands: api.durakHand,
    resigned: api.resignGame,
  }
}

async function open(first: GameSession | null, kind: SessionGame = 'ttt', polls = true) {
  const { api, ...rest } = backend(first)
  const session = createGameSession(api, 'g', kind)
  const stop = session.follow(polls)
  // Zero milliseconds move no poll forward, but they let the first `getGame` and, in durak, the
  // first hand arrive.
  await vi.advanceTimersByTimeAsync(0)
  return { ...rest, session, stop, game: () => session.now.get().game }
}

it('cancelling a game that somebody has joined meanwhile does nothing', async () => {
  const { state, session, resigned } = await open(record({ status: 'waiting' }))
  // The session still holds version 1, which waits. `resign('waiting')` reads again first, finds
  // an active game and stops there.
  state.game = record({ version: 2 })
  await session.resign('waiting')
  expect(resigned).not.toHaveBeenCalled()
  await session.resign('active')
  expect(resigned).toHaveBeenCalledOnce()
})

it('takes a refused move back, but never over something newer', async () => {
  const { state, waiting, session, game } = await open(record())
  const [mine, theirs] = [tttMove(tttInitial(), 0), tttMove(tttInitial(), 8)]

  const refused = session.move(mine, null)
  // Nothing was awaited since `move`, so the move is shown at once: version 1 becomes 2, and the
  // turn passes from seat 0 to seat 1.
  expect(game()).toMatchObject({ state: mine, version: 2, turn: 1 })
  waiting.pop()!.fail(new Error('VE051'))
  await expect(refused).rejects.toThrow('VE051')
  expect(game()).toMatchObject({ state: tttInitial(), version: 1, turn: 0 })

  // Another device of mine was quicker.
  const late = session.move(mine, null)
  state.game = record({ version: 2, state: theirs, turn: 1 })
  // Version 2 equals that of the move shown, which is enough to replace it. The move then no
  // longer counts as unconfirmed, so its refusal must not bring version 1 back.
  state.heard!(state.game)
  waiting.pop()!.fail(new Error('VE051'))
  await expect(late).rejects.toThrow('VE051')
  expect(game()).toMatchObject({ state: theirs, version: 2 })
})

it('keeps quiet about a move that arrived while its answer was lost', async () => {
  const { state, waiting, session, game } = await open(record())
  const state2 = tttMove(tttInitial(), 0)
  const moving = session.move(state2, null)
  state.game = record({ version: 2, state: state2, turn: 1 })
  state.heard!(state.game)
  // A network error says nothing about whether the move was stored. As version 2 has arrived
  // meanwhile, `move` resolves; with the move still unconfirmed it would reject.
  waiting.pop()!.fail(new TypeError('Failed to fetch'))
  await moving
  expect(game()).toMatchObject({ version: 2, state: state2 })
})

it('asks for the other’s move every 8 seconds, and for nothing while it is my turn or over', async () => {
  const { state, stop } = await open(record({ turn: 1 }))
  expect(state.reads).toBe(1)
  await vi.advanceTimersByTimeAsync(16_000)
  // One read on opening, then polls at 8 and 16 seconds. The poll at 24 seconds is the fourth and
  // brings my turn, which ends the polling; the watch goes on.
  expect(state.reads).toBe(3)
  state.game = record({ version: 2, turn: 0 })
  await vi.advanceTimersByTimeAsync(8_000)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(state.reads).toBe(4)
  expect(state.heard).not.toBeNull()
  state.heard!(record({ version: 3, turn: null, status: 'finished', result: 'a' }))
  expect(state.heard).toBeNull()
  stop()

  // Without `polls` a follower relies on live changes alone. Stopping ends the watch but leaves
  // the game in the store.
  const card = await open(record({ turn: 1 }), 'ttt', false)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(card.state.reads).toBe(1)
  card.stop()
  expect(card.state.heard).toBeNull()
  expect(card.game()).toBeTruthy()
})

it('shows no game whose state or kind is false', async () => {
  // The third state would do for chess, but the session was opened for ttt. Null rather than
  // undefined shows that the record was loaded and turned down.
  const false_ = [
    { state: {} },
    { state: Array(10_000).fill(1) },
    { kind: 'chess', state: initialState('chess') },
  ]
  for (const part of false_) expect((await open(record(part))).game()).toBeNull()
  // A waiting game has no state to read yet, so the opening position stands in for it.
  expect((await open(record({ status: 'waiting', state: {} }))).game()).toMatchObject({ state: tttInitial() })
  const calledOff = record({ kind: 'durak', status: 'finished', turn: null, state: {} })
  expect((await open(calledOff, 'durak')).game()).toEqual(calledOff)
})

it('puts a refused card back, and waits for the hand of the table that it shows', async () => {
  // A constant instead of chance makes the deal the same in each run; the overrides let seat 0
  // attack an empty table.
  const pub: DurakPublic = { ...durakPublic(durakNew(() => 0.5)), attacker: 0, phase: 'attack', table: [] }
  const durak = (version: number, part: object = {}) =>
    record({ kind: 'durak', state: { ...pub, ...part }, version })
  const { state, waiting, session, game, hands } = await open(durak(1), 'durak')
  const hand = () => session.now.get().hand
  expect(hand()).toEqual(['6s'])

  const refused = session.act({ type: 'attack', card: '6s' })
  expect(hand()).toEqual([])
  // The table of before, still on its way.
  state.heard!(durak(1))
  // The action awaits version 2, so the late record of version 1 is dropped, although the shown
  // table still carries version 1 itself.
  expect(game()!.state).toMatchObject({ table: [{ a: '6s', d: null }], phase: 'defend' })
  waiting.pop()!.fail(new Error('VE051'))
  await expect(refused).rejects.toThrow('VE051')
  expect([hand(), game()!.state, session.now.get().busy]).toEqual([['6s'], pub, false])

  // Opening made the first call. Calls two to four still answer for version 1, and the fifth is
  // the first that fits the table of version 2.
  hands.mockImplementation(async () => ({ cards: ['7s'], version: hands.mock.calls.length > 4 ? 2 : 1 }))
  state.game = durak(2)
  state.heard!(state.game)
  await vi.advanceTimersByTimeAsync(350)
  // Two answers with the 7s have come by now, both of the older version, so the old hand stays.
  // Further tries at 700 and 1050 ms bring the fitting one.
  expect(hand()).toEqual(['6s'])
  await vi.advanceTimersByTimeAsync(2000)
  expect([hand(), hands.mock.calls.length]).toEqual([['7s'], 5])
})

// In the second chess row Black is in check although White is to move. The third is the usual
// opening position, but its `turn` contradicts the side to move.
it.each([
  ['ttt', { cells: Array(9).fill(2), turn: 0 }],
  ['four', { cells: Array(9).fill(null), turn: 0 }],
  ['checkers', { board: 'w'.repeat(64), turn: 0, quiet: 0 }],
  ['chess', { fen: '8/8/8/8/8/8/8/8 w - - 0 1', turn: 0 }],
  ['chess', { fen: '4k3/4Q3/8/8/8/8/8/4K3 w - - 0 1', turn: 0 }],
  ['chess', { fen: 'rnbqkbnr/pppppppp/8/8/8/8/PPPPPPPP/RNBQKBNR w KQkq - 0 1', turn: 1 }],
  ['durak', { trump: '6x' }],
  ['pong', {}],
] as [SessionGame, object][])('takes no false state of %s', (kind, state) =>
  expect(readGameState(kind, state)).toBeNull(),
)
