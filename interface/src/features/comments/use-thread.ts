/*
 * Gives a screen the comments of one post and the actions on them. The list comes from the shared
 * followed threads, and each action that alters it passes its request through change, with a step
 * for showing it early, for accepting the result, or both. Sending and reacting show at once;
 * editing and removing wait for the server. Sending also empties the field and the begun reply,
 * and puts them back if it fails. Failures are reported through attempt, so callers needn't catch
 * them.
 */
import { useI18n } from '@/i18n/i18n'
import { attempt } from '@/lib/attempt'
import { askConfirm, notice } from '@/lib/dialogs'
import { holdText } from '@/lib/drafts/hold-text'
import { hasDbCode } from '@/lib/errors/errors'
import { haptics } from '@/lib/haptics'
import { inTurn } from '@/lib/in-turn'
import { stickerEmoji } from '@/lib/media-kinds/stickers'
import { accountScope } from '@/lib/messenger/account-scope'
import type { Comment } from '@/lib/messenger/areas/comments'
import { newUuid } from '@/lib/messenger/ids'
import { serverNowIso } from '@/lib/server-time'
import { useAuth } from '@/providers/auth/auth'
import { useMessenger } from '@/providers/messenger/context'
import { useFollowed } from '@/providers/messenger/followed'
import { draftIdOf, hasReaction, withBody, withComment, without, withReaction } from './changes'
import { threads } from './threads'
import { begunAt, emptyField, fieldKey, giveBack, idFor, nothing, quoteOf } from './writing'

const FORBIDDEN = '42501'

/** The comments of a post, and what can be done with them. What fails is told wherever the person is by then. */
export function useThread(postId: string) {
  const api = useMessenger()
  const { profile } = useAuth()
  const { comments: words, common } = useI18n().text
  const { value, error, loading, reload, change } = useFollowed(threads, postId)
  const begun = begunAt(postId)

  // The comment as it looks before the server has it. Its id carries the draft mark, by which the
  // sent one is later matched to it.
  const draftOf = (
    id: string,
    draft: Pick<Comment, 'body' | 'sticker' | 'replyTo' | 'replyQuote'>,
  ): Comment => ({
    ...draft,
    id: draftIdOf(id),
    messageId: postId,
    authorId: profile?.id ?? null,
    authorName: profile?.displayName ?? '',
    authorColor: profile?.avatarColor ?? 'var(--brand)',
    authorNameColor: profile?.nameColor ?? null,
    authorAvatarUrl: profile?.avatarUrl,
    createdAt: serverNowIso(),
    editedAt: null,
    mine: true,
  })

  /** Text, or a sticker by its id. */
  async function send(text: string, sticker: string | null = null) {
    // A sticker travels with its emoji as the body, or a smiley if none is known. Text that is
    // blank after trimming isn't sent.
    const body = sticker ? (stickerEmoji(sticker) ?? '🙂') : text.trim()
    if (!body) return
    // Must be read before the store is reset below, as the request, the draft and a later restore
    // need the reply and quote.
    const now = begun.get()
    const { reply } = now
    const quote = quoteOf(now, postId)
    const id = sticker ? newUuid() : idFor(postId, body)
    // Noted before the wait, since another account may be in use when the answer comes.
    const stillMine = accountScope(api)
    haptics.select()
    begun.set(nothing)
    if (!sticker) emptyField(postId)
    const held = sticker ? null : holdText(fieldKey(postId), body)
    const draft = draftOf(id, { body, sticker, replyTo: reply?.id ?? null, replyQuote: quote })
    const request = () => api.sendComment(postId, body, reply?.id ?? null, quote, sticker, id)
    // The draft appears at once. The sent comment is then added only if no entry has its key, so
    // 'draft-7' and '7' don't stand side by side.
    const sending = change({
      request,
      show: withComment(draft),
      accept: (all, sent: Comment) => withComment(sent)(all),
    }).catch(error => {
      // A refusal for lack of rights is told as closed comments; other errors pass unchanged.
      throw hasDbCode(error, FORBIDDEN) ? new Error(words.closed) : error
    })
    const arrived = await attempt(() => sending, { title: words.sendFailed, otherwise: common.retry })
    held?.letGo()
    if (arrived) return
    // Under another account, the words go back only through what was held, and the state begun
    // there isn't touched.
    if (!stillMine()) return held?.giveBack()
    if (!sticker) giveBack(postId, id, body)
    const since = begun.get()
    // Whatever the person has begun since wins, and the old reply and quote fill only the gaps. A
    // quote that didn't apply when sending isn't brought back.
    begun.set({ ...since, reply: since.reply ?? reply, quote: since.quote ?? (quote ? now.quote : null) })
  }

  /** Answers whether it is saved. */
  const edit = ({ id }: Comment, text: string) => {
    const body = text.trim()
    const request = () => api.editComment(id, body)
    // There is no early display, so the list keeps the old words until the server agrees. The time
    // of the edit is taken at that moment.
    return attempt(() => change({ request, accept: all => withBody(id, body, serverNowIso())(all) }), {
      title: words.editFailed,
      otherwise: common.retry,
    })
  }

  function remove({ id }: Comment) {
    const request = () => api.deleteComment(id)
    // Runs only after the question is confirmed. The comment stays visible until it is deleted, so
    // a failure needs no undoing.
    const run = () =>
      void attempt(() => change({ request, accept: without(id) }), {
        title: words.removeFailed,
        otherwise: common.retry,
      })
    askConfirm(
      words.removeTitle,
      words.removeCopy,
      { label: words.remove, danger: true, onPress: run },
      common.cancel,
    )
  }

  function react(comment: Comment, emoji: string) {
    const { id } = comment
    // The wanted state is settled at the press and sent along, so the display and the request
    // agree on on or off.
    const on = !hasReaction(comment, emoji)
    haptics.tap()
    // Two quick presses must not overtake each other.
    const request = () => inTurn(`comment ${id} ${emoji}`, () => api.toggleCommentReaction(id, emoji, on))
    void attempt(() => change({ request, show: withReaction(id, emoji, on) }), {
      title: common.error,
      otherwise: common.retry,
    })
  }

  // Asks first, and confirms with a notice only on success. The name is put in by a function
  // because a plain replacement string would treat signs such as $& in it specially. The comments
  // themselves aren't changed here.
  function ban(conversationId: string, personId: string, name: string) {
    const failed = { title: words.blockFailed, otherwise: common.retry }
    const run = async () => {
      if (await attempt(() => api.banMember(conversationId, personId), failed)) notice(words.blocked, name)
    }
    askConfirm(
      words.blockTitle,
      words.blockCopy.replace('{name}', () => name),
      { label: words.block, danger: true, onPress: run },
      common.cancel,
    )
  }

  return { comments: value, error, loading, reload, send, edit, remove, react, ban }
}

export type Thread = ReturnType<typeof useThread>
