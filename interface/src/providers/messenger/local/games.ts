/*
 * Runs games in memory between `ME` in seat 0 and an automatic opponent in seat 1. One's own move
 * is checked for version and turn, then goes through `advance`, which stores the new state, tells
 * the watchers and sets a timer if seat 1 is due. The timer picks the reply and goes through
 * `advance` again, so the two sides alternate until a result or a resignation sets `turn` to null.
 * Durak takes the same path, but keeps its full deal beside the public state.
 */
import { createEmitter } from '@/lib/emitter'
import { checkersApply, checkersBot, checkersResult } from '@/lib/games/checkers'
import { chessBot, chessMove, chessResult } from '@/lib/games/chess'
import { durakActor, durakApply, durakBot, durakNew, durakPublic } from '@/lib/games/durak'
import { fourBot, fourMove, fourResult } from '@/lib/games/four'
import type { DurakState, GameResult, Seat } from '@/lib/games/records'
import { tttBot, tttMove, tttResult } from '@/lib/games/ttt'
import type { BoardState, GameSession, GameStates, GamesApi } from '@/lib/messenger/areas/games'
import { ME } from './core/records'
import { type DemoServices, letters } from './core/services'

const FIRST_MOVE_MS = 1200
const MOVE_MS = 900
/** Whom one plays in the chat with oneself. */
const BOT = 'demo-bot'

/** `deal`: all cards of a durak game, which nobody is shown. */
type DemoGame = GameSession & { deal?: DurakState }

type Answer = { state: BoardState; result: GameResult }
type BoardKind = Exclude<keyof GameStates, 'durak'>

/**
 * How seat 1 replies on each board: the bot chooses from the current state, the rules apply it,
 * and the result is judged on the state after the move.
 */
const answers: { [Kind in BoardKind]: (state: GameStates[Kind]) => Answer } = {
  ttt(before) {
    const state = tttMove(before, tttBot(before)!)
    return { state, result: tttResult(state) }
  },
  four(before) {
    const state = fourMove(before, fourBot(before)!)
    return { state, result: fourResult(state) }
  },
  checkers(before) {
    const state = checkersApply(before, checkersBot(before))
    return { state, result: checkersResult(state) }
  },
  chess(before) {
    const state = chessMove(before, ...chessBot(before))
    return { state, result: chessResult(state) }
  },
}

/**
 * Leaves out `deal`, which holds the cards of both hands. Games handed to callers or watchers go
 * through here.
 */
const viewOf = ({ deal: _, ...game }: DemoGame): GameSession => ({ ...game })

/** The other person of the chat answers every move. */
export function games({ conversationOf, personOf, timers }: DemoServices) {
  const played = new Map<string, DemoGame>()
  const changed = createEmitter<DemoGame>()

  // Makes a new object instead of changing the old one, so a `game` held by a caller is outdated
  // afterwards. It is stored before the event, which lets a listener that reads the game find the
  // new version.
  function change(game: DemoGame, part: Partial<DemoGame>): DemoGame {
    const next = { ...game, ...part, version: game.version + 1 } as DemoGame
    played.set(next.id, next)
    changed.emit(next)
    return next
  }

  // A null result means the game goes on. Otherwise `turn` becomes null as well, which keeps
  // `letOtherMove` from setting another timer.
  function advance(game: DemoGame, state: BoardState, result: GameResult, next: Seat) {
    const over = result !== null
    letOtherMove(
      change(game, {
        state,
        result,
        status: over ? 'finished' : 'active',
        endedBy: over ? 'rules' : null,
        turn: over ? null : next,
      } as Partial<DemoGame>),
    )
  }

  // The new deal travels inside `game`, as `change` copies its fields along. `durakActor` decides
  // who is next, so the same seat may act several times in a row.
  const advanceDeal = (game: DemoGame, deal: DurakState) =>
    advance({ ...game, deal }, durakPublic(deal) as never, deal.result, durakActor(deal))

  // Does nothing unless seat 1 is due, so it can be called after every change.
  function letOtherMove({ id, turn }: DemoGame, ms = MOVE_MS) {
    if (turn !== 1) return
    timers.later(ms, () => {
      // The game is looked up again because it may have ended during the pause: after a
      // resignation `turn` is null and the reply is dropped.
      const game = played.get(id)
      if (game?.turn !== 1) return
      if (game.deal) return advanceDeal(game, durakApply(game.deal, 1, durakBot(game.deal, 1)))
      const { state, result } = answers[game.kind as BoardKind](game.state as never)
      advance(game, state, result, state.turn)
    })
  }

  /** Mine to change from this version on. */
  function gameToMove(id: string, version: number): DemoGame {
    const game = played.get(id)
    // An unknown or finished game is refused before the version is compared. A caller that last
    // saw version 4 can't act once the game is at 5.
    if (game?.status !== 'active') throw new Error('VE052')
    if (game.version !== version) throw new Error('VE051')
    return game
  }

  return {
    async startGame(conversationId, kind, state) {
      const conversation = conversationOf(conversationId)
      if (!conversation || conversation.kind === 'channel') throw new Error('VE050')
      const other = conversation.memberIds.find(id => id !== ME) ?? BOT
      // Only durak is dealt here, and its dealt cards decide who begins. The other games start
      // from the caller's state with seat 0.
      const deal = kind === 'durak' ? durakNew(Math.random) : undefined
      const game = {
        id: `game-${Date.now()}-${letters(4)}`,
        conversationId,
        kind,
        players: [ME, other],
        names: ['', personOf(other)?.displayName ?? 'Velmo'],
        state: deal ? durakPublic(deal) : state,
        turn: deal ? durakActor(deal) : 0,
        status: 'active',
        result: null,
        endedBy: null,
        version: 0,
        mySeat: 0,
        deal,
      } as DemoGame
      played.set(game.id, game)
      letOtherMove(game, FIRST_MOVE_MS)
      return game.id
    },
    async getGame(id) {
      const game = played.get(id)
      return game ? viewOf(game) : null
    },
    async joinGame() {},
    async moveGame(id, version, state, result) {
      const game = gameToMove(id, version)
      // The version may be right while the opponent is still due; that is refused with the same
      // code as a stale version.
      if (game.turn !== 0) throw new Error('VE051')
      advance(game, state, result, 1)
    },
    async resignGame(id) {
      const game = played.get(id)
      // Seat 1 wins. A finished game is left alone, so its result and version don't change.
      if (game && game.status !== 'finished')
        change(game, { status: 'finished', result: 'b', endedBy: 'resign', turn: null })
    },
    async durakAct(id, version, action) {
      const game = gameToMove(id, version)
      if (!game.deal) throw new Error('VE052')
      let deal: DurakState
      try {
        deal = durakApply(game.deal, 0, action)
      } catch {
        // Whatever the rules throw for an action reaches the caller as this one code, and the
        // stored game is still the old one.
        throw new Error('VE051')
      }
      advanceDeal(game, deal)
      // `advanceDeal` replaced the stored game, so the answer is read from there; `game` still has
      // the old version and turn.
      const now = played.get(id) as DemoGame & { kind: 'durak' }
      const { state, turn, status, result } = now
      return { hand: [...deal.hands[0]], version: now.version, state, turn, status, result }
    },
    async durakHand(id) {
      const game = played.get(id)
      // Unknown games give an empty hand and version -1, which no game has, since versions start
      // at 0.
      return { cards: [...(game?.deal?.hands[0] ?? [])], version: game?.version ?? -1 }
    },
    watchGame: (id, listener) =>
      changed.on(game => {
        if (game.id === id) listener(viewOf(game))
      }),
  } satisfies GamesApi
}
