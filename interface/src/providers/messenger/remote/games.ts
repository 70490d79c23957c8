/*
 * Reads and changes game sessions and keeps watchers of one up to date. Starting, joining and
 * acting in a 'durak' game go through the backend function `game-durak`; the other starts and
 * joins, and every `moveGame` and `resignGame`, are database functions. Rows of `game_sessions`,
 * whether asked for or heard live, pass through `sessionOf`, which fills the shared map of names
 * before it builds the session.
 */
import type { GameSession, GamesApi } from '@/lib/messenger/areas/games'
import { asText, isPlain } from '@/lib/messenger/untrusted'
import { answerOf, where } from './core/answer'
import { openLive, type Row } from './core/live'
import { notAnId } from './core/refusals'
import type { Remote } from './core/remote'

const COLUMNS =
  'id, conversation_id, kind, player_a, player_b, state, turn, status, result, ended_by, version'

/** Display names by person, for as long as the page lives. */
const names = new Map<string, string>()

/** What the function said when it refused. */
async function refusalOf(error: Error & { context?: unknown }): Promise<Error> {
  // A failed call carries the response as `context`. A body that isn't JSON becomes null here, so
  // reading the refusal can't itself throw.
  const said = error.context instanceof Response && (await error.context.json().catch(() => null))
  // With no readable word in the body the caller gets the error as it came.
  return isPlain(said) && asText(said.error) ? new Error(asText(said.error)) : error
}

export function games({ db, me }: Remote) {
  // My own name goes in first, so `learnNames` never has to ask for it.
  names.set(me.id, me.displayName)

  // Asks only for people not yet in the map and skips empty seats. A failed query stores nothing,
  // so the name shows as '' and is asked for again next time; a profile without a name is stored
  // as '' and isn't.
  async function learnNames(players: (string | null)[]) {
    const unknown = players.filter(id => id && !names.has(id))
    if (!unknown.length) return
    const { data } = await db.from('profiles').select('id, display_name').in('id', unknown)
    for (const { id, display_name } of data ?? []) names.set(id, display_name ?? '')
  }

  // An empty second seat stays null in both `players` and `names`, which tells it from a player
  // whose name isn't known, who gets ''. `mySeat` is 0 or 1 for a player and null for an onlooker.
  async function sessionOf(row: Row): Promise<GameSession> {
    await learnNames([row.player_a, row.player_b])
    const { player_a, player_b } = row
    return {
      id: row.id,
      conversationId: row.conversation_id,
      kind: row.kind,
      players: [player_a ?? '', player_b],
      names: [names.get(player_a) ?? '', player_b && (names.get(player_b) ?? '')],
      state: row.state,
      turn: row.turn,
      status: row.status,
      result: row.result,
      endedBy: row.ended_by,
      version: row.version,
      mySeat: player_a === me.id ? 0 : player_b === me.id ? 1 : null,
    }
  }

  async function getGame(gameId: string) {
    const asked = db.from('game_sessions').select(COLUMNS).eq('id', gameId).maybeSingle()
    // A failure that `notAnId` picks out ends as null, just like a game that isn't found; other
    // failures reach the caller.
    const row: Row | null = await answerOf(asked).catch(where(notAnId, null))
    return row && sessionOf(row)
  }

  async function askDealer<Answer>(body: object): Promise<Answer> {
    const { data, error } = await db.functions.invoke<Answer>('game-durak', { body })
    if (error) throw await refusalOf(error)
    return data as Answer
  }

  return {
    async startGame(conversationId, kind, state) {
      // A given `state` isn't passed on for this kind: the function gets only the conversation.
      if (kind === 'durak') return (await askDealer<{ id: string }>({ action: 'start', conversationId })).id
      const given = { p_conversation: conversationId, p_kind: kind, p_state: state ?? {} }
      return answerOf(db.rpc('start_game', given))
    },
    getGame,
    async joinGame(gameId, kind) {
      if (kind === 'durak') await askDealer({ action: 'join', gameId })
      else await answerOf(db.rpc('join_game', { p_id: gameId }))
    },
    async moveGame(gameId, version, state, result) {
      const given = { p_id: gameId, p_version: version, p_state: state, p_result: result }
      await answerOf(db.rpc('game_move', given))
    },
    async resignGame(gameId) {
      await answerOf(db.rpc('resign_game', { p_id: gameId }))
    },
    durakAct: (gameId, version, move) => askDealer({ action: 'act', gameId, version, move }),
    async durakHand(gameId) {
      const hands = db.from('game_hands').select('cards, version')
      // Asks for my own hand only, by game and person.
      const hand: Row | null = await answerOf(hands.eq('game_id', gameId).eq('user_id', me.id).maybeSingle())
      // No row gives no cards and -1, which can't be taken for a hand at 0.
      return { cards: [...(hand?.cards ?? [])], version: hand?.version ?? -1 }
    },
    watchGame(gameId, listener) {
      // Stopping the channel doesn't stop a `sessionOf` or `getGame` already under way. This flag
      // keeps their late answers from the listener.
      let over = false
      const tell = (game: GameSession | null) => {
        if (game && !over) listener(game)
      }
      const hear = (row: Row) => void sessionOf(row).then(tell)
      // Moves from before it worked, and from while it didn't.
      const catchUp = () => void getGame(gameId).then(tell, () => {})
      const wish = { event: 'UPDATE', table: 'game_sessions', filter: `id=eq.${gameId}`, hear } as const
      const stop = openLive(db, `game:${gameId}`, [wish], { missed: catchUp })
      return () => {
        over = true
        stop()
      }
    },
  } satisfies GamesApi
}
