/*
 * Draws a post of the feed as a block with its head, words, media, row of actions and, if there is
 * one, the top reply. Everything one can do goes up through `on`, with the post as the argument,
 * so the block changes no post itself. Its only state is whether a long text has been unfolded,
 * kept in `Content`. Likes, counts and the joined mark come in with the post, while `joining`
 * tells that a subscription is under way.
 */
import { type ReactNode, useState } from 'react'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import type { FeedPost, FeedReplier } from '@/lib/messenger/areas/channels'
import { colorForId } from '@/theme/tokens'
import { Avatar } from '@/ui/kit/Avatar'
import type { IconName } from '@/ui/kit/glyphs'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import { Txt } from '@/ui/kit/Txt'
import { memoPost } from './memo-post'
import { ChannelAvatar, PlainPhoto, PostMedia, PostStickers, ViewsLabel, When } from './PostParts'
import { firstLetter, hasMedia, hasPictures, isLong, markedText, shownText } from './post-text'
import css from './ThreadPost.module.css'

/** What can be done with a post. The functions stay the same for the life of the list. */
export type PostActions = Record<
  'open' | 'subscribe' | 'menu' | 'like' | 'reply' | 'repost' | 'share',
  (post: FeedPost) => void
>

type Props = {
  post: FeedPost
  /** One is just subscribing to its channel. */
  joining: boolean
  /**
   * One set of functions serves every block, since each gets its post when called. A function made
   * anew for each drawing would break the promise given at `PostActions`.
   */
  on: PostActions
}

/**
 * How long a press must last, in milliseconds, before it asks for the menu.
 */
const HOLD_MS = 350
/**
 * `isLong` gets both limits to decide whether the button for the whole post is needed, and `lines`
 * also cuts the text itself. Change the two uses together, or text may be cut with no button to
 * unfold it.
 */
const LONG = { letters: 280, lines: 6 }
/**
 * So many small avatars stand before the count of other replies. Further ones are left out, as the
 * count already covers them.
 */
const REPLIERS = 2

/** A post as one reads it in the feed. It is drawn again only when something in it has changed. */
export const ThreadPost = memoPost(function ThreadPost({ post, joining, on }: Props) {
  const { text } = useI18n()
  // `topReply` decides both the `thread` class beside the avatar and whether `Replies` is drawn.
  // `Replies` stands outside the large pressable, so a press there asks to reply and does not open
  // the post.
  const { topReply, joined, title } = post
  return (
    <article
      className={css.post}
      data-post={post.id}
      // Arrow keys lead from post to post.
      data-item=""
      tabIndex={-1}
      aria-label={`${title}. ${shownText(post, text)}`}
      onKeyDown={event => {
        // Key events bubble up from the buttons inside. Without the check of the target, Enter on
        // the like button would open the post as well. A held key repeats, and only its first
        // event counts.
        if (event.key !== 'Enter' || event.repeat || event.target !== event.currentTarget) return
        event.preventDefault()
        on.open(post)
      }}
      onContextMenu={event => {
        // Only a menu asked for on the block itself is handled here, as by the menu key while the
        // block has the focus. What lies inside has its own `onMenu`, and would otherwise ask
        // twice.
        if (event.target !== event.currentTarget) return
        event.preventDefault()
        on.menu(post)
      }}
    >
      <Pressable
        className={css.entry}
        accessibilityRole="none"
        onPress={() => on.open(post)}
        delayLongPress={HOLD_MS}
        onLongPress={() => on.menu(post)}
        onMenu={() => on.menu(post)}
      >
        <div className={css.main}>
          <div className={css.head}>
            <Pressable
              className={css.title}
              focusable={false}
              accessibilityLabel={`${title}. ${shownText(post, text)}`}
              onPress={() => on.open(post)}
              onMenu={() => on.menu(post)}
            >
              <Txt variant="bodyStrong" numberOfLines={1}>
                {title}
              </Txt>
            </Pressable>
            <When at={post.createdAt} />
            <Pressable
              className={css.more}
              hitSlop={8}
              accessibilityLabel={text.chat.report}
              onPress={() => on.menu(post)}
            >
              <Icon name="ellipsis-horizontal" size={18} />
            </Pressable>
          </div>
          <Content post={post} />
          <Actions post={post} on={on} />
        </div>
        <div className={`${css.side} ${topReply ? css.thread : ''}`}>
          <ChannelAvatar of={post} size={36} />
          {!joined && (
            <Pressable
              className={css.plus}
              hitSlop={8}
              accessibilityLabel={text.browse.subscribe}
              aria-busy={joining || undefined}
              onPress={() => on.subscribe(post)}
            >
              {joining ? <Spinner size={12} /> : <Icon name="add" size={14} />}
            </Pressable>
          )}
        </div>
      </Pressable>
      {topReply && <Replies post={post} onReply={() => on.reply(post)} />}
    </article>
  )
})

