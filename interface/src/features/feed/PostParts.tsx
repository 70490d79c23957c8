/*
 * Draws the pieces that the post layouts are put together from: the channel's avatar, the time,
 * the pictures, the stickers and the small counters. None of them keeps state; they work from
 * their props and the text and format hooks. `PostMedia` makes the main choice: it hands a post
 * with a video and no photos to `VideoCover`, and otherwise draws the cover or, without one, the
 * first photo. The counters and the sticker row draw nothing when there is too little to show, so
 * callers can place them unasked.
 */
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import type { FeedPost, FeedVideo } from '@/lib/messenger/areas/channels'
import { useByClock } from '@/lib/today'
import { colorForId } from '@/theme/tokens'
import { Avatar } from '@/ui/kit/Avatar'
import { Icon } from '@/ui/kit/Icon'
import { Picture } from '@/ui/kit/Picture'
import { Txt } from '@/ui/kit/Txt'
import { PhotoImage } from '@/ui/message/PhotoImage'
import { StickerImage } from '@/ui/stickers/StickerImage'
import css from './PostParts.module.css'
import { firstLetter, shownText, videoOf } from './post-text'

// What every way to draw a post shares.

const STICKERS = 4

type ChannelProps = { of: Pick<FeedPost, 'conversationId' | 'title' | 'avatarUrl'>; size: number }

/**
 * Needs only three fields, so a post and a channel of the feed both fit. The color is taken from
 * the conversation id, so it does not depend on the title.
 */
export const ChannelAvatar = ({ of, size }: ChannelProps) => (
  <Avatar
    size={size}
    label={firstLetter(of.title)}
    color={colorForId(of.conversationId)}
    url={of.avatarUrl}
    channel
  />
)

/** When it was written, as lists tell it. */
export function When({ at }: { at: string }) {
  const { listTime } = useFormat()
  return (
    <Txt className={css.when} variant="caption" tone="muted">
      {useByClock(() => listTime(at))}
    </Txt>
  )
}

type VideoProps = { video: FeedVideo; small?: boolean }

/** A video's first picture, in the whole of its box. */
export function VideoCover({ video, small = false }: VideoProps) {
  const { chats } = useI18n().text
  const { callDuration } = useFormat()
  // A missing length counts as 0. So does one under half a second: 400 ms rounds to 0 and the
  // label is left out, while 1500 ms gives 2.
  const seconds = Math.round((video.durationMs ?? 0) / 1000)
  return (
    <span className={`${css.video} ${small ? css.small : ''}`} role="img" aria-label={chats.previewVideo}>
      {video.posterUrl && <PhotoImage path={video.posterId} url={video.posterUrl} lazy />}
      <span className={css.play}>
        <Icon name="play" size={small ? 13 : 24} />
      </span>
      {!small && seconds > 0 && <span className={css.duration}>{callDuration(seconds)}</span>}
    </span>
  )
}

/** The first picture of a post that has any, in the whole of its box. */
export function PostMedia({ post, small }: { post: FeedPost; small?: boolean }) {
  const { browse } = useI18n().text
  const { photos, cover } = post
  const video = videoOf(post)
  // Photos go before the video. Past this line a post without a cover must have a photo, because
  // `photos[0]` is taken for granted.
  if (!photos.length && video) return <VideoCover video={video} small={small} />
  return (
    <span className={css.photo} role="img" aria-label={browse.photo}>
      {cover ? (
        <PhotoImage
          path={cover.path}
          url={cover.url}
          previewPath={cover.previewPath}
          preview={cover.previewUrl}
          lazy
        />
      ) : (
        <PlainPhoto url={photos[0]!} />
      )}
    </span>
  )
}

export const PlainPhoto = ({ url }: { url: string }) => (
  <Picture className={css.plain} src={url} loading="lazy" />
)

/** A sticker that is the post, or those that stand among its words. */
export function PostStickers({ post }: { post: FeedPost }) {
  const { text } = useI18n()
  const { kind, body, stickers = [] } = post
  const name = shownText(post, text)
  // In a sticker post the body is the sticker's id, not words. The name serves as the label and as
  // what stands in its place.
  if (kind === 'sticker')
    return (
      <span role="img" aria-label={name}>
        <StickerImage id={body} className={css.sticker} otherwise={<Txt>{name}</Txt>} />
      </span>
    )
  // At most four are drawn and the rest are counted: six stickers give four pictures and "+2". The
  // key is the index because one sticker may stand there twice.
  return (
    stickers.length > 0 && (
      <span className={css.stickers}>
        {stickers.slice(0, STICKERS).map((id, index) => (
          <StickerImage key={index} id={id} play={false} lazy />
        ))}
        {stickers.length > STICKERS && `+${stickers.length - STICKERS}`}
      </span>
    )
  )
}

/**
 * A single photo needs no number, so the badge begins at two.
 */
export const PhotoCountBadge = ({ count }: { count: number }) =>
  count > 1 && (
    <span className={css.count}>
      <Icon name="images" size={12} />
      {count}
    </span>
  )

export const ViewsLabel = ({ views, color }: { views: number; color?: string }) =>
  views > 0 && (
    <span className={css.views} style={{ color }}>
      <Icon name="eye-outline" size={14} />
      {views}
    </span>
  )
