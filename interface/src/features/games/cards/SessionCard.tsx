/*
 * Shows a game session inside a chat: its picture, one line on how it stands and a button. The
 * session is loaded by a hook that is switched on by visibility, and its state is then turned into
 * the line and the button. Both the picture and the button open the game; after a failure the
 * button loads again instead.
 */
import { type RefObject, useEffect, useRef, useState } from 'react'
import type { UiDictionary } from '@/i18n/dictionary'
import { useI18n } from '@/i18n/i18n'
import { gameTitle } from '@/lib/games/title'
import { haptics } from '@/lib/haptics'
import type { GameSession, SessionGame } from '@/lib/messenger/areas/games'
import { useGameSession } from '@/providers/messenger/game-session/use-game-session'
import { router } from '@/router/router'
import { useOutOfSight } from '@/ui/kit/out-of-sight'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import { Txt } from '@/ui/kit/Txt'
import { playerName, winnerSeat } from '../names'
import css from './cards.module.css'
import { GamePicture } from './GamePicture'
import { PICTURE_HEIGHT } from './places'

type Props = { id: string; kind: SessionGame; mine: boolean }
type Fill = (pattern: string, values: Record<string, string>) => string

/** How the game stands and what can be done; `calls`: the person is expected. */
function standing(game: GameSession, text: UiDictionary, fill: Fill) {
  const { games } = text
  const { status, result, turn, mySeat } = game
  // The default for whoever has nothing to do but look; the cases below override parts of it.
  const open = { button: games.open, calls: false }
  if (status === 'waiting')
    return { ...open, line: games.waiting, ...(mySeat === null && { button: games.join, calls: true }) }
  if (status === 'active') {
    // An onlooker's seat is null, so without the first test a turn of null would count as theirs.
    if (turn !== null && turn === mySeat) return { line: games.yourTurn, button: games.move, calls: true }
    return { ...open, line: fill(games.turnOf, { name: playerName(game, turn ?? 0, text) }) }
  }
  // Neither waiting nor active and still no result: nobody won and it wasn't a draw.
  if (!result) return { ...open, line: games.canceled }
  if (result === 'draw') return { ...open, line: games.drawn }
  const winner = winnerSeat(game)
  // The person reads that they won; a loser and an onlooker both read the winner's name.
  const line = winner === mySeat ? games.youWon : fill(games.winner, { name: playerName(game, winner, text) })
  return { ...open, line }
}

/** Whether any of it can be seen. */
function useInView(box: RefObject<HTMLElement | null>) {
  // Starts as unseen, so nothing counts as visible before the observer's first report. If several
  // reports arrive at once, the last one is the newest.
  const [seen, see] = useState(false)
  useEffect(() => {
    const observer = new IntersectionObserver(entries => see(entries.at(-1)!.isIntersecting))
    observer.observe(box.current!)
    return () => observer.disconnect()
  }, [box])
  const isCovered = useOutOfSight()
  // The observer knows only about the box's place in the viewport, so being covered is asked
  // separately.
  return seen && !isCovered
}

/** A game of two, where it was offered. */
export function SessionCard({ id, kind, mine }: Props) {
  const { text, fill } = useI18n()
  const { games, crash } = text
  const box = useRef<HTMLDivElement>(null)
  // The game is undefined while it loads and null when there is none; failed is kept apart, so
  // that the spinner stops after an error.
  const { game, failed, reload } = useGameSession(id, kind, { live: false, on: useInView(box) })
  // Stays empty until there is a game; the line is then blank and the button falls back to the
  // plain word for opening.
  const now = game && standing(game, text, fill)
  const open = () => {
    haptics.tap()
    router.push({ pathname: '/g/[game]', params: { game: kind, id } })
  }
  return (
    <div ref={box} className={css.card} data-mine={mine || undefined}>
      <Txt variant="calloutStrong" className={css.title} numberOfLines={1}>
        {gameTitle(text, kind)}
      </Txt>
      <Pressable
        className={css.picture}
        style={{ height: PICTURE_HEIGHT[kind] }}
        accessibilityLabel={gameTitle(text, kind)}
        // The button below does the same.
        focusable={false}
        onPress={open}
      >
        {game && <GamePicture game={game} />}
        {game === undefined && !failed && <Spinner />}
        {game === null && <Txt className={css.quiet}>{games.notFound}</Txt>}
        {failed && <Txt className={css.quiet}>{games.loadFailed}</Txt>}
      </Pressable>
      <Txt className={now?.calls ? css.called : css.quiet} numberOfLines={1}>
        {now?.line}
      </Txt>
      {failed ? (
        <Pressable className={css.button} onPress={reload}>
          {crash.again}
        </Pressable>
      ) : (
        <Pressable className={`${css.button} ${now?.calls ? css.calls : ''}`} onPress={open}>
          {now?.button ?? games.open}
        </Pressable>
      )}
    </div>
  )
}
