/*
 * Stacks the parts of a bubble from header to time and decides where the time goes. The words are
 * settled first, translated or original, because the link card, the body and the fit of the time
 * all depend on them. If the time fits in the last line, Body is told how much room its items
 * take; otherwise Meta stands below, or as a chip on a bare bubble.
 */
import { useId } from 'react'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { previewable } from '@/lib/messenger/link-previews'
import { shownText, useObjectionableFilter } from '@/lib/reactions/objectionable'
import { firstLinkOf } from '@/lib/text/rich'
import measures from '@/ui/chat/metrics.module.css'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import { Txt } from '@/ui/kit/Txt'
import { richTimeFits } from '@/ui/text/RichText'
import { Body } from './body-views'
import { type BubbleKind, isBare } from './bubble-kind'
import type { BubbleProps } from './bubble-props'
import type { BubbleSizes } from './bubble-sizes'
import css from './Content.module.css'
import { Header, hasHeader, Note } from './Header'
import { LinkCard } from './LinkCard'
import { Meta, metaRoom, useMeta } from './Meta'
import { Media } from './media-views'

/**
 * Bubble adds these three. Content takes them out of the rest, since Media and Body get a `kind`
 * of their own: only their part of it.
 */
type Props = BubbleProps & { kind: BubbleKind; sizes: BubbleSizes; own: boolean }

/** The link whose page is shown under a text; none under anything else. */
function cardLink({ media, body }: BubbleKind, words: string): string | null {
  // Only the first link is tried: if it can't be previewed, a later one isn't looked at. The words
  // are those on screen, so a translation's link counts, not the original's.
  const link = body === 'text' && !media ? firstLinkOf(words) : null
  return link && previewable(link) ? link : null
}

/** What stands inside a bubble, from the sender's name to the time. */
export function Content({ kind, sizes, own, ...props }: Props) {
  const { message, translated, showOriginal, onComments, onLink, onPlayLink, onReplayEffect, onFailed } =
    props
  const { text, fill } = useI18n()
  // Its result isn't used here. shownText below is a plain function and couldn't by itself make
  // React draw again.
  useObjectionableFilter()
  const items = useMeta(props, own)
  const filled = own && !isBare(kind)
  // An empty or missing translation falls back to the body, whatever `showOriginal` says.
  const words = shownText((!showOriginal && translated) || message.body, message.mine)
  const link = cardLink(kind, words)
  // A poll of null is still awaited; undefined means that the message has none, and nothing waits.
  const waits = message.mediaMissing || message.poll === null
  const wordy = kind.body === 'text'
  // What would come between the words and the time, or a bubble with no ground of its own. A
  // handler for comments is enough, even at a count of 0, as the bar is drawn then too.
  const closed = isBare(kind) || waits || link || translated || message.suggestedName || onComments
  const inline = wordy && !closed && richTimeFits(words)
  // Short plain text gives 'inline'; the same text with a link card gives 'below'; a bare bubble
  // gives 'chip' in any case.
  const place = inline ? 'inline' : isBare(kind) ? 'chip' : 'below'
  return (
    <>
      {hasHeader(props) && <Header {...props} filled={filled} />}
      {kind.media && (
        <Media {...props} kind={kind.media} sizes={sizes} filled={filled} top={!hasHeader(props)} />
      )}
      {kind.body && (
        <Body
          {...props}
          kind={kind.body}
          sizes={sizes}
          filled={filled}
          words={words}
          room={inline ? metaRoom(items) : undefined}
        />
      )}
      {waits && (
        <span className={css.loading}>
          <Spinner size={14} /> {text.chat.mediaLoading}
        </span>
      )}
      {link && (
        <LinkCard
          url={link}
          onOpen={() => onLink(link)}
          onPlay={onPlayLink && (embed => onPlayLink(embed, link))}
        />
      )}
      {translated && (wordy || !kind.body) && <TranslationNote {...props} />}
      {message.suggestedName && (
        <Note upright>{fill(text.postQueue.creditLine, { handle: message.suggestedName })}</Note>
      )}
      {onComments && <CommentsBar count={message.commentsCount ?? 0} onPress={onComments} />}
      <Meta {...{ items, place, onReplayEffect, onFailed }} />
    </>
  )
}

/**
 * The caption offers the other version: the translation while the original is shown, and the
 * original while the translation is. Without a handler it stays as a line that can't be pressed.
 */
function TranslationNote({ showOriginal, onToggleOriginal }: BubbleProps) {
  const { chat } = useI18n().text
  return (
    <Pressable className={css.translation} disabled={!onToggleOriginal} onPress={onToggleOriginal}>
      <Txt variant="caption" tone="muted">
        {showOriginal ? chat.showTranslation : `${chat.translated} · ${chat.showOriginal}`}
      </Txt>
    </Pressable>
  )
}

function CommentsBar({ count, onPress }: { count: number; onPress: () => void }) {
  // The bar's label is a fixed text, so the count is tied to it as a description; at 0 there is
  // nothing to describe. The id has to be unique, as many messages on a page can have a bar.
  const id = useId()
  const { open, countOne, count: some, none } = useI18n().text.comments
  const { counted } = useFormat()
  return (
    <Pressable
      className={`${measures.commentsBar} ${css.comments}`}
      accessibilityLabel={open}
      aria-describedby={count > 0 ? id : undefined}
      onPress={onPress}
    >
      <Icon name="chatbubble-outline" size={16} />
      <span id={id}>{count > 0 ? counted(count, countOne, some) : none}</span>
    </Pressable>
  )
}
