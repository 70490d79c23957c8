/*
 * Draws what a message shows of its words, by the kind that `bodyKind` chose. `Body` looks in the
 * shared `kinds` first, at each drawing, and falls back on the table here: the sticker's own view,
 * a tile for a game, and plain text for the rest.
 */
import type { ReactNode } from 'react'
import type { UiDictionary } from '@/i18n/dictionary'
import { useI18n } from '@/i18n/i18n'
import { gameTitle } from '@/lib/games/title'
import { parseGameLink } from '@/lib/links/game-link'
import measures from '@/ui/chat/metrics.module.css'
import { RichText } from '@/ui/text/RichText'
import type { BodyKind } from './bubble-kind'
import css from './Header.module.css'
import { type BodyProps, kinds } from './kinds'
import { LaterTile } from './LaterTile'
import { StickerBody } from './StickerBody'

/**
 * `Body` calls these as plain functions and not as components. A hook inside one would belong to
 * `Body`, and the order of hooks would change with the kind.
 */
type View = (props: BodyProps & { text: UiDictionary }) => ReactNode

const Words: View = ({ words, room, filled, searchHighlight, onLink, onTag, onMention }) => (
  <RichText
    className={css.words}
    body={words}
    onFill={filled}
    highlight={searchHighlight}
    trailer={
      room && (
        <span className={measures.metaSpacer} data-contrast="room">
          {room}
        </span>
      )
    }
    {...{ onLink, onTag, onMention }}
  />
)

/** What shows a kind of body without a view of its feature. */
const views: Record<BodyKind, View> = {
  sticker: ({ text: _, ...props }) => <StickerBody {...props} />,
  location: Words,
  poll: Words,
  // The `!` relies on `bodyKind`, which says 'game' only after `parseGameLink` has found one in
  // the same body.
  game: ({ message, text }) => (
    <LaterTile
      icon="game-controller"
      name={gameTitle(text, parseGameLink(message.body)!.game)}
      width={220}
      height={110}
    />
  ),
  text: Words,
}

/** What a message shows of its words. */
export function Body({ kind, ...props }: BodyProps & { kind: BodyKind }) {
  // Read even when a registered view makes it needless, since a hook must not depend on the branch
  // below.
  const { text } = useI18n()
  const View = kinds[kind]
  return View ? <View {...props} /> : views[kind]({ ...props, text })
}
