/*
 * Draws one post for a look into a channel, with no buttons to like, reply or share. Photos come
 * first and can be pressed, which hands the whole post to `onPhotos`; a video is drawn only when
 * there are no photos, and as a plain cover. Below follow stickers, words with working links and
 * tags, then views and time.
 */
import { memo } from 'react'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import type { FeedPost } from '@/lib/messenger/areas/channels'
import { openLink, openTag } from '@/router/open-link'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt } from '@/ui/kit/Txt'
import { RichText } from '@/ui/text/RichText'
import css from './ChannelPreview.module.css'
import { PhotoCountBadge, PostMedia, PostStickers, VideoCover, ViewsLabel } from './PostParts'
import { hasPictures, markedText, shownText, videoOf } from './post-text'

type Props = { post: FeedPost; onPhotos: (post: FeedPost) => void }

/** A post as members see it in the channel, without what only they can do. */
export const PreviewPost = memo(function PreviewPost({ post, onPhotos }: Props) {
  const { text } = useI18n()
  const { clock } = useFormat()
  const { photos, views, createdAt } = post
  const video = videoOf(post)
  // Marked text wins. Without it, a post with pictures stays wordless, and any other falls back to
  // `shownText`, so that it does not stand empty.
  const words = markedText(post, text) || (hasPictures(post) ? '' : shownText(post, text))
  return (
    <article className={css.post}>
      {photos.length ? (
        <Pressable
          className={`${css.media} ${css.photos}`}
          accessibilityLabel={text.browse.photo}
          onPress={() => onPhotos(post)}
        >
          <PostMedia post={post} />
          <PhotoCountBadge count={photos.length} />
        </Pressable>
      ) : (
        video && (
          <div className={`${css.media} ${css.film}`}>
            <VideoCover video={video} />
          </div>
        )
      )}
      <PostStickers post={post} />
      {words && <RichText className={css.words} body={words} onLink={openLink} onTag={openTag} />}
      <span className={css.about}>
        <ViewsLabel views={views} />
        <Txt variant="caption" tone="muted">
          {clock(createdAt)}
        </Txt>
      </span>
    </article>
  )
})
