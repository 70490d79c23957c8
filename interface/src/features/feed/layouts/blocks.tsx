/*
 * Draws a post in four further shapes: a chat bubble, a row of a chat list, a short feed entry and
 * a picture tile. All take the post and a smaller set of actions, and share the pieces of
 * `PostParts` with `ThreadPost`. `waysOf` gives a whole block its press and its menu; the bubble
 * instead makes its parts pressable one by one. Only the feed entry has state, for unfolding a
 * long text.
 */
import { type ReactNode, useState } from 'react'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { stickerSource } from '@/lib/media-kinds/sticker-source'
import type { FeedPost } from '@/lib/messenger/areas/channels'
import { colorForId } from '@/theme/tokens'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import { Txt } from '@/ui/kit/Txt'
import { StickerImage } from '@/ui/stickers/StickerImage'
import { memoPost } from '../memo-post'
import { ChannelAvatar, PhotoCountBadge, PostMedia, ViewsLabel, When } from '../PostParts'
import { hasMedia, isLong, shownText } from '../post-text'
import type { PostActions } from '../ThreadPost'
import css from './layouts.module.css'
import { SubscribeControl } from './SubscribeControl'

// Four more ways to draw a post of the feed.

export type BlockActions = Pick<PostActions, 'open' | 'subscribe' | 'menu'>
/**
 * `BlockActions` is a part of `PostActions`, so the object made for `ThreadPost` fits here
 * unchanged.
 */
type Props = { post: FeedPost; on: BlockActions }
type JoinProps = Props & { joining: boolean }

const HOLD_MS = 350
/**
 * Half of what `ThreadPost` allows. `lines` cuts the text and also goes to `isLong`, so the cut
 * and the button for the whole post depend on the same number.
 */
const LONG = { letters: 140, lines: 3 }

/**
 * The kind alone is not enough. A sticker without a known source fails the test, and the layouts
 * then show `shownText` in place of a picture.
 */
export const isSticker = ({ kind, body }: FeedPost) => kind === 'sticker' && stickerSource(body) !== undefined
/** Whether its text is more than the name of what it shows. */
const hasWords = ({ body, translation }: FeedPost) => Boolean(body || translation)

/** What opens a post by a press, and its menu by a long one. */
const waysOf = ({ post, on }: Props) => ({
  onPress: () => on.open(post),
  // A long press and `onMenu` lead to the same menu, so it can be reached by either way.
  onLongPress: () => on.menu(post),
  onMenu: () => on.menu(post),
  delayLongPress: HOLD_MS,
})

/**
 * Only whether there is a translation counts here; its words are not drawn by this mark.
 */
const Translated = ({ post }: { post: FeedPost }) => {
  const { chat } = useI18n().text
  return (
    post.translation && (
      <Txt variant="caption" tone="faint">
        {chat.translated}
      </Txt>
    )
  )
}

/**
 * Also used by the channel shelf, which passes its first post. Where a block has no long press, as
 * in the bubble, this button is the way to the menu.
 */
export function MenuButton({ post, on }: Props) {
  const { chat } = useI18n().text
  return (
    <Pressable
      className={css.more}
      hitSlop={8}
      accessibilityLabel={chat.report}
      onPress={() => on.menu(post)}
    >
      <Icon name="ellipsis-horizontal" size={18} />
    </Pressable>
  )
}

/** As a message in a chat. */
export const BubblePost = memoPost(function BubblePost({ post, joining, on }: JoinProps) {
  const { text } = useI18n()
  const { clock } = useFormat()
  const { conversationId, title, joined, kind, createdAt, views } = post
  // A picture or video without a body or translation gets no text, as `shownText` would only name
  // what one sees anyway. Any other kind, save a sticker that can be drawn, gets its text even
  // when the body is empty.
  const isPicture = kind === 'image' || kind === 'video'
  // Wraps a part of the bubble so that a press on it opens the post. It is called as a plain
  // function: used as a component it would be a new type at every drawing, and React would mount
  // its children anew. The subscribe and menu buttons stay outside these parts, so pressing them
  // does not open the post.
  const open = (className: string | undefined, children: ReactNode) => (
    <Pressable className={className} accessibilityLabel={text.browse.open} onPress={() => on.open(post)}>
      {children}
    </Pressable>
  )
  return (
    <article className={css.bubbleRow}>
      {open(undefined, <ChannelAvatar of={post} size={34} />)}
      <div className={css.bubble}>
        <div className={css.head}>
          {open(
            css.title,
            <Txt variant="calloutStrong" numberOfLines={1} style={{ color: colorForId(conversationId) }}>
              {title}
            </Txt>,
          )}
          {!joined && (
            <Pressable
              className={css.join}
              accessibilityLabel={text.browse.subscribe}
              aria-busy={joining || undefined}
              onPress={() => on.subscribe(post)}
            >
              {joining ? <Spinner size={14} /> : text.browse.subscribe}
            </Pressable>
          )}
          <MenuButton post={post} on={on} />
        </div>
        {open(
          css.body,
          <>
            {hasMedia(post) && (
              <span className={css.picture}>
                <PostMedia post={post} />
                <PhotoCountBadge count={post.photos.length} />
              </span>
            )}
            {isSticker(post) ? (
              <StickerImage id={post.body} className={css.sticker} />
            ) : (
              (!isPicture || hasWords(post)) && <Txt numberOfLines={8}>{shownText(post, text)}</Txt>
            )}
          </>,
        )}
        <span className={css.foot}>
          <Translated post={post} />
          <ViewsLabel views={views} />
          <Txt variant="caption" tone="muted">
            {clock(createdAt)}
          </Txt>
        </span>
      </div>
    </article>
  )
})

