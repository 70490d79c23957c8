/*
 * Plays games through the local API against its automatic opponent. Fake timers stand in for the
 * pauses before the opponent's replies, so a test moves the clock forward instead of waiting. The
 * board games pick one's own moves with the same bots the opponent uses, while durak tries actions
 * until one is accepted. Along the way the tests check versions, turns and the codes of refused
 * calls.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { checkersApply, checkersBot, checkersResult } from '@/lib/games/checkers'
import { chessBot, chessMove, chessResult } from '@/lib/games/chess'
import { durakActor, durakDefender } from '@/lib/games/durak'
import { fourBot, fourMove, fourResult } from '@/lib/games/four'
import { initialState } from '@/lib/games/initial'
import type { Card, DurakAction, DurakPublic, GameResult } from '@/lib/games/records'
import { tttBot, tttInitial, tttMove, tttResult } from '@/lib/games/ttt'
import type { BoardState, GameSession, SessionGame } from '@/lib/messenger/areas/games'
import { createLocalApi } from './api'

const me = { id: 'demo-user', velmoId: 'demo', displayName: 'Me', avatarColor: '#2E9C6B' }
const kept = new Map<string, string>()

// A fresh in-memory `localStorage` for each test, so nothing saved by one reaches the next. The
// fake clock must be in place before the API sets its timers.
beforeEach(() => {
  kept.clear()
  vi.useFakeTimers()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, text: string) => kept.set(key, text),
    removeItem: (key: string) => kept.delete(key),
  })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

async function dm() {
  const api = createLocalApi(me)
  const all = await api.listConversations()
  return { api, chat: all.find(({ kind, peerId }) => kind === 'dm' && peerId !== me.id)! }
}

// biome-ignore lint/suspicious/noExplicitAny: each game's own rules take its own state
type Rules = { move: (state: any) => BoardState; result: (state: any) => GameResult }
/**
 * One step of each game for seat 0: the bot picks the move, the game's rules apply it, and
 * `result` tells from the new state whether that ended it.
 */
const rules: Record<string, Rules> = {
  ttt: { move: state => tttMove(state, tttBot(state)!), result: tttResult },
  four: { move: state => fourMove(state, fourBot(state)!), result: fourResult },
  checkers: { move: state => checkersApply(state, checkersBot(state)), result: checkersResult },
  chess: { move: state => chessMove(state, ...chessBot(state)), result: chessResult },
}

it.each(['ttt', 'four', 'checkers', 'chess'] as SessionGame[])('plays %s to its end', async kind => {
  const { api, chat } = await dm()
  const id = await api.startGame(chat.id, kind, initialState(kind))
  let game = (await api.getGame(id))!
  expect(game).toMatchObject({ status: 'active', mySeat: 0, turn: 0, names: ['', chat.title] })
  // Collects the version of each announced change, to be compared with an unbroken count at the
  // end.
  const versions: number[] = []
  api.watchGame(id, seen => versions.push(seen.version))
  while (game.status !== 'finished') {
    const { move, result } = rules[kind]!
    const next = move(game.state)
    await api.moveGame(id, game.version, next, result(next))
    // A move that ends the game leaves `turn` null, so this is tried only while the other is due.
    // The version passed is the current one, which means the refusal comes from the turn and not
    // from a stale version.
    if ((await api.getGame(id))!.turn === 1)
      await expect(api.moveGame(id, game.version + 1, game.state as BoardState, null)).rejects.toThrow(
        'VE051',
      )
    // As long as the opponent's pause between moves, so its reply has been made when the game is
    // read again.
    await vi.advanceTimersByTimeAsync(900)
    game = (await api.getGame(id)) as GameSession
  }
  expect(game).toMatchObject({ endedBy: 'rules', turn: null, result: expect.any(String) })
  // A game that ended at version 3 must have announced 1, 2 and 3: nothing skipped, nothing sent
  // twice.
  expect(versions).toEqual(Array.from({ length: game.version }, (_, at) => at + 1))
  // The version is right here; the finished status alone refuses the move.
  await expect(api.moveGame(id, game.version, game.state as BoardState, null)).rejects.toThrow('VE052')
})

it('plays durak to its end', async () => {
  const { api, chat } = await dm()
  const id = await api.startGame(chat.id, 'durak')
  /** Whatever is allowed first, by trying. */
  const ways = (pub: DurakPublic, hand: Card[]): DurakAction[] =>
    durakDefender(pub) === 0
      ? [
          ...hand.flatMap(card => pub.table.map((_, index) => ({ type: 'defend', index, card }) as const)),
          { type: 'take' },
        ]
      : [...hand.map(card => ({ type: 'attack', card }) as const), { type: 'done' }]
  // The bound turns a game that never ends into a failed expectation below instead of a hang.
  for (let steps = 0; steps < 2000; steps++) {
    const game = (await api.getGame(id))!
    if (game.status === 'finished') break
    // The opponent may open the game, so the step covers the longer pause before a first move.
    if (durakActor(game.state as DurakPublic) === 1) {
      await vi.advanceTimersByTimeAsync(1200)
      continue
    }
    const { cards, version } = await api.durakHand(id)
    for (const action of ways(game.state as DurakPublic, cards)) {
      // A refused action must fail with this code and leaves `answer` undefined, so the loop tries
      // the next one. The version stays valid because a refusal changes nothing.
      const answer = await api.durakAct(id, version, action).catch(error => {
        expect(error.message).toBe('VE051')
      })
      if (answer) break
    }
  }
  expect(await api.getGame(id)).toMatchObject({ status: 'finished', endedBy: 'rules' })
})

it('refuses channels, and ends when one gives up', async () => {
  const { api, chat } = await dm()
  const channel = (await api.listConversations()).find(({ kind }) => kind === 'channel')!
  await expect(api.startGame(channel.id, 'ttt', tttInitial())).rejects.toThrow('VE050')
  const id = await api.startGame(chat.id, 'ttt', tttInitial())
  await api.resignGame(id)
  // Giving up again is ignored, so the version stays at 1.
  await api.resignGame(id)
  expect(await api.getGame(id)).toMatchObject({ result: 'b', endedBy: 'resign', version: 1 })
})
