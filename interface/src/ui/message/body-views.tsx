import type { ReactNode } from 'react'
import type { UiDictionary } from '@/i18n/dictionary'
import { useI18n } from '@/i18n/i18n'
import { gameTitle } from '@/lib/games/title'
import { parseGameLink } from '@/lib/links/game-link'
import measures from '@/ui/chat/metrics.module.css'
import { Pressable } from '@/ui/kit/Pressable'
import { RichText } from '@/ui/text/RichText'
import type { BodyKind } from './bubble-kind'
import type { BubbleProps } from './bubble-props'
import type { BubbleSizes } from './bubble-sizes'
import css from './Header.module.css'
import { LaterTile } from './LaterTile'
import { PollBubble } from './PollBubble'
import { StickerBubble } from './StickerBubble'

type Props = BubbleProps & {
  sizes: BubbleSizes
  filled: boolean
  /** The message's text as its reader gets it. */
  words: string
  /** Room behind the last word. */
  room?: string
}
type View = (props: Props & { text: UiDictionary }) => ReactNode

const Words: View = ({ words, room, filled, searchHighlight, onLink, onTag, onMention }) => (
  <RichText
    className={css.words}
    body={words}
    onFill={filled}
    highlight={searchHighlight}
    trailer={room && <span className={measures.metaSpacer}>{room}</span>}
    {...{ onLink, onTag, onMention }}
  />
)

const Sticker: View = ({ message, text, onOpenStickerPack }) => (
  <Pressable
    accessibilityLabel={onOpenStickerPack && text.chat.stickers}
    disabled={!onOpenStickerPack}
    onPress={onOpenStickerPack}
  >
    <StickerBubble id={message.body} emoji={message.stickerEmoji} />
  </Pressable>
)

/** Each kind of body and what shows it. Tiles stand for what comes later. */
const views: Record<BodyKind, View> = {
  sticker: Sticker,
  location: ({ text, sizes }) => {
    const width = Math.min(260, sizes.content - 16)
    return (
      <LaterTile icon="location" name={text.location.label} width={width} height={Math.round(0.58 * width)} />
    )
  },
  poll: ({ message, sizes, onVotePoll }) =>
    message.poll && (
      <PollBubble poll={message.poll} width={Math.max(220, sizes.content - 16)} onVote={onVotePoll} />
    ),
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
export function Body({ kind, ...props }: Props & { kind: BodyKind }) {
  const { text } = useI18n()
  return views[kind]({ ...props, text })
}
