/*
 * Lists the games as tiles and starts the one that is pressed. With a chat in the address, a tile
 * for two players sends the chat and the kind to the invite hook, whose pending kind comes back as
 * that tile's busy state. Without a chat a hint takes their place. Pong needs no invitation and
 * opens directly, taking the chat along if there is one.
 */
import type { ReactNode } from 'react'
import { useI18n } from '@/i18n/i18n'
import { gameTitle } from '@/lib/games/title'
import { haptics } from '@/lib/haptics'
import type { SessionGame } from '@/lib/messenger/areas/games'
import { textOf } from '@/router/params'
import { router, useParams } from '@/router/router'
import { ListHeader } from '@/ui/kit/ListGroup'
import { Pressable } from '@/ui/kit/Pressable'
import { Screen } from '@/ui/kit/Screen'
import { Spinner } from '@/ui/kit/Spinner'
import { Txt } from '@/ui/kit/Txt'
import css from './games.module.css'
import { DUO_GAMES } from './kinds'
import { CardFace, useRussianCards } from './pieces/Cards'
import { ChessPiece } from './pieces/ChessPiece'
import { HeartArt } from './pieces/Heart'
import { CheckerPiece, CrossMark, Disc, RingMark } from './pieces/Marks'
import { useInvite } from './use-invite'

/**
 * A component of its own because it calls a hook, which the constant table of pictures below can't
 * do itself.
 */
function Hand() {
  const russian = useRussianCards()
  return (
    <span className={css.hand}>
      <CardFace card="Ah" width={30} russian={russian} />
      <CardFace card="6s" width={30} russian={russian} />
    </span>
  )
}

/**
 * Built once for the module and shared by later renders. The Record type makes a newly added kind
 * fail to compile until it has a picture here.
 */
const pictures: Record<SessionGame, ReactNode> = {
  ttt: (
    <>
      <CrossMark size={28} />
      <RingMark size={28} />
    </>
  ),
  four: (
    <>
      <Disc size={28} seat={0} />
      <Disc size={28} seat={1} />
    </>
  ),
  checkers: (
    <>
      <CheckerPiece size={30} white king />
      <CheckerPiece size={30} white={false} />
    </>
  ),
  chess: (
    <>
      <ChessPiece size={36} piece="N" />
      <ChessPiece size={36} piece="k" />
    </>
  ),
  durak: <Hand />,
}

/** What can be played; with a chat in the address, also against the people there. */
export function GamesScreen() {
  const { text } = useI18n()
  const { games } = text
  const chat = textOf(useParams().chat)
  const { invite, inviting } = useInvite()
  const playPong = () => {
    haptics.tap()
    // Replaces the list in the history, so going back from pong doesn't land here again. With no
    // chat the spread adds nothing, and the address has no chat parameter.
    router.replace({ pathname: '/g/[game]', params: { game: 'pong', ...(chat && { chat }) } })
  }
  return (
    <Screen title={games.title} narrow>
      <ListHeader>{games.duo}</ListHeader>
      {chat ? (
        DUO_GAMES.map(kind => (
          <Tile
            key={kind}
            title={gameTitle(text, kind)}
            about={games[`${kind}About`]}
            picture={pictures[kind]}
            busy={inviting === kind}
            onPress={() => invite(chat, kind)}
          />
        ))
      ) : (
        <Txt tone="muted">{games.needChat}</Txt>
      )}
      <ListHeader>{games.soloTitle}</ListHeader>
      <Tile title={games.pong} about={games.pongAbout} picture={<HeartArt size={54} />} onPress={playPong} />
    </Screen>
  )
}

type TileProps = { title: string; about: string; picture: ReactNode; busy?: boolean; onPress: () => void }

/**
 * While busy the tile is disabled and shows a spinner instead of the word, so a second press can't
 * send the same invitation again.
 */
function Tile({ title, about, picture, busy, onPress }: TileProps) {
  const { games } = useI18n().text
  return (
    <Pressable className={css.tile} disabled={busy} onPress={onPress}>
      <span className={css.picture}>{picture}</span>
      <span className={css.words}>
        <Txt variant="headline">{title}</Txt>
        <Txt variant="callout" tone="muted">
          {about}
        </Txt>
      </span>
      <span className={css.play}>{busy ? <Spinner /> : games.play}</span>
    </Pressable>
  )
}
