import { useEffect, useMemo } from 'react'
import { useI18n } from '@/i18n/i18n'
import { attempt } from '@/lib/attempt'
import type { Card, DurakAction, GameResult } from '@/lib/games/records'
import type { MessengerApi } from '@/lib/messenger/api'
import type { BoardState, GameSession, SessionGame } from '@/lib/messenger/areas/games'
import { useStore } from '@/lib/store'
import { useMessenger } from '@/providers/messenger/context'
import { createGameSession } from './session'

export type GameSessionHandle = {
  game?: GameSession | null
  failed: boolean
  hand: readonly Card[]
  busy: boolean
  /** `state` is what the rules have made of my move, `result` what they say of it. */
  move: (state: BoardState, result: GameResult) => void
  durak: (action: DurakAction) => void
  /** Also cancels a game that nobody has joined. */
  resign: (status: GameSession['status']) => void
  join: () => void
  reload: () => void
}

type Session = ReturnType<typeof createGameSession>

/** A card that scrolls back shows what it knew, and one on the screen shares its game with the board above it. */
const sessions = new WeakMap<MessengerApi, Map<string, Session>>()

function sessionOf(api: MessengerApi, id: string, kind: SessionGame): Session {
  const all = sessions.get(api) ?? new Map<string, Session>()
  sessions.set(api, all)
  const key = `${kind} ${id}`
  const known = all.get(key) ?? createGameSession(api, id, kind)
  all.set(key, known)
  return known
}

type Options = {
  /** Asks for the other's moves as well, in case no live change arrives. */
  live?: boolean
  /** Off: shows what is known of the game. */
  on?: boolean
}

/** A two-player game: followed, and played. */
export function useGameSession(
  id: string,
  kind: SessionGame,
  { live = true, on = true }: Options = {},
): GameSessionHandle {
  const api = useMessenger()
  const otherwise = useI18n().text.games.loadFailed
  const session = useMemo(() => sessionOf(api, id, kind), [api, id, kind])
  useEffect(() => (on ? session.follow(live) : undefined), [session, live, on])
  const operations = useMemo(() => {
    const run = (work: () => Promise<void>) => void attempt(work, { title: '', otherwise })
    return {
      move: (state: BoardState, result: GameResult) => run(() => session.move(state, result)),
      durak: (action: DurakAction) => run(() => session.act(action)),
      resign: (status: GameSession['status']) => run(() => session.resign(status)),
      join: () => run(session.join),
      reload: () => void session.reload(),
    }
  }, [session, otherwise])
  return { ...useStore(session.now), ...operations }
}
