/*
 * Draws the bars that can stand above the composer, for a message being answered or edited, for
 * waiting photos and for a copied picture. They share one frame with an icon, a stripe and a close
 * button, and differ in what they put between. None keeps state: what to show comes in as props,
 * and each press goes out through a callback.
 */
import type { ReactNode } from 'react'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import type { AlbumItem } from '@/lib/media-kinds/albums'
import { Glass } from '@/ui/backdrop/Glass'
import measures from '@/ui/chat/metrics.module.css'
import type { IconName } from '@/ui/kit/glyphs'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt } from '@/ui/kit/Txt'
import { QuoteThumbView } from '@/ui/message/QuoteThumbView'
import type { QuoteThumb } from '@/ui/message/quotes'
import css from './bars.module.css'
import { SmallPhoto } from './SmallPhoto'

/**
 * Side of the quoted message's thumbnail; the album's small photos get their size from the
 * stylesheet.
 */
const THUMB = 36
const MOST_THUMBS = 4

/** Bars above the composer leave the focus in its field. */
const keepFocus = (event: { preventDefault(): void }) => event.preventDefault()

type BarProps = { icon: IconName; edge: number; closeLabel: string; onClose: () => void; children: ReactNode }

/**
 * The mouse handler sits on the frame, so it also covers presses on buttons passed as children.
 * Preventing the default of mousedown stops the focus change but not the click that follows.
 */
const Bar = ({ icon, edge, closeLabel, onClose, children }: BarProps) => (
  <Glass
    className={`${measures.contextShell} ${css.bar}`}
    contentClassName={css.content}
    style={{ marginInline: edge }}
    radius={20}
    onMouseDown={keepFocus}
  >
    <Icon name={icon} size={20} color="var(--brand)" />
    <span className={`${measures.contextBar} ${css.stripe}`} />
    {children}
    <Pressable className={css.close} accessibilityLabel={closeLabel} onPress={onClose}>
      <Icon name="close" size={20} />
    </Pressable>
  </Glass>
)

/**
 * One line each: longer titles and bodies are cut, so the bar keeps its height.
 */
const Texts = ({ title, body }: { title: string; body: string }) => (
  <span className={css.texts}>
    <Txt className={css.title} variant="calloutStrong" numberOfLines={1}>
      {title}
    </Txt>
    <Txt variant="callout" tone="muted" numberOfLines={1}>
      {body}
    </Txt>
  </span>
)

/**
 * With `onPress` the texts become a button of their own, named by `pressLabel`; without it they
 * are plain text and `pressLabel` goes unused. The thumbnail stays outside that button either way.
 */
type ContextProps = {
  icon: IconName
  title: string
  body: string
  thumb?: QuoteThumb | null
  edge: number
  onCancel: () => void
  cancelLabel: string
  onPress?: () => void
  pressLabel?: string
}

/** The message that is being answered or edited. */
export const ComposerContext = ({
  icon,
  title,
  body,
  thumb,
  edge,
  onCancel,
  cancelLabel,
  onPress,
  pressLabel,
}: ContextProps) => (
  <Bar icon={icon} edge={edge} closeLabel={cancelLabel} onClose={onCancel}>
    {thumb && <QuoteThumbView thumb={thumb} size={THUMB} />}
    {onPress ? (
      <Pressable className={css.main} accessibilityLabel={pressLabel} onPress={onPress}>
        <Texts title={title} body={body} />
      </Pressable>
    ) : (
      <Texts title={title} body={body} />
    )}
  </Bar>
)

/**
 * `onOpen` belongs to the whole middle part, thumbnails included, and `onDrop` to the close
 * button.
 */
type AlbumProps = { photos: readonly AlbumItem[]; edge: number; onOpen: () => void; onDrop: () => void }

/** Photos that wait to be sent. */
export function AlbumDraftBar({ photos, edge, onOpen, onDrop }: AlbumProps) {
  const { chat } = useI18n().text
  // Counts all photos, also those that get no thumbnail.
  const count = useFormat().photos(photos.length)
  // Six photos give 2, shown as "+2" behind four thumbnails. Three give -1, and up to four in all
  // no number appears.
  const more = photos.length - MOST_THUMBS
  // Thumbnails are keyed by position, so the same photo may stand in the album twice without
  // clashing keys.
  return (
    <Bar icon="images-outline" edge={edge} closeLabel={chat.albumDraftDrop} onClose={onDrop}>
      <Pressable
        className={css.main}
        accessibilityLabel={`${chat.albumDraftTitle}: ${count}`}
        title={chat.albumDraftHint}
        onPress={onOpen}
      >
        {photos.slice(0, MOST_THUMBS).map((item, i) => (
          <SmallPhoto key={i} className={css.photo} item={item} />
        ))}
        {more > 0 && <Txt variant="calloutStrong">+{more}</Txt>}
        <Texts title={chat.albumDraftTitle} body={count} />
      </Pressable>
    </Bar>
  )
}

/** Offers to send a copied picture. */
export function ClipboardPhotoBar({
  edge,
  onPaste,
  onHide,
}: {
  edge: number
  onPaste: () => void
  onHide: () => void
}) {
  const { chat } = useI18n().text
  // Only the paste button accepts the picture; the texts beside it do not react to a press.
  return (
    <Bar icon="clipboard-outline" edge={edge} closeLabel={chat.clipPhotoHide} onClose={onHide}>
      <Texts title={chat.clipPhotoTitle} body={chat.clipPhotoBody} />
      <Pressable className={css.paste} accessibilityLabel={chat.clipPhotoPasteLabel} onPress={onPaste}>
        {chat.clipPhotoPaste}
      </Pressable>
    </Bar>
  )
}