function Content({ post }: { post: FeedPost }) {
  const { text, fill } = useI18n()
  // Once set, this is not taken back here: the button goes away and the text stays unfolded for as
  // long as the component is mounted.
  const [whole, setWhole] = useState(false)
  const { forwardComment, forwardedName, translation } = post
  const shown = shownText(post, text)
  // The marked text is only a test here; what gets drawn is `shown`. A post with pictures and no
  // marked text gets no words, and one without pictures gets `shown` in any case.
  const words = markedText(post, text) || !hasPictures(post) ? shown : ''
  const cut = !whole && isLong(shown, LONG.letters, LONG.lines)
  return (
    <>
      {forwardComment && <Txt>{forwardComment}</Txt>}
      {forwardedName && (
        <span className={css.source}>
          <Icon name="repeat" size={14} />
          <Txt variant="caption" tone="muted" numberOfLines={1}>
            {fill(text.chat.forwardedFrom, { name: forwardedName })}
          </Txt>
        </span>
      )}
      {words && <Txt numberOfLines={whole ? 0 : LONG.lines}>{words}</Txt>}
      {cut && (
        <Pressable className={css.rest} onPress={() => setWhole(true)}>
          {text.browse.wholePost}
        </Pressable>
      )}
      <PostStickers post={post} />
      {hasMedia(post) && <Media post={post} />}
      {translation && (
        <Txt variant="caption" tone="faint">
          {text.chat.translated}
        </Txt>
      )}
    </>
  )
}

/**
 * Drawn only for posts that pass `hasMedia`. There are at most two halves: the first is left to
 * `PostMedia`, which knows covers and videos, the second is a plain photo. With five photos, two
 * are drawn and the second carries "+3".
 */
function Media({ post }: { post: FeedPost }) {
  const { photos } = post
  const [, second] = photos
  // Two photos or more make a pair, exactly one stands alone, and with none it must be a video.
  const shape = second ? css.pair : photos.length ? css.one : css.film
  return (
    <div className={`${css.media} ${shape}`}>
      <span className={css.half}>
        <PostMedia post={post} />
      </span>
      {second && (
        <span className={css.half}>
          <PlainPhoto url={second} />
          {photos.length > 2 && <span className={css.hidden}>+{photos.length - 2}</span>}
        </span>
      )}
    </div>
  )
}

