import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { photosOf } from '@/lib/media-kinds/photos'
import type { MessageView } from '@/lib/messenger/records/message'
import { shownText } from '@/lib/reactions/objectionable'
import { openLink, openTag } from '@/router/open-link'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { PhotoImage } from '@/ui/message/PhotoImage'
import { RichText } from '@/ui/text/RichText'
import css from './PostCard.module.css'

const HOLD_MS = 320
const SQUAREST = 4 / 3
const TALLEST = 1 / 2

type Props = { post: MessageView; count: number; onOpenPhoto: (index: number) => void; onMenu?: () => void }

/** The post that is talked about. */
export function PostCard({ post, count, onOpenPhoto, onMenu }: Props) {
  const { text, fill } = useI18n()
  const { clock } = useFormat()
  const { body, mine, sticker, views, createdAt } = post
  const photos = photosOf(post)
  const [first] = photos
  const shape = first?.width && first.height ? Math.max(TALLEST, first.width / first.height) : SQUAREST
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
          style={{ aspectRatio: shape }}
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
      {!sticker && body && (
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
        {count > 0 && <span className={css.count}>{fill(text.comments.count, { count })}</span>}
      </div>
    </Pressable>
  )
}
