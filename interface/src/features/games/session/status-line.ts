/*
 * Puts the state of a game into one translated sentence. Status is settled first, then the result,
 * and only an active game reaches the wording about turns, where durak adds its phases.
 */
import type { UiDictionary } from '@/i18n/dictionary'
import { other } from '@/lib/games/seats'
import type { GameSession } from '@/lib/messenger/areas/games'
import { playerName, winnerSeat } from '../names'

export const isMyTurn = ({ status, turn, mySeat }: GameSession) =>
  status === 'active' && mySeat !== null && turn === mySeat

type Fill = (pattern: string, values: Record<string, string>) => string

/** What happens in the game, in one line under the board. */
export function statusLine(game: GameSession, text: UiDictionary, fill: Fill): string {
  const { games } = text
  const { status, result, endedBy, mySeat, turn } = game
  const name = (seat: 0 | 1) => ({ name: playerName(game, seat, text) })
  if (status === 'waiting') return games.waiting
  if (status === 'finished') {
    if (!result) return games.canceled
    if (result === 'draw') return games.drawn
    const winner = winnerSeat(game)
    // Resigning goes before the check for watchers: their null seat never equals the loser's, so
    // they read the resigner's name.
    if (endedBy === 'resign')
      return other(winner) === mySeat ? games.gaveUpMine : fill(games.gaveUp, name(other(winner)))
    if (mySeat === null) return fill(games.winner, name(winner))
    return winner === mySeat ? games.youWon : fill(games.youLost, name(winner))
  }
  const isMine = isMyTurn(game)
  const thinks = fill(games.theirTurn, name(turn ?? 0))
  if (game.kind !== 'durak') return isMine ? games.yourTurn : thinks
  const { phase, said, table } = game.state
  if (isMine) {
    if (phase === 'defend') return games.durakDefend
    // `isMine` has already ruled out a null seat, which is what the `!` relies on.
    if (phase === 'take') return fill(games.durakTheyTake, name(other(mySeat!)))
    return table.length ? games.durakAddMore : games.durakAttack
  }
  // What was last said is put before whose turn it is, and only when that turn isn't one's own.
  if (!said) return thinks
  return `${said === 'done' ? games.durakSaidDone : games.durakSaidTake} · ${thinks}`
}
