/*
 * Draws one message of the chat preview as a notice, as a bare sticker or round video, or as a
 * bubble with media, words and time. `peekMedia` decides first whether media may be shown at all;
 * where it gives null, `peekWords` describes the message in text. Photos are the one thing here
 * that reacts to a press, and `onPhoto` leaves the opening to the parent.
 */
import type { ReactNode } from 'react'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import type { ConversationKind } from '@/lib/messenger/records/conversation'
import type { Attachment, MessageView } from '@/lib/messenger/records/message'
import { shownText } from '@/lib/reactions/objectionable'
import { plainText } from '@/lib/text/rich'
import { usePalette } from '@/theme/provider'
import { nameTone } from '@/theme/tokens'
import { noticeWords } from '@/ui/chat-list/preview'
import { Pressable } from '@/ui/kit/Pressable'
import { FilmStill } from '@/ui/message/FilmStill'
import { PhotoAlbum } from '@/ui/message/PhotoAlbum'
import { PhotoImage } from '@/ui/message/PhotoImage'
import { StickerBubble } from '@/ui/message/StickerBubble'
import { type PeekMedia, peekMedia, type peekSizes, peekWords } from './media'
import css from './PreviewMessages.module.css'

const STICKER = 112
const NOTE = 140

type Props = {
  message: MessageView
  before: MessageView | undefined
  kind: ConversationKind
  isProtected: boolean
  sizes: ReturnType<typeof peekSizes>
  onPhoto: (photos: readonly Attachment[], index: number) => void
}

/** A message as it looks in its chat, without all that one could do with it. */
export function PreviewMessage({ message, before, kind, isProtected, sizes, onPhoto }: Props) {
  const { text } = useI18n()
  const format = useFormat()
  const { body, mine, system, senderId, senderName } = message
  if (system) return <span className={css.notice}>{noticeWords(message, text)}</span>

  // In a channel the person's own posts are drawn like the others, not as own messages.
  const own = mine && kind !== 'channel'
  // The name heads a run of messages by one sender and comes again after a notice. For Ann, Ann,
  // notice, Ann it stands on the first and the last. The first message of the list has no
  // `before`, so its sender counts as new.
  const headed = kind === 'group' && !mine && senderName && (before?.system || before?.senderId !== senderId)
  const name = headed && <SenderName message={message} />
  const time = format.clock(message.createdAt)
  const media = peekMedia(message, isProtected)
  // These two go without a bubble, so the time gets a pill of its own. The body of a sticker is
  // its id, not words to show.
  if (media?.kind === 'sticker' || (media?.kind === 'video' && media.round))
    return (
      <div className={`${css.bare} ${own ? css.own : ''}`}>
        {name}
        {media.kind === 'sticker' ? (
          <StickerBubble id={body} emoji={message.stickerEmoji} size={STICKER} />
        ) : (
          <FilmStill video={media.video} width={NOTE} height={NOTE} />
        )}
        <span className={css.pill}>{time}</span>
      </div>
    )
  // With media in view only the caption is needed; without it `peekWords` also names the kind, as
  // in "Photo · The sea". If a picture has no caption, `words` is empty and the time is laid over
  // the picture.
  const words = media ? shownText(plainText(body), mine) : peekWords(message, text, format)
  return (
    <div
      className={`${css.bubble} ${own ? css.own : ''} ${media ? css.framed : ''}`}
      style={media ? { width: sizes.width } : undefined}
      data-contrast="edge"
    >
      {name}
      {media && (
        <div className={css.media}>
          <Media media={media} sizes={sizes} onPhoto={onPhoto} />
          {!words && <span className={css.over}>{time}</span>}
        </div>
      )}
      {words && (
        <span className={css.words}>
          {words}
          <span className={css.time}>{`\u00A0\u00A0 ${time}`}</span>
        </span>
      )}
    </div>
  )
}

function SenderName({ message }: { message: MessageView }): ReactNode {
  const { scheme } = usePalette()
  // The tone for the current scheme comes first, then the sender's own colour, then the accent, so
  // a name is never without a colour.
  const color = nameTone(message.senderNameColor, scheme) ?? message.senderColor ?? 'var(--accent)'
  return (
    <span className={css.name} style={{ color }}>
      {message.senderName}
    </span>
  )
}

/**
 * Stickers are excluded because `PreviewMessage` has returned before it gets here with one.
 */
type MediaProps = Pick<Props, 'sizes' | 'onPhoto'> & { media: Exclude<PeekMedia, { kind: 'sticker' }> }

function Media({ media, sizes, onPhoto }: MediaProps) {
  const { chat } = useI18n().text
  const { width, heightOf } = sizes
  if (media.kind === 'video')
    return <FilmStill video={media.video} width={width} height={heightOf(media.video)} />
  const { photos } = media
  // An album reports which photo was pressed; a single photo is index 0.
  if (photos.length > 1)
    return (
      <PhotoAlbum photos={photos} width={width} label={chat.photo} onOpen={index => onPhoto(photos, index)} />
    )
  // `peekMedia` gives the kind 'photos' only for a list that is not empty, which is what the
  // `photo!` below relies on.
  const [photo] = photos
  const { path, url, previewPath, previewUrl } = photo!
  return (
    <Pressable
      className={css.photo}
      style={{ height: heightOf(photo!) }}
      accessibilityLabel={chat.photo}
      onPress={() => onPhoto(photos, 0)}
    >
      <PhotoImage {...{ path, url, previewPath }} preview={previewUrl} />
    </Pressable>
  )
}
