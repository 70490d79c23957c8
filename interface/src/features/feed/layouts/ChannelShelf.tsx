/*
 * Draws a channel with a head and a row of its latest posts that scrolls sideways, and reports
 * which cards were looked at. `useSeenCards` measures the row, `seenCards` turns width and scroll
 * into posts, and after a second of rest their ids go to `onSeen`. The actions in the head take a
 * post, so the channel's first one stands for the channel.
 */
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import type { FeedPost } from '@/lib/messenger/areas/channels'
import { createAlarms, later } from '@/lib/timers'
import { Pressable } from '@/ui/kit/Pressable'
import { TabStop } from '@/ui/kit/TabStop'
import { Txt } from '@/ui/kit/Txt'
import { StickerImage } from '@/ui/stickers/StickerImage'
import { memoPost } from '../memo-post'
import { ChannelAvatar, PhotoCountBadge, PostMedia, ViewsLabel, When } from '../PostParts'
import { hasMedia, shownText } from '../post-text'
import { type BlockActions, isSticker, MenuButton } from './blocks'
import { type FeedChannel, seenCards } from './channels'
import css from './layouts.module.css'
import { SubscribeControl } from './SubscribeControl'

const HOLD_MS = 350
/**
 * The row is measured by a timer after a scroll, not within the scroll event, which comes far too
 * often to draw again each time.
 */
const SCROLL_MS = 200
const SEEN_MS = 1000

type Props = {
  channel: FeedChannel
  joining: boolean
  on: BlockActions
  /** The shelf itself is on the screen. */
  visible: boolean
  /** Gets the ids of the posts that were looked at for a second. */
  onSeen: (ids: string[]) => void
}

/** A channel of the feed with its latest posts in a row. */
export function ChannelShelf({ channel, joining, on, visible, onSeen }: Props) {
  const { subscribers } = useFormat()
  // The channel must have at least one post: the head passes `first!` to every action.
  const [first] = channel.posts
  const row = useRef<HTMLDivElement>(null)
  useSeenCards(row, channel.posts, visible, onSeen)
  return (
    <section className={css.shelf}>
      <div className={css.shelfHead}>
        <Pressable
          className={css.channel}
          onPress={() => on.open(first!)}
          onLongPress={() => on.menu(first!)}
          onMenu={() => on.menu(first!)}
          delayLongPress={HOLD_MS}
        >
          <ChannelAvatar of={channel} size={44} />
          <span className={css.texts}>
            <Txt variant="bodyStrong" numberOfLines={1}>
              {channel.title}
            </Txt>
            <Txt variant="caption" tone="muted" numberOfLines={1}>
              @{channel.handle} · {subscribers(channel.subscribers)}
            </Txt>
          </span>
        </Pressable>
        <SubscribeControl
          joined={channel.joined}
          busy={joining}
          compact
          onSubscribe={() => on.subscribe(first!)}
        />
        <MenuButton post={first!} on={on} />
      </div>
      <TabStop ref={row} className={css.cards}>
        {channel.posts.map(post => (
          <ShelfCard key={post.id} post={post} onOpen={on.open} />
        ))}
      </TabStop>
    </section>
  )
}

/**
 * Tells `onSeen` about the cards in view once they have stayed the same for `SEEN_MS` while the
 * shelf is visible. It does not remember what it told, so cards that come back into view are told
 * again.
 */
function useSeenCards(
  row: React.RefObject<HTMLDivElement | null>,
  posts: readonly FeedPost[],
  visible: boolean,
  onSeen: Props['onSeen'],
) {
  // With a width of 0 nothing has been measured yet. The observer reports once as soon as it
  // starts to observe, so the first measure needs no scroll.
  const [view, setView] = useState({ width: 0, scrolled: 0 })
  useLayoutEffect(() => {
    const area = row.current!
    const alarms = createAlarms()
    // In a row that runs from right to left `scrollLeft` is negative, hence the absolute value.
    const look = () => setView({ width: area.clientWidth, scrolled: Math.abs(area.scrollLeft) })
    const scrolled = () => alarms.set('look', SCROLL_MS, look)
    const resized = new ResizeObserver(look)
    resized.observe(area)
    area.addEventListener('scroll', scrolled, { passive: true })
    return () => {
      // A measure still waiting must not run once the row is gone.
      alarms.stopAll()
      resized.disconnect()
      area.removeEventListener('scroll', scrolled)
    }
  }, [row])

  // The ids become one string so that the effect below compares them by value. A new array with
  // the same cards would start the second over at each drawing. An id may hold no comma, as `tell`
  // splits the string there again.
  const seen = seenCards(posts, view.width, view.scrolled)
    .map(({ id }) => id)
    .join()
  // As an effect event it calls the latest `onSeen` without being a dependency, so a new callback
  // does not restart the wait.
  const tell = useEffectEvent(() => onSeen(seen.split(',')))
  // What `later` returns is the effect's cleanup, which runs when the cards or the visibility
  // change. An empty string means no card is in view, and then no wait begins.
  useEffect(() => (visible && seen ? later(SEEN_MS, tell) : undefined), [visible, seen])
}

type CardProps = { post: FeedPost; onOpen: (post: FeedPost) => void }

const ShelfCard = memoPost(function ShelfCard({ post, onOpen }: CardProps) {
  const { text } = useI18n()
  const shown = shownText(post, text)
  // Beside a picture the words get two lines; alone they may fill seven.
  const media = hasMedia(post)
  return (
    <Pressable className={css.card} accessibilityLabel={shown} onPress={() => onOpen(post)}>
      {media && (
        <span className={css.cardMedia}>
          <PostMedia post={post} small />
          <PhotoCountBadge count={post.photos.length} />
        </span>
      )}
      <span className={css.cardText}>
        {isSticker(post) ? (
          <StickerImage id={post.body} className={css.sticker} />
        ) : (
          <Txt variant="callout" numberOfLines={media ? 2 : 7}>
            {shown}
          </Txt>
        )}
      </span>
      <span className={css.foot}>
        <ViewsLabel views={post.views} />
        <When at={post.createdAt} />
      </span>
    </Pressable>
  )
})
