/*
 * Draws one message as a row: the bubble, the author's avatar, a bot's buttons, the reactions and,
 * while picking, the picker. Bubble works out the kind, the sizes and the side once and hands them
 * to Content, which fills the inside. useGestures gets refs to both the row and the bubble, and
 * what it returns goes partly to the row and partly to the bubble's press. The whole is memoised,
 * so sameBubble decides whether new props draw the row again.
 */
import { type CSSProperties, memo, useRef, useState } from 'react'
import { attachmentsOf } from '@/lib/media-kinds/photos'
import { reactionKey } from '@/lib/messenger/message-list'
import { isWideLane, useLaneWidth } from '@/ui/chat/lane'
import measures from '@/ui/chat/metrics.module.css'
import { useWallpaper } from '@/ui/chat/wallpaper'
import { Avatar } from '@/ui/kit/Avatar'
import { Pressable } from '@/ui/kit/Pressable'
import css from './Bubble.module.css'
import { bubbleKind, isBare } from './bubble-kind'
import type { BubbleProps } from './bubble-props'
import { bubbleLimit, bubbleSizes } from './bubble-sizes'
import { Content } from './Content'
import { InlineKeyboard } from './InlineKeyboard'
import { PickReactions, PickRing } from './Picking'
import { QuickBurst } from './QuickBurst'
import { ReactionChip } from './ReactionChip'
import { sameBubble } from './same-bubble'
import './springs.css'
import { useGestures } from './use-gestures'

/**
 * Falsy names drop out, so conditions can stand in the list: classes('a', false, 'b') gives 'a b'.
 */
const classes = (...names: (string | false | undefined)[]) => names.filter(Boolean).join(' ')

/**
 * Custom properties in pixels: { '--limit': 320 } becomes { '--limit': '320px' }. Both undefined
 * and 0 leave the property out, so the stylesheet never gets a `0px` from here.
 */
const lengths = (named: Record<`--${string}`, number | undefined>) =>
  Object.fromEntries(
    Object.entries(named).flatMap(([name, px]) => (px ? [[name, `${px}px`]] : [])),
  ) as CSSProperties

/** One message of a chat or channel. */
export const Bubble = memo(function Bubble(props: BubbleProps) {
  const { message, feed = false, headed, tailed, flash, picking, dimmed } = props
  const row = useRef<HTMLDivElement>(null)
  const bubble = useRef<HTMLElement>(null)
  // What is named here goes elsewhere: `press` to the bubble, `shot` to the burst, `pressedAt` to
  // the picker. The rest is spread on the row's div, so anything new from useGestures that isn't a
  // DOM prop has to be taken out here too.
  const { press, shot, pressedAt, ...gestures } = useGestures(props, row, bubble)
  // State keeps the value of the first render. When `fresh` is withdrawn later, the class stays as
  // it was, so the entrance is neither cut short nor started late.
  const [enters] = useState(props.fresh)
  const lane = useLaneWidth()
  const onWallpaper = useWallpaper().wallpaper.kind !== 'default'
  // In a feed even one's own message is drawn like anybody else's.
  const own = message.mine && !feed
  const kind = bubbleKind(message, Boolean(props.onPlay))
  const bare = isBare(kind)
  const sizes = bubbleSizes(lane, feed)
  // Only the first attachment counts for the limit; without one, undefined goes in.
  const limit = bubbleLimit(kind.media, attachmentsOf(message)[0], message.body, sizes)
  // Needs a lane above 0 that isn't wide; bare bubbles never get it.
  const whole = feed && lane > 0 && !isWideLane(lane) && !bare
  // The inset goes to each bubble of others in a chat, the avatar only to the tailed one: a series
  // of three has three insets and one avatar.
  const hasAvatar = !own && !feed
  // The dismissing layer lies in dimmed rows as well as in the picked one, so a press on either
  // closes the picker. It comes before PickReactions in the row, which keeps the picker later in
  // the drawing order.
  return (
    <div
      ref={row}
      className={classes(css.row, tailed && css.last, picking && css.picked)}
      style={lengths({ '--limit': limit })}
      data-picked={picking || undefined}
      {...gestures}
    >
      <div
        className={classes(
          measures.bubbleRow,
          css.body,
          own && css.own,
          dimmed && css.dimmed,
          enters && css.enters,
        )}
      >
        <div className={classes(css.column, hasAvatar && css.inset, feed && css.wide, whole && css.whole)}>
          <Pressable
            ref={bubble}
            accessibilityRole="none"
            className={classes(
              css.bubble,
              ...(bare
                ? [css.bare]
                : [
                    measures.bubble,
                    css.filled,
                    own ? css.mine : css.theirs,
                    headed && !own && css.headed,
                    tailed && css.tail,
                    onWallpaper && css.onWallpaper,
                  ]),
              message.status === 'pending' && css.pending,
              flash && css.flash,
            )}
            data-contrast={bare ? undefined : 'edge'}
            onPress={press}
          >
            <Content {...props} kind={kind} sizes={sizes} own={own} />
            {picking && !bare && <PickRing own={own} tailed={tailed} />}
          </Pressable>
          {hasAvatar && tailed && <Author {...props} />}
          <Below {...props} />
          {shot && <QuickBurst shot={shot} />}
        </div>
      </div>
      {(picking || dimmed) && (
        <Pressable accessibilityRole="none" className={css.dismiss} onPress={props.onDismissPicker} />
      )}
      {picking && <PickReactions {...props} {...{ row, bubble, own, pressedAt }} chat={sizes.chat} />}
    </div>
  )
}, sameBubble)

/** The avatar beside the last bubble of a series. */
function Author({ message, perAuthor, peerLabel = '·', peerColor, peerUrl, onOpenAuthor }: BubbleProps) {
  const { senderName = '', senderColor, senderAvatarUrl } = message
  const [initial] = senderName.toUpperCase()
  // Destructuring a string goes by code points, so an emoji at the start of a name stays whole. An
  // empty name gives no initial, and the label falls back to `peerLabel`, then to '·'. Without
  // `perAuthor` the avatar is the peer's, whoever wrote the message.
  const [label, color, url] = perAuthor
    ? [initial ?? peerLabel, senderColor, senderAvatarUrl]
    : [peerLabel, peerColor, peerUrl]
  return (
    <Pressable
      className={css.author}
      hitSlop={6}
      accessibilityLabel={senderName}
      disabled={!onOpenAuthor}
      onPress={onOpenAuthor}
    >
      <Avatar size={28} label={label} color={color ?? 'var(--accent)'} url={url} />
    </Pressable>
  )
}

/** A bot's buttons and the reactions. */
function Below({ message, botBusy, onBotButton, onReact }: BubbleProps) {
  // The keyboard needs both a handler and buttons. An empty list of reactions counts as none, so
  // no empty strip is left under the bubble.
  const { id, replyMarkup, reactions } = message
  return (
    <>
      {onBotButton && replyMarkup?.inline_keyboard && (
        <InlineKeyboard rows={replyMarkup.inline_keyboard} busy={botBusy} onPress={onBotButton} />
      )}
      {reactions && reactions.length > 0 && (
        <div className={classes(measures.reactions, measures.reactionsOut, css.reactions)}>
          {reactions.map(reaction => (
            <ReactionChip
              key={reactionKey(reaction)}
              pill
              owner={id}
              reaction={reaction}
              onPress={() => onReact(reaction.emoji, reaction.sticker)}
            />
          ))}
        </div>
      )}
    </>
  )
}
