/*
 * Draws one comment with its author, the quote or comment it answers, its text or sticker, its
 * translation and its reactions. Touch, mouse and keyboard all end in the callbacks of `on`, which
 * get just the comment's id, so the row leaves it to the parent to find the comment and act. A
 * comment whose id is a draft's is drawn without a menu and reacts to none of the row's gestures.
 * What is kept here is only the reaction burst; whether the reaction bar is open comes in as
 * `picked`.
 */
import {
  type CSSProperties,
  type KeyboardEvent,
  type MouseEvent,
  memo,
  type PointerEvent,
  useRef,
  useState,
} from 'react'
import { useTranslatedComment } from '@/features/translation/entry'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { dropWordSelection, useNoDoubleClickSelect } from '@/lib/context-menu'
import type { Comment } from '@/lib/messenger/areas/comments'
import { isDraft } from '@/lib/messenger/ids'
import { shownText } from '@/lib/reactions/objectionable'
import { useDoubleTapReaction } from '@/lib/reactions/reactions'
import { plainText, quotePlain } from '@/lib/text/rich'
import { useContactName } from '@/providers/messenger/contact-names'
import { openLink, openTag } from '@/router/open-link'
import { router } from '@/router/router'
import { usePalette } from '@/theme/provider'
import { nameTone } from '@/theme/tokens'
import { Avatar } from '@/ui/kit/Avatar'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt } from '@/ui/kit/Txt'
import { QuickBurst, type Shot } from '@/ui/message/QuickBurst'
import { useQuickTap } from '@/ui/message/quick-tap'
import { ReactionChip } from '@/ui/message/ReactionChip'
import { StickerBubble } from '@/ui/message/StickerBubble'
import '@/ui/message/springs.css'
import swipe from '@/ui/message/swipe.module.css'
import { followTouch } from '@/ui/message/touch'
import { RichText } from '@/ui/text/RichText'
import type { CommentActions } from './actions'
import { shownAuthor } from './author'
import css from './CommentRow.module.css'
import { hasReaction } from './changes'
import { ReactionBar } from './ReactionBar'

/**
 * Milliseconds of holding until `followTouch` reports a long press.
 */
const HOLD_MS = 320
const STICKER = 132
/** Up to here the row follows the finger, then ever more slowly. */
const LOOSE = 90
/**
 * Beyond the limit a quarter of the way counts: 130 gives 90 + 40 / 4 = 100.
 */
const follows = (distance: number) => Math.min(distance, LOOSE) + Math.max(0, distance - LOOSE) / 4

type Props = {
  comment: Comment
  /** The comment that it answers, while that is there. */
  answered: Comment | undefined
  /**
   * With `postBody`, this describes the post for a quote that isn't taken from another comment.
   */
  postMine: boolean
  postBody: string
  /** Its reactions are open. */
  picked: boolean
  /**
   * The same object has to come in on each draw, or `memo` can't spare the row.
   */
  on: CommentActions
}

/** A comment. It is drawn again only when something in it has changed. */
export const CommentRow = memo(function CommentRow({ comment, picked, on, ...rest }: Props) {
  const { id, mine, sticker, body, reactions } = comment
  const { chat } = useI18n().text
  const row = useRef<HTMLElement>(null)
  // The key grows with each shot, so the same emoji twice in a row still counts as a new burst.
  const [shot, setShot] = useState<Shot | null>(null)
  const double = useDoubleTapReaction()
  const translation = useTranslatedComment(comment)
  const draft = isDraft(id)
  // Without a handler there is no double tap at all: when it is switched off, when the comment
  // carries no `reactions`, or while it is a draft.
  const quick = useQuickTap(
    double.on && reactions && !draft
      ? () => {
          // A double click also selects the word under it, which isn't meant here.
          dropWordSelection()
          // The burst is left out when the emoji is there already, but `react` is called in both
          // cases.
          if (!hasReaction(comment, double.emoji))
            setShot(last => ({ key: (last?.key ?? 0) + 1, emoji: double.emoji }))
          on.react(id, double.emoji)
        }
      : undefined,
  )
  // Double clicks select words as usual when no quick reaction is set.
  useNoDoubleClickSelect(row, quick !== undefined)

  const touch = (event: PointerEvent<HTMLElement>) => {
    // A mouse that starts on the words may be selecting them. Fingers, and presses beside the
    // words, are never treated as a selection.
    const words = (event.target as Element).closest(`.${css.words}`) !== null
    // While the reaction bar is open, a press must not start another hold or swipe.
    if (draft || picked) return
    followTouch(event.nativeEvent, event.currentTarget, {
      selects: words && event.pointerType === 'mouse',
      holdMs: HOLD_MS,
      longPress: () => on.hold(id),
      reply: () => on.reply(id),
      follows,
    })
  }

  const openMenu = (event: MouseEvent) => {
    if (draft) return
    // Keeps the browser's own menu away, for a finger's long press too.
    event.preventDefault()
    // A finger's long press ends in this event too, and has opened it already.
    const { pointerType } = event.nativeEvent as globalThis.PointerEvent
    if (pointerType !== 'touch') on.hold(id)
  }
  // Enter counts only when the row itself has the focus. On a link or button inside it, the key
  // belongs to that element, and a key held down must not open the bar again and again.
  const key = (event: KeyboardEvent) => {
    if (draft || event.key !== 'Enter' || event.repeat || event.target !== event.currentTarget) return
    event.preventDefault()
    on.hold(id)
  }

  return (
    <article
      ref={row}
      className={`${swipe.swiped} ${css.row} ${draft ? css.draft : ''}`}
      // Arrow keys lead from comment to comment.
      data-item={draft ? undefined : ''}
      tabIndex={draft ? undefined : -1}
      onPointerDown={touch}
      onContextMenu={openMenu}
      onKeyDown={key}
    >
      <Pressable accessibilityRole="none" className={css.body} onPress={quick}>
        <Author comment={comment} />
        <div className={css.column}>
          <NameLine comment={comment} />
          <Answered comment={comment} {...rest} />
          {sticker ? (
            <span role="img" aria-label={body}>
              <StickerBubble id={sticker} emoji={body} size={STICKER} />
            </span>
          ) : (
            <RichText
              className={css.words}
              body={shownText(translation && !translation.isOriginal ? translation.text : body, mine)}
              onLink={openLink}
              onTag={openTag}
            />
          )}
          {!sticker && translation && (
            <Pressable className={css.note} onPress={translation.turn}>
              {translation.isOriginal ? chat.showTranslation : `${chat.translated} · ${chat.showOriginal}`}
            </Pressable>
          )}
          {reactions && reactions.length > 0 && (
            <div className={css.reactions}>
              {reactions.map(reaction => (
                <ReactionChip
                  key={reaction.emoji}
                  owner={id}
                  reaction={{ ...reaction, sticker: null }}
                  onPress={() => on.react(id, reaction.emoji)}
                />
              ))}
            </div>
          )}
        </div>
        {!draft && (
          <Pressable
            className={css.more}
            hitSlop={6}
            accessibilityLabel={chat.more}
            onPress={() => on.menu(id)}
          >
            <Icon name="ellipsis-horizontal" size={18} />
          </Pressable>
        )}
        {shot && <QuickBurst shot={shot} />}
      </Pressable>
      {picked && <ReactionBar comment={comment} on={on} />}
    </article>
  )
})

