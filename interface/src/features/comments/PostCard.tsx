/*
 * Draws the post above its comments: the first photo or another medium, then the words, then a
 * line with views, time and the number of comments. A photo takes precedence, and Still is asked
 * only where there is none. Words come either as a card text or as rich text, not both, and a
 * sticker's body isn't shown as text. The menu opens by a long press, by the menu event or by the
 * button, all through the same callback. Without that callback the button is left out.
 */
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { isVideoNote, mediaLabel } from '@/lib/media-kinds/media-kinds'
import { attachmentsOf, photosOf } from '@/lib/media-kinds/photos'
import type { Attachment, MessageView } from '@/lib/messenger/records/message'
import { shownText } from '@/lib/reactions/objectionable'
import { openLink, openTag } from '@/router/open-link'
import { cardWords } from '@/ui/chat-list/preview'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt } from '@/ui/kit/Txt'
import { FilmStill } from '@/ui/message/FilmStill'
import { PhotoImage } from '@/ui/message/PhotoImage'
import { StickerBubble } from '@/ui/message/StickerBubble'
import { RichText } from '@/ui/text/RichText'
import css from './PostCard.module.css'

/**
 * Milliseconds a press must last before it opens the menu.
 */
const HOLD_MS = 320
const SQUAREST = 4 / 3
const TALLEST = 1 / 2
const STICKER = 112
const NOTE = 140

/**
 * Width divided by height, but not below 1/2, so a tall picture can't fill the screen: 500 by 2000
 * would be 0.25 and becomes 0.5. Wide pictures aren't limited, so 3000 by 1000 stays 3. A missing
 * or zero side gives 4/3, which also avoids dividing by zero.
 */
const shapeOf = ({ width, height }: Attachment) =>
  width && height ? Math.max(TALLEST, width / height) : SQUAREST

type Props = { post: MessageView; count: number; onOpenPhoto: (index: number) => void; onMenu?: () => void }

/** The post that is talked about. */
export function PostCard({ post, count, onOpenPhoto, onMenu }: Props) {
  const { text } = useI18n()
  const { clock, counted } = useFormat()
  // An undefined number of views hides the eye, while 0 is shown.
  const { body, mine, sticker, views, createdAt } = post
  const card = cardWords(body, text)
  const photos = photosOf(post)
  // Undefined for a post without photos. Only this one is drawn, so a press opens index 0, and the
  // badge reads 1/3 for three photos.
  const [first] = photos
  return (
    <Pressable
      accessibilityRole="none"
      className={css.card}
      delayLongPress={HOLD_MS}
      onLongPress={onMenu}
      onMenu={onMenu}
    >
      {first && (
        <Pressable
          className={css.photo}
          style={{ aspectRatio: shapeOf(first) }}
          accessibilityLabel={text.chat.photo}
          onPress={() => onOpenPhoto(0)}
          onMenu={onMenu}
        >
          <PhotoImage
            full
            className={css.picture}
            path={first.path}
            url={first.url}
            previewPath={first.previewPath}
            preview={first.previewUrl}
          />
          {photos.length > 1 && <span className={css.number}>1/{photos.length}</span>}
        </Pressable>
      )}
      {!first && <Still post={post} />}
      {card && <Txt>{card}</Txt>}
      {!sticker && !card && body && (
        <RichText className={css.words} body={shownText(body, mine)} onLink={openLink} onTag={openTag} />
      )}
      <div className={css.meta}>
        {views !== undefined && (
          <>
            <Icon name="eye-outline" size={14} />
            <span>{views}</span>
          </>
        )}
        <span>{clock(createdAt)}</span>
        {count > 0 && (
          <span className={css.count}>{counted(count, text.comments.countOne, text.comments.count)}</span>
        )}
        {onMenu && (
          <Pressable className={css.more} hitSlop={6} accessibilityLabel={text.chat.more} onPress={onMenu}>
            <Icon name="ellipsis-horizontal" size={18} />
          </Pressable>
        )}
      </div>
    </Pressable>
  )
}

/** What a post without photos shows besides its words. Nothing plays here. */
function Still({ post }: { post: MessageView }) {
  const { text } = useI18n()
  const format = useFormat()
  const { body, sticker, stickerEmoji, mediaMissing } = post
  // For a sticker the body holds its id, which is why the card must not print it as words.
  if (sticker) return <StickerBubble id={body} emoji={stickerEmoji} size={STICKER} />
  // Only the first attachment is shown, whatever else the post carries.
  const [media] = attachmentsOf(post)
  // A plain text post ends here and shows nothing. The loading words appear only where media are
  // known to be missing.
  if (!media) return mediaMissing && <Txt tone="muted">{text.chat.mediaLoading}</Txt>
  // Asked before the kind, so a video note gets its fixed square and not the frame shaped by its
  // sides.
  if (isVideoNote(media)) return <FilmStill video={media} width={NOTE} height={NOTE} />
  if (media.kind === 'video')
    return (
      <div className={css.photo} style={{ aspectRatio: shapeOf(media) }}>
        <FilmStill video={media} width="100%" height="100%" />
      </div>
    )
  // Audio and every remaining kind get one line with an icon and a label.
  return (
    <span className={css.file}>
      <Icon name={media.kind === 'audio' ? 'mic' : 'document'} size={18} />
      <Txt>{mediaLabel(post, text, format)}</Txt>
    </span>
  )
}
