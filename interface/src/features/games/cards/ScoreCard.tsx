/*
 * Shows a pong score and opens the game with that score as the target to beat. The score travels
 * in the address, where the game screen reads it as s. The texts, the mood of the heart and the
 * look depend on whose score it is.
 */
import { useContext } from 'react'
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import { router } from '@/router/router'
import { BodyContext } from '@/ui/chat/chat-body'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt } from '@/ui/kit/Txt'
import { HeartArt } from '../pieces/Heart'
import css from './cards.module.css'

/** What somebody has reached in heart pong, as a challenge. */
export function ScoreCard({ score, mine }: { score: number; mine: boolean }) {
  const body = useContext(BodyContext)
  const { games } = useI18n().text
  // The chat is asked at the press and not while rendering, so a right to write that has changed
  // since then counts. Without a chat around the card, the game opens without one.
  const play = () => {
    haptics.tap()
    // Whoever only reads there has nowhere to send a score.
    const chat = body?.now().canCompose ? { chat: body.id } : {}
    router.push({ pathname: '/g/[game]', params: { game: 'pong', s: String(score), ...chat } })
  }
  return (
    <div className={css.card} data-mine={mine || undefined}>
      <div className={css.score}>
        <span className={css.bobs}>
          <HeartArt size={44} mood={mine ? 'wink' : 'happy'} />
        </span>
        <div className={css.lines}>
          <span className={css.quiet}>{games.pong}</span>
          <span className={css.points}>{score}</span>
          <Txt className={css.quiet} variant="caption" numberOfLines={1}>
            {mine ? games.cardYours : games.cardTheirs}
          </Txt>
        </div>
      </div>
      <Pressable className={`${css.button} ${css.calls}`} onPress={play}>
        {mine ? games.again : games.play}
      </Pressable>
    </div>
  )
}