/** As a chat in a list. */
export const PostRow = memoPost(function PostRow({ post, on }: Props) {
  const { text } = useI18n()
  const { subscribers } = useFormat()
  // Serves as the label and as the two lines of preview. Stickers are not drawn in a row, so a
  // sticker post shows its text here as well.
  const shown = shownText(post, text)
  return (
    <Pressable className={css.row} accessibilityLabel={`${post.title}. ${shown}`} {...waysOf({ post, on })}>
      <ChannelAvatar of={post} size={56} />
      <span className={css.texts}>
        <span className={css.head}>
          <Icon name="megaphone" size={13} />
          <Txt variant="bodyStrong" numberOfLines={1}>
            {post.title}
          </Txt>
          <When at={post.createdAt} />
        </span>
        <span className={css.line}>
          <Txt className={css.words} variant="callout" tone="muted" numberOfLines={2}>
            {shown}
          </Txt>
          {hasMedia(post) && (
            <span className={css.thumb}>
              <PostMedia post={post} small />
            </span>
          )}
        </span>
        <span className={css.foot}>
          <Txt className={css.words} variant="caption" tone="faint" numberOfLines={1}>
            @{post.handle} · {subscribers(post.subscribers)}
          </Txt>
          <ViewsLabel views={post.views} />
        </span>
      </span>
    </Pressable>
  )
})

/** In short, as an entry of a feed. */
export const FeedItem = memoPost(function FeedItem({ post, joining, on }: JoinProps) {
  const { text } = useI18n()
  // Unfolds the text in place, without opening the post. While it is false the text is cut to
  // three lines, and once true there is no button to fold it again.
  const [whole, setWhole] = useState(false)
  const shown = shownText(post, text)
  // Given twice: to the entry, which has no role and so is not announced as a button, and to the
  // title, which carries the label. Both therefore act alike, whichever one is pressed.
  const ways = waysOf({ post, on })
  // The subscribe control is drawn only while the channel is not joined. Its check mark thus never
  // appears in this layout; the control just goes away after joining.
  return (
    <Pressable className={css.item} accessibilityRole="none" {...ways}>
      <ChannelAvatar of={post} size={36} />
      <div className={css.texts}>
        <div className={css.head}>
          <Pressable className={css.title} accessibilityLabel={`${post.title}. ${shown}`} {...ways}>
            <Txt variant="calloutStrong" numberOfLines={1}>
              {post.title}
            </Txt>
          </Pressable>
          ·
          <When at={post.createdAt} />
          <MenuButton post={post} on={on} />
        </div>
        <div className={css.line}>
          <div className={css.words}>
            {isSticker(post) ? (
              <StickerImage id={post.body} className={css.smallSticker} />
            ) : (
              <Txt variant="callout" numberOfLines={whole ? 0 : LONG.lines}>
                {shown}
              </Txt>
            )}
            {!whole && !isSticker(post) && isLong(shown, LONG.letters, LONG.lines) && (
              <Pressable className={css.join} onPress={() => setWhole(true)}>
                {text.browse.wholePost}
              </Pressable>
            )}
          </div>
          {hasMedia(post) && (
            <span className={`${css.thumb} ${css.large}`}>
              <PostMedia post={post} small />
              <PhotoCountBadge count={post.photos.length} />
            </span>
          )}
        </div>
        <div className={css.foot}>
          <ViewsLabel views={post.views} />
          <Translated post={post} />
          {!post.joined && (
            <SubscribeControl joined={false} busy={joining} compact onSubscribe={() => on.subscribe(post)} />
          )}
        </div>
      </div>
    </Pressable>
  )
})

/** As one of many pictures. */
export const GridTile = memoPost(function GridTile({ post, on }: Props) {
  const { text } = useI18n()
  // The foot has room for one figure: the views if there are some, otherwise the time. A post with
  // 0 views shows when it was written.
  const { title, conversationId, views, createdAt } = post
  // Colors the icon of a tile without a picture, and goes to the stylesheet as `--channel`. The
  // cast is needed because the style type knows no custom properties.
  const color = colorForId(conversationId)
  // Over a picture this is a caption of two lines, drawn only if the post has words of its own.
  // Without a picture it fills the tile with up to six lines. The label holds it in both cases, so
  // a picture without a caption is still described.
  const shown = shownText(post, text)
  return (
    <Pressable className={css.tile} accessibilityLabel={`${title}. ${shown}`} {...waysOf({ post, on })}>
      <span className={css.art} style={{ '--channel': color } as React.CSSProperties}>
        {hasMedia(post) ? (
          <>
            <PostMedia post={post} />
            <PhotoCountBadge count={post.photos.length} />
            {hasWords(post) && (
              <Txt className={css.caption} variant="callout" numberOfLines={2}>
                {shown}
              </Txt>
            )}
          </>
        ) : (
          <>
            <Icon name="chatbubble" size={20} color={color} />
            <Txt variant="callout" numberOfLines={6}>
              {shown}
            </Txt>
          </>
        )}
      </span>
      <span className={css.head}>
        <ChannelAvatar of={post} size={20} />
        <Txt className={css.words} variant="caption" numberOfLines={1}>
          {title}
        </Txt>
        {views > 0 ? (
          <Txt variant="caption" tone="muted">
            {views}
          </Txt>
        ) : (
          <When at={createdAt} />
        )}
      </span>
    </Pressable>
  )
})
