/*
 * Closes a finished game with a heart that winks on a win or a draw and is sad otherwise, and a
 * rematch button for those who had a seat.
 */
import { useEffect } from 'react'
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import type { GameSession } from '@/lib/messenger/areas/games'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { winnerSeat } from '../names'
import { HeartArt } from '../pieces/Heart'
import { useInvite } from '../use-invite'
import css from './SessionGame.module.css'

/** The heart's word on the end, and a new game for the players. */
export function Finish({ game }: { game: GameSession }) {
  const { games } = useI18n().text
  const { invite, inviting } = useInvite()
  const { result, mySeat } = game
  // A called-off game has no result and so no winner. For a watcher `mySeat` is null, which equals
  // no seat.
  const won = (result === 'a' || result === 'b') && winnerSeat(game) === mySeat
  // Tied to `won`, so later renders don't repeat the haptic; opening a game already won does give
  // it.
  useEffect(() => {
    if (won) haptics.success()
  }, [won])
  return (
    <div className={css.finish}>
      <HeartArt size={52} mood={won || result === 'draw' ? 'wink' : 'sad'} />
      {mySeat !== null && (
        <PrimaryButton
          label={games.rematch}
          loading={inviting !== null}
          onPress={() => invite(game.conversationId, game.kind)}
        />
      )}
    </div>
  )
}
