/*
 * Lays out a two-player game on its own screen: header, players, board, status, rules and chat.
 * `SessionGame` takes the session from one hook and passes it down; until there is a game,
 * `Missing` tells why. Once there is one, `Played` chooses by status between the waiting panel and
 * the table, and adds the ending when the game is finished. Sizes are worked out once at the top,
 * so the chat's column and the board agree on the width.
 */
import { type CSSProperties, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { askConfirm } from '@/lib/dialogs'
import { gameTitle } from '@/lib/games/title'
import { haptics } from '@/lib/haptics'
import { useSafeBottom, useWindowSize } from '@/lib/layout'
import type { GameSession, SessionGame as Kind } from '@/lib/messenger/areas/games'
import { type GameSessionHandle, useGameSession } from '@/providers/messenger/game-session/use-game-session'
import { goBack } from '@/router/back'
import { Backdrop } from '@/ui/backdrop/Backdrop'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { Spinner } from '@/ui/kit/Spinner'
import { Txt } from '@/ui/kit/Txt'
import { HeartArt } from '../pieces/Heart'
import { Finish } from './Finish'
import { Player } from './Player'
import css from './SessionGame.module.css'
import { isMyTurn, statusLine } from './status-line'
import { Table } from './Table'
import { useGameChat } from './use-game-chat'

const WIDE = 900

/**
 * Sizes in pixels. For a window of 1280 by 800 with no bottom inset, `side` is 0.28 × 1280,
 * rounded to 358, `content` is capped at 560 and `board` is 800 - 300 = 500. When wide, the height
 * limits the board, though not below 280 unless the content is narrower; when narrow, the board
 * simply fills the content. `full` makes the row as wide as the content.
 */
function useMeasures(full: boolean) {
  const { width, height } = useWindowSize()
  const bottom = useSafeBottom()
  const wide = width >= WIDE
  const side = wide ? Math.round(Math.min(380, Math.max(300, 0.28 * width))) : 0
  const content = wide ? Math.min(width - side - 32, 560) : Math.min(width - 32, 480)
  const board = wide ? Math.min(content, Math.max(280, height - bottom - 300)) : content
  return { wide, side, content, board, row: full ? content : board }
}

/** A whole game of two, with its chat. */
export function SessionGame({ id, kind }: { id: string; kind: Kind }) {
  const { text } = useI18n()
  const session = useGameSession(id, kind)
  const { game } = session
  // Durak and the waiting panel are drawn at the content's width, so their row must match it.
  // Before the game is loaded both tests are false.
  const measures = useMeasures(game?.kind === 'durak' || game?.status === 'waiting')
  const { wide, side } = measures
  // Called on every render, as a hook must be; without a conversation yet it gives nulls for both
  // nodes.
  const { button, chat } = useGameChat(game?.conversationId, wide)
  return (
    <main
      className={css.screen}
      style={{ '--side': `${side}px` } as CSSProperties}
      aria-label={gameTitle(text, kind)}
    >
      <Backdrop />
      <div className={css.game}>
        <header className={css.header}>
          <Pressable className={css.close} accessibilityLabel={text.games.close} onPress={() => goBack('/')}>
            <Icon name="close" size={22} />
          </Pressable>
          <Txt className={css.title} variant="headline" role="heading" aria-level={1} numberOfLines={1}>
            {gameTitle(text, kind)}
          </Txt>
          {button}
          {game && <GiveUp game={game} onResign={session.resign} />}
        </header>
        {game ? (
          <div className={css.column}>
            <Played game={game} session={session} measures={measures} />
          </div>
        ) : (
          <Missing {...session} />
        )}
      </div>
      {chat}
    </main>
  )
}

/**
 * Tells three cases apart: `undefined` is still loading, `null` is not found, and `failed` goes
 * before both and offers another try.
 */
function Missing({ game, failed, reload }: GameSessionHandle) {
  const { games, crash } = useI18n().text
  return (
    <div className={css.missing} role="status">
      {game === undefined && !failed && <Spinner size={28} />}
      <Txt tone="muted">{failed ? games.loadFailed : game === null ? games.notFound : games.starting}</Txt>
      {failed && <PrimaryButton label={crash.again} onPress={reload} />}
    </div>
  )
}

/**
 * One button with two meanings: calling off a game nobody has joined yet, or resigning a running
 * one. Watchers don't get it, nor does a finished game.
 */
function GiveUp({ game, onResign }: { game: GameSession; onResign: GameSessionHandle['resign'] }) {
  const { games, common } = useI18n().text
  if (game.mySeat === null || game.status === 'finished') return null
  const waits = game.status === 'waiting'
  const label = waits ? games.cancelGame : games.resign
  // The dialog keeps the `game` of the render in which it was opened. So `onResign` receives the
  // status its wording was about, even if the other player joins while the question stands.
  const ask = () =>
    askConfirm(
      waits ? games.cancelGame : games.resignTitle,
      waits ? '' : games.resignCopy,
      { label, danger: true, onPress: () => onResign(game.status) },
      common.cancel,
    )
  return (
    <Pressable className={css.resign} onPress={ask}>
      {label}
    </Pressable>
  )
}

type PlayedProps = { game: GameSession; session: GameSessionHandle; measures: ReturnType<typeof useMeasures> }

/**
 * The order from top to bottom is opponent, board, status line, oneself, ending, rules. A finished
 * game still shows its table, so the last position stays in view above the ending.
 */
function Played({ game, session, measures }: PlayedProps) {
  const { text, fill } = useI18n()
  const { content, board, row } = measures
  const isMine = isMyTurn(game)
  // The kind is tested first because it tells TypeScript that this state has `check`. The status
  // keeps the notice from staying on after the game has ended.
  const inCheck = game.kind === 'chess' && game.status === 'active' && game.state.check
  return (
    <div className={css.played} style={{ '--row': `${row}px` } as CSSProperties}>
      <Player game={game} side="top" />
      {game.status === 'waiting' ? (
        <Waiting {...session} game={game} width={content} />
      ) : (
        <Table game={game} session={session} board={board} content={content} />
      )}
      <div className={css.status} role="status">
        <Txt variant="calloutStrong" tone={isMine ? 'accent' : 'muted'}>
          {statusLine(game, text, fill)}
        </Txt>
        {inCheck && (
          <Txt variant="calloutStrong" tone="danger">
            {text.games.check}
          </Txt>
        )}
      </div>
      <Player game={game} side="bottom" />
      {game.status === 'finished' && <Finish game={game} />}
      <Rules kind={game.kind} />
    </div>
  )
}

type WaitingProps = Pick<GameSessionHandle, 'busy' | 'join'> & { game: GameSession; width: number }

/**
 * Whoever already has a seat just sees the heart and the text; the join button is for someone
 * without one.
 */
function Waiting({ game, width, busy, join }: WaitingProps) {
  const { games } = useI18n().text
  return (
    <>
      <div className={css.waiting} style={{ width }}>
        <HeartArt size={56} />
        <Txt tone="muted">{games.waiting}</Txt>
      </div>
      {game.mySeat === null && (
        <div className={css.join}>
          <PrimaryButton label={games.join} loading={busy} onPress={join} />
        </div>
      )}
    </>
  )
}

function Rules({ kind }: { kind: Kind }) {
  const { games } = useI18n().text
  // Open at first; the choice lasts only as long as this component stays mounted.
  const [open, setOpen] = useState(true)
  const toggle = () => {
    haptics.select()
    setOpen(!open)
  }
  return (
    <section className={css.rules}>
      <Pressable className={css.rulesHead} aria-expanded={open} onPress={toggle}>
        <Icon name="book-outline" size={18} />
        <span className={css.rulesTitle}>{games.rulesTitle}</span>
        <Icon name={open ? 'chevron-up' : 'chevron-down'} size={18} />
      </Pressable>
      {open && (
        <ul>
          {games.rules[kind].map(line => (
            <li key={line}>{line}</li>
          ))}
        </ul>
      )}
    </section>
  )
}
