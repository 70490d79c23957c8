/*
 * Shows one player's initial and name, marked active while the game runs and it is their turn. The
 * initial is taken by code point, so an emoji isn't cut in half, and a blank name gets a dot.
 */
import { useI18n } from '@/i18n/i18n'
import { other } from '@/lib/games/seats'
import type { GameSession } from '@/lib/messenger/areas/games'
import { playerName } from '../names'
import css from './Player.module.css'

/** One of the two: oneself below, or seat 1 for whoever watches. */
export function Player({ game, side }: { game: GameSession; side: 'top' | 'bottom' }) {
  const { text } = useI18n()
  // A watcher has seat 1 below and seat 0 above.
  const lower = game.mySeat ?? 1
  const seat = side === 'bottom' ? lower : other(lower)
  const name = playerName(game, seat, text)
  return (
    <div
      className={css.player}
      data-side={side}
      data-active={(game.status === 'active' && game.turn === seat) || undefined}
    >
      <span className={css.avatar}>{[...name.trim()][0]?.toUpperCase() ?? '·'}</span>
      <span className={css.name}>{name}</span>
      <span className={css.dot} />
    </div>
  )
}
