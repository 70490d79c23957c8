/*
 * Builds the action sheet for whichever comment or post is open, and the quote picker that one of
 * its actions leads to. The entries depend on whose words they are, on rights in the conversation
 * and on the two flags for guarded and closed channels. Removing and banning go to the thread,
 * replying to the caller. Editing and quoting are written into the state kept for the post, which
 * the writing field reads. The picker has its own state, so it doesn't depend on the sheet staying
 * open.
 */
import { useState } from 'react'
import { useCommentTranslation } from '@/features/translation/entry'
import { useI18n } from '@/i18n/i18n'
import { copyPressed } from '@/lib/clipboard'
import { notice } from '@/lib/dialogs'
import type { Comment } from '@/lib/messenger/areas/comments'
import type { MessageView } from '@/lib/messenger/records/message'
import { isFrozen, may } from '@/lib/messenger/rights'
import { shownText } from '@/lib/reactions/objectionable'
import { serverNow } from '@/lib/server-time'
import { QuotePicker } from '@/ui/chat/QuotePicker'
import { useConversation } from '@/ui/conversation/useConversation'
import { ActionSheet, type SheetAction } from '@/ui/kit/ActionSheet'
import { shownAuthor } from './author'
import type { Thread } from './use-thread'
import { beginEdit, begunAt } from './writing'

/**
 * Ten minutes: 600,000 ms are 600 seconds.
 */
const EDITABLE_MS = 600_000

/**
 * Age is measured by the server's clock, not the device's. At exactly ten minutes the answer is
 * already no, and a date that can't be parsed gives NaN, which also compares as false.
 */
const isEditable = ({ createdAt }: Comment) => serverNow() - Date.parse(createdAt) < EDITABLE_MS
/** Nobody would see the words of a sticker. */
const isMyText = ({ mine, sticker }: Comment) => mine && !sticker

/** What a menu is open for. */
export type Opened = { comment: Comment } | { post: MessageView }

type Quotable = Pick<MessageView, 'id' | 'body'>

type Props = {
  opened: Opened | null
  onClose: () => void
  thread: Thread
  postId: string
  conversationId?: string
  /** Nothing may be copied out of the channel. */
  guarded: boolean
  /** Nobody writes there. */
  closed: boolean
  onReply: (commentId: string) => void
  onFocus: () => void
}

/** The menus of the post and of a comment, and what they open. */
export function Menus(props: Props) {
  const { opened, onClose, thread, postId, conversationId, guarded, closed, onReply, onFocus } = props
  const { text } = useI18n()
  const { comments: words, chat, profile } = text
  const { conversation } = useConversation(conversationId ?? '')
  const translation = useCommentTranslation(thread.comments, conversationId)
  const [quoting, quote] = useState<Quotable | null>(null)
  const begun = begunAt(postId)

  // The text passes through shownText first, so the clipboard gets what that yields and not the
  // raw body.
  const copy = (body: string, mine: boolean) => () => void copyPressed(shownText(body, mine), chat.copied)
  const quotes = (item: Quotable): SheetAction => ({
    key: 'quote',
    label: chat.quoteAction,
    icon: 'chatbox-ellipses-outline',
    onPress: () => quote(item),
  })
  const copies = ({ body, mine }: Pick<MessageView, 'body' | 'mine'>): SheetAction => ({
    key: 'copy',
    label: chat.copyAction,
    icon: 'copy-outline',
    onPress: copy(body, mine),
  })

  function commentActions(comment: Comment): SheetAction[] {
    const { id, body, mine, authorId } = comment
    const name = shownAuthor(comment, profile.noName)
    const offer = translation.offer(comment)
    const translate = {
      translate: chat.translateAction,
      original: chat.showOriginal,
      translation: chat.showTranslation,
    }
    const remove: SheetAction = {
      key: 'remove',
      label: words.remove,
      icon: 'trash-outline',
      danger: true,
      onPress: () => thread.remove(comment),
    }
    // The age is checked when the action is pressed, not when the menu is built. A menu left open
    // past the limit therefore shows the hint and doesn't begin an edit.
    const edit = () => (isEditable(comment) ? beginEdit(postId, comment) : notice(words.edit, words.editHint))
    // The order here is the order in the sheet. An entry whose condition fails leaves false, null
    // or undefined behind, which the filter at the end takes out.
    const all: (SheetAction | false | null | undefined)[] = [
      !closed && {
        key: 'reply',
        label: words.reply,
        icon: 'arrow-undo-outline',
        onPress: () => onReply(id),
      },
      Boolean(body.trim()) && !guarded && !closed && quotes(comment),
      Boolean(body.trim()) && !guarded && copies(comment),
      offer && {
        key: 'translate',
        label: translate[offer],
        icon: 'language-outline',
        onPress: () => translation.turn(comment),
      },
      isMyText(comment) &&
        !isFrozen(conversation) && {
          key: 'edit',
          label: words.edit,
          icon: 'create-outline',
          onPress: edit,
        },
      (mine || may(conversation, 'delete')) && remove,
      !mine &&
        conversationId !== undefined &&
        authorId !== null &&
        may(conversation, 'members') && {
          key: 'block',
          label: words.block,
          icon: 'ban-outline',
          danger: true,
          onPress: () => thread.ban(conversationId, authorId, name),
        },
    ]
    // The second test is needed because the typeof null is 'object' as well.
    return all.filter(action => typeof action === 'object' && action !== null)
  }

  /** The comment may have gone meanwhile. */
  function takeQuote({ id }: Quotable, fragment: string) {
    quote(null)
    // Null means that the post itself is quoted, undefined that the comment is no longer in the
    // list. The two must stay apart: the first goes on, the second begins nothing.
    const reply = id === postId ? null : thread.comments?.find(comment => comment.id === id)
    if (reply === undefined) return
    // The whole state is replaced, so an edit that was under way ends and a former reply or quote
    // is dropped.
    begun.set({ reply, quote: { id, text: fragment }, editing: null })
    onFocus()
  }

  // The two kinds are told apart by which key the object has. With nothing open both are null, and
  // the sheet gets no actions.
  const comment = opened && 'comment' in opened ? opened.comment : null
  const post = opened && 'post' in opened ? opened.post : null
  return (
    <>
      <ActionSheet
        visible={opened !== null}
        title={comment ? shownAuthor(comment, profile.noName) : undefined}
        copy={comment && isMyText(comment) && isEditable(comment) ? words.editHint : undefined}
        actions={
          comment
            ? commentActions(comment)
            : post && !guarded
              ? [...(closed ? [] : [quotes(post)]), copies(post)]
              : []
        }
        onClose={onClose}
      />
      <QuotePicker message={quoting} onClose={() => quote(null)} onQuote={takeQuote} />
    </>
  )
}
