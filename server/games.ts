// Deals durak and judges it by the rules that the interface has too.
import { randomInt } from 'node:crypto'
import { durakActor, durakApply, durakNew, durakPublic } from '../interface/src/lib/games/durak'
import type { DurakState } from '../interface/src/lib/games/records'
import type { Database, Query, Row } from './database'
import { isSqlError, refused } from './refusal'
import type { Request } from './web'

/** A number from 0 up to 1 that nobody can foresee. */
const secureRandom = () => randomInt(2 ** 40) / 2 ** 40

/**
 * Stores the full deal next to its public view and whoever is to act, all taken from the same
 * state so that they cannot disagree.
 */
async function keep(query: Query, game: string, deal: DurakState): Promise<Row> {
  const open = durakPublic(deal)
  const sql = 'select * from app.keep_deal($1, $2, $3, $4)'
  const [kept] = await query(sql, [game, JSON.stringify(deal), JSON.stringify(open), durakActor(deal)])
  return kept!
}

/**
 * The move comes from the request unchecked; whatever the rules throw on it becomes the one
 * refusal `VE051`.
 */
function judge(deal: DurakState, seat: 0 | 1, move: unknown): DurakState {
  try {
    return durakApply(deal, seat, move as never)
  } catch {
    throw refused('VE051')
  }
}

type Action = (query: Query, person: string, asked: Row) => Promise<Row>

const actions: Record<string, Action> = {
  // Opens the game with an empty state. Cards are dealt only in `join`.
  async start(query, _, { conversationId }) {
    const sql = "select app.new_game(app.uuid_or_null($1), 'durak', '{}') as id"
    return (await query(sql, [String(conversationId)]))[0]!
  },
  async join(query, _, { gameId }) {
    const [game] = await query('select * from app.free_seat(app.uuid_or_null($1))', [String(gameId)])
    if (game!.kind !== 'durak') throw refused('VE052')
    await keep(query, game!.id, durakNew(secureRandom))
    return {}
  },
  async act(query, person, { gameId, version, move }) {
    // A version that is missing or not a whole number is sent as -1.
    const seen = Number.isInteger(version) ? version : -1
    const [game] = await query('select * from app.my_game(app.uuid_or_null($1), $2)', [String(gameId), seen])
    const [held] = await query('select deal from app.deals where game_id = $1', [game!.id])
    // Nothing has been dealt yet, as after `start` without a `join`.
    if (!held) throw refused('VE052')
    // The same number picks the seat that is judged and the hand that is returned.
    const seat = game!.player_a === person ? 0 : 1
    const deal = judge(held.deal, seat, move)
    const kept = await keep(query, game!.id, deal)
    const { state, turn, status, result } = kept
    // Of the new deal only this seat's own hand goes out; the rest of the answer comes from the
    // stored row.
    return { hand: deal.hands[seat], version: kept.version, state, turn, status, result }
  },
}

/** The function `game-durak`. */
export const judgeDurak =
  ({ as }: Database) =>
  async (request: Request, { action, ...asked }: Row) => {
    const person = request.person()
    if (typeof action !== 'string' || !Object.hasOwn(actions, action)) throw refused('bad_request')
    try {
      return await as(person, async query => {
        // In their name, but with the server's rights: nobody else may look into a deal.
        await query("select set_config('role', 'none', true)")
        // The role set above holds until the transaction ends, so it must come first, in the same
        // callback.
        return actions[action]!(query, person.id, asked)
      })
    } catch (error) {
      // Codes beginning with `VE` are passed on themselves. `P0001` is what a plain `raise
      // exception` gives, and there the message is the word to tell. Other errors are not turned
      // into refusals.
      if (isSqlError(error) && error.code.startsWith('VE')) throw refused(error.code)
      if (isSqlError(error) && error.code === 'P0001') throw refused(error.message)
      throw error
    }
  }