/** Follows one's own names for people. */
function useAuthorName(comment: Comment): string {
  const { profile } = useI18n().text
  // Called for its subscription alone: the result is unused, and the name is read by `shownAuthor`
  // below.
  useContactName(comment.authorId)
  return shownAuthor(comment, profile.noName)
}

function Author({ comment }: { comment: Comment }) {
  // The button is off for one's own comments and without an `authorId`, which is what makes the
  // `!` in its press handler hold. The avatar's letter is taken by spreading the name, so an emoji
  // of two code units isn't cut in half. The fallback `·` gives a nameless author a first
  // character.
  const { mine, authorId, authorColor, authorAvatarUrl } = comment
  const name = useAuthorName(comment)
  return (
    <Pressable
      className={css.author}
      accessibilityLabel={name}
      disabled={mine || !authorId}
      onPress={() => router.push({ pathname: '/person/[id]', params: { id: authorId! } })}
    >
      <Avatar
        size={34}
        label={[...shownAuthor(comment, '·')][0]!.toUpperCase()}
        color={authorColor}
        url={authorAvatarUrl}
      />
    </Pressable>
  )
}

function NameLine({ comment }: { comment: Comment }) {
  const { comments } = useI18n().text
  const { clock } = useFormat()
  const { scheme } = usePalette()
  const { mine, authorNameColor, createdAt, editedAt } = comment
  // The author's chosen colour comes first, then the brand colour for one's own name. Otherwise it
  // stays undefined and the text keeps its usual colour.
  const color = nameTone(authorNameColor, scheme) ?? (mine ? 'var(--brand)' : undefined)
  return (
    <div className={css.head}>
      <Txt variant="calloutStrong" numberOfLines={1} style={{ color }}>
        {useAuthorName(comment)}
      </Txt>
      <Txt className={css.time} variant="caption" tone="faint">
        {editedAt && `${comments.edited} · `}
        {clock(createdAt)}
      </Txt>
    </div>
  )
}

/** What it answers, or the words that it quotes. */
function Answered({ comment, answered, postMine, postBody }: Omit<Props, 'picked' | 'on'>) {
  // There are three outcomes: a quote with its title, a short line with the answered comment, or
  // nothing.
  const { comments, profile } = useI18n().text
  const { scheme } = usePalette()
  const quote = comment.replyQuote?.trim()
  const tone = nameTone(answered?.authorNameColor, scheme)
  // The cast is needed because `CSSProperties` doesn't know custom properties.
  const style = { '--tone': tone } as CSSProperties
  // Without an answered comment the title is that of a quote from the post.
  const name = answered ? answered.authorName.trim() || profile.noName : comments.quotePost
  // A quote is shown when its source is known: the answered comment, or the post if there is no
  // `replyTo`. With a `replyTo` whose comment isn't found, it is left out, as it would otherwise
  // be titled as the post's words.
  if (quote && (answered || !comment.replyTo))
    return (
      <div className={`${css.quote} ${tone ? css.toned : ''}`} style={style}>
        <div className={css.quoted}>
          <Txt className={css.quoteTitle} variant="caption">
            {name}
          </Txt>
          <Txt variant="callout" numberOfLines={4}>
            {shownText(quotePlain(quote, answered?.body ?? postBody), answered?.mine ?? postMine)}
          </Txt>
        </div>
        <span className={css.quoteMark} aria-hidden>
          ”
        </span>
      </div>
    )
  // Reached without a usable quote. If the answered comment isn't there either, the row shows just
  // its own text.
  if (!answered) return null
  return (
    <div className={css.quote} style={style}>
      <Txt variant="callout" numberOfLines={2}>
        <span className={css.answeredName}>{name}: </span>
        {shownText(plainText(answered.body), answered.mine)}
      </Txt>
    </div>
  )
}