function Actions({ post, on }: Pick<Props, 'post' | 'on'>) {
  const { browse } = useI18n().text
  // For `comments`, null and 0 differ: null takes the reply button away, while 0 keeps it and only
  // hides the number. `liked` falls back to false so that the heart is announced as a button that
  // is not pressed, rather than as one that cannot be.
  const { liked = false, likes, comments, reposts, views } = post
  return (
    <div className={css.actions}>
      <ThreadAction
        icon={liked ? 'heart' : 'heart-outline'}
        label={browse.like}
        count={likes}
        pressed={liked}
        onPress={() => on.like(post)}
      />
      {comments !== null && (
        <ThreadAction
          icon="chatbubble-outline"
          label={browse.reply}
          count={comments}
          onPress={() => on.reply(post)}
        />
      )}
      <ThreadAction icon="repeat" label={browse.repost} count={reposts} onPress={() => on.repost(post)} />
      <ThreadAction icon="paper-plane-outline" label={browse.share} onPress={() => on.share(post)} />
      <span className={css.views}>
        <ViewsLabel views={views} />
      </span>
    </div>
  )
}

type ActionProps = { icon: IconName; label: string; count?: number; pressed?: boolean; onPress: () => void }

/**
 * An action without a count, such as sharing, falls back to 0 and shows no number. With a count of
 * 12 the label becomes the name, a comma and 12, so it is read out too. `pressed` is left
 * undefined for actions that do not switch, which keeps `aria-pressed` off them.
 */
function ThreadAction({ icon, label, count = 0, pressed, onPress }: ActionProps) {
  return (
    <Pressable
      className={`${css.action} ${pressed ? css.liked : ''}`}
      hitSlop={6}
      accessibilityLabel={count > 0 ? `${label}, ${count}` : label}
      aria-pressed={pressed}
      onPress={onPress}
    >
      <Icon name={icon} size={19} />
      {count > 0 && count}
    </Pressable>
  )
}

/**
 * `colorOf` is the text from which a color is made when the replier brings none.
 */
type ReplierProps = { of: FeedReplier; colorOf: string; size: number }

const ReplierAvatar = ({ of, colorOf, size }: ReplierProps) => (
  <Avatar
    size={size}
    label={firstLetter(of.name)}
    color={of.avatarColor || colorForId(colorOf)}
    url={of.avatarUrl}
  />
)

/**
 * May be drawn only for a post with a `topReply`; the caller checks that, and the `!` below rely
 * on it. Both the reply and the row under it lead to the same `onReply`.
 */
function Replies({ post, onReply }: { post: FeedPost; onReply: () => void }) {
  const { text } = useI18n()
  const { counted } = useFormat()
  // The small avatars have no id of their own to take a color from, so post id and position stand
  // in: the first gets the color of `id:0`, the second that of `id:1`.
  const { id, topReply, comments, repliers = [] } = post
  const { name, createdAt, authorId } = topReply!
  // Only a sticker has no words.
  const body = topReply!.body || text.chats.previewSticker
  // The top reply is already drawn, so it is taken off the count: 5 comments leave 4 others. Null
  // or 0 comments would give -1 and are held at 0, which hides the row.
  const others = Math.max(0, (comments ?? 0) - 1)
  return (
    <>
      <Pressable className={css.reply} accessibilityLabel={`${name}: ${body}`} onPress={onReply}>
        <span className={css.side}>
          <ReplierAvatar of={topReply!} colorOf={authorId || topReply!.id} size={28} />
        </span>
        <span className={css.main}>
          <span className={css.head}>
            <Txt variant="calloutStrong" numberOfLines={1}>
              {name}
            </Txt>
            <When at={createdAt} />
          </span>
          <Txt variant="callout" numberOfLines={3}>
            {body}
          </Txt>
        </span>
      </Pressable>
      {others > 0 && (
        <Row onPress={onReply}>
          {repliers.slice(0, REPLIERS).map((replier, index) => (
            <ReplierAvatar key={index} of={replier} colorOf={`${id}:${index}`} size={18} />
          ))}
          <Txt variant="callout" tone="muted">
            {counted(others, text.browse.moreRepliesOne, text.browse.moreReplies)}
          </Txt>
        </Row>
      )}
    </>
  )
}

const Row = ({ onPress, children }: { onPress: () => void; children: ReactNode }) => (
  <Pressable className={css.others} onPress={onPress}>
    {children}
  </Pressable>
)
