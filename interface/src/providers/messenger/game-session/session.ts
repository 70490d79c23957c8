import { isNetworkError } from '@/lib/errors/errors'
import { durakActor } from '@/lib/games/durak'
import { initialState, neverBegan } from '@/lib/games/initial'
import { previewDurak } from '@/lib/games/preview-durak'
import { readGameState } from '@/lib/games/read-state'
import type { Card, DurakAction, GameResult } from '@/lib/games/records'
import { other } from '@/lib/games/seats'
import { haptics } from '@/lib/haptics'
import { watchHere } from '@/lib/here'
import type { MessengerApi } from '@/lib/messenger/api'
import type { BoardState, GameSession, SessionGame } from '@/lib/messenger/areas/games'
import { isPlain } from '@/lib/messenger/untrusted'
import { onNetworkBack } from '@/lib/net-wake'
import { sameValue } from '@/lib/same-value'
import { createStore } from '@/lib/store'
import { every, pause } from '@/lib/timers'

const POLL_MS = 8000
const HAND_TRIES = 6
const HAND_PAUSE_MS = 350

type GameNow = {
  /** Absent until it has been asked for; null: there is none for this person. */
  game?: GameSession | null
  /** It couldn't be loaded, and nothing is known of it. */
  failed: boolean
  /** My own cards in durak. */
  hand: readonly Card[]
  /** A durak action or a join is on its way. */
  busy: boolean
}

/** Another player's page has written the state, and the link's kind was typed by hand. */
function readable(game: GameSession, kind: SessionGame): GameSession | null {
  if (!isPlain(game) || game.kind !== kind) return null
  const state = neverBegan(game) ? (initialState(kind) ?? {}) : readGameState(kind, game.state)
  return state && ({ ...game, state } as GameSession)
}

const isOver = (game: GameSession | null | undefined) => !game || game.status === 'finished'

/** One game as this person sees it, for all views that show it. */
export function createGameSession(api: MessengerApi, id: string, kind: SessionGame) {
  const now = createStore<GameNow>({ failed: false, hand: [], busy: false })
  const set = (change: Partial<GameNow>) => now.set({ ...now.get(), ...change })
  /** The record's version that the hand belongs to. */
  let handOf = -1
  /** While an action is shown that the dealer hasn't confirmed, the table of before must not come back. */
  let awaited = 0
  /** My move as it is shown until the backend has said the same, or something newer. */
  let unconfirmed: GameSession | null = null
  let asksHandOf = -1
  let followers = 0
  let pollers = 0

  function show(game: GameSession | null) {
    const { game: before, failed } = now.get()
    if (!sameValue(game, before) || before === undefined || failed) set({ game, failed: false })
    void askHand()
  }

  /** Records come from moves, polls and live changes in any order: the highest version counts. */
  function take(arrived: GameSession | null) {
    const held = now.get().game
    if (arrived && arrived.version < Math.max(held?.version ?? 0, awaited)) return
    unconfirmed = null
    show(arrived && readable(arrived, kind))
  }

  async function reload() {
    try {
      take(await api.getGame(id))
    } catch {
      if (now.get().game === undefined) set({ failed: true })
    }
  }

  async function askHand() {
    const { game } = now.get()
    if (game?.kind !== 'durak' || game.mySeat === null || neverBegan(game)) return
    if (asksHandOf === game.version) return
    asksHandOf = game.version
    const isWanted = () => now.get().game?.version === game.version && handOf < game.version && followers > 0
    for (let tries = 1; tries <= HAND_TRIES && isWanted(); tries++) {
      const hand = await api.durakHand(id).catch(() => null)
      if (!isWanted()) break
      if (hand && (hand.version >= game.version || tries === HAND_TRIES)) {
        handOf = game.version
        set({ hand: hand.cards })
        break
      }
      await pause(HAND_PAUSE_MS)
    }
    if (asksHandOf === game.version) asksHandOf = -1
  }

  /** What runs only while it is wanted: its condition, its start, and the way to end it. */
  const running: { wanted: () => boolean; start: () => () => void; stop?: () => void }[] = [
    { wanted: () => followers > 0 && !isOver(now.get().game), start: () => api.watchGame(id, take) },
    {
      // Nothing is expected from the other side while it is my turn.
      wanted() {
        const { game } = now.get()
        return pollers > 0 && !isOver(game) && game!.turn !== game!.mySeat
      },
      start: () => every(POLL_MS, reload),
    },
    {
      // Another device of mine may have moved as well.
      wanted: () => pollers > 0 && !isOver(now.get().game),
      start: () => watchHere(here => here && void reload()),
    },
    {
      wanted: () => followers > 0 && now.get().failed,
      start: () => onNetworkBack(() => void reload()),
    },
  ]

  function settle() {
    for (const each of running) {
      if (each.wanted() === Boolean(each.stop)) continue
      if (each.stop) {
        each.stop()
        each.stop = undefined
      } else each.stop = each.start()
    }
  }
  now.subscribe(settle)

  return {
    now,
    reload,
    /** Keeps it up to date until the answer is called; `polls`: also where no live change arrives. */
    follow(polls: boolean): () => void {
      followers += 1
      if (polls) pollers += 1
      if (followers === 1 && now.get().game?.status !== 'finished') void reload()
      settle()
      void askHand()
      return () => {
        followers -= 1
        if (polls) pollers -= 1
        settle()
      }
    },
    async move(state: BoardState, result: GameResult) {
      const { game, busy } = now.get()
      if (!game || game.mySeat === null || busy) return
      haptics.tap()
      const moved = {
        ...game,
        state,
        result,
        version: game.version + 1,
        status: result ? 'finished' : 'active',
        endedBy: result ? 'rules' : null,
        turn: result ? null : other(game.mySeat),
      } as GameSession
      unconfirmed = moved
      set({ game: moved })
      try {
        await api.moveGame(id, game.version, state, result)
      } catch (error) {
        const isShown = unconfirmed === moved
        if (isShown) set({ game })
        void reload()
        // Only the answer was lost: the move is there, or has been followed by others.
        if (isShown || !isNetworkError(error)) throw error
      }
    },
    async act(action: DurakAction) {
      const { game, hand, busy } = now.get()
      if (game?.kind !== 'durak' || game.mySeat === null || busy) return
      haptics.tap()
      const seen = previewDurak(game.state, hand, game.mySeat, action)
      const shown = { ...game, state: seen.pub, turn: durakActor(seen.pub) }
      awaited = game.version + 1
      set({ game: shown, hand: seen.hand, busy: true })
      try {
        const { hand: mine, ...table } = await api.durakAct(id, game.version, action)
        if (table.version >= handOf) {
          handOf = table.version
          set({ hand: mine })
        }
        take({ ...game, ...table, endedBy: table.result ? 'rules' : null })
      } catch (error) {
        if (now.get().game === shown) set({ game, hand })
        awaited = 0
        void reload()
        throw error
      } finally {
        set({ busy: false })
      }
    },
    /** `status`: that of the game when the person was asked. Somebody may have joined since. */
    async resign(status: GameSession['status']) {
      if (status === 'waiting') await reload()
      if (now.get().game?.status !== status) return
      await api.resignGame(id)
      await reload()
    },
    async join() {
      const { game, busy } = now.get()
      if (!game || busy) return
      set({ busy: true })
      try {
        await api.joinGame(id, game.kind)
        haptics.success()
      } finally {
        // Somebody else may have been quicker: then one watches their game.
        await reload()
        set({ busy: false })
      }
    },
  }
}
