/*
 * Writes messages, edits, deletions, hidings and reactions to the backend, and copes with backends
 * that lack some of the columns or functions. What a refusal teaches is kept in the shared
 * `flags`, so later calls leave out what was refused. New messages go through `sent`, which lets
 * `insert` retry with less and turns the stored row into a view. Edits and deletions ask a
 * database function first and can fall back to changing the row itself.
 */
import { forgetLink } from '@/lib/backend/signed-links'
import { stickerEmoji } from '@/lib/media-kinds/stickers'
import type { MessagesApi } from '@/lib/messenger/areas/messages'
import { newUuid } from '@/lib/messenger/ids'
import { serverNowIso } from '@/lib/server-time'
import { answerOf } from '@/providers/messenger/remote/core/answer'
import { flags } from '@/providers/messenger/remote/core/flags'
import { type Inserted, insertOnce } from '@/providers/messenger/remote/core/insert-once'
import type { Row } from '@/providers/messenger/remote/core/live'
import {
  lostOnTheWay,
  missingFunction,
  type Refusal,
  rpcFailure,
} from '@/providers/messenger/remote/core/refusals'
import type { Remote } from '@/providers/messenger/remote/core/remote'
import { ATTACHMENTS, previewOf } from './attachments'
import { toMessageView } from './records'

/**
 * Stickers beyond the tenth are cut off silently; the message still goes out.
 */
const MOST_STICKERS = 10
/**
 * The topic isn't among these columns, which is why `sent` adds it from the row it was given.
 */
const RETURNED = 'id, body, sender_id, created_at, message_type, reply_to, edited_at'

/** The backend lacks a column of the row, or lets nobody write it. */
const columnRefused = ({ error }: Inserted) => ['PGRST204', '42703', '42501'].includes(error?.code ?? '')

/**
 * Here the column exists and only this value fails the check, which says nothing against other
 * effects.
 */
const effectNotAllowed = ({ error }: Inserted) =>
  error?.code === '23514' && error.message.includes('messages_effect_check')

/**
 * Gives a copy, so the full row stays at hand for a later try.
 */
const without = (row: Row, ...names: string[]): Row =>
  Object.fromEntries(Object.entries(row).filter(([name]) => !names.includes(name)))

export function sending(remote: Remote) {
  const { db, me } = remote

  /** Sends one message, under one id as long as the backend takes ids from the page. */
  function sender(clientId: string | null | undefined, signal?: AbortSignal) {
    // Chosen once per message, so that every retry names the same one. Null means that the row
    // goes out without an id.
    let id = flags.clientMessageIds ? clientId || newUuid() : null

    function send(row: Row) {
      // Asked back only if they were sent, since a backend without such a column would refuse to
      // return it too.
      const optional = ['reply_quote', 'effect', 'stickers'].filter(name => name in row)
      const columns = [RETURNED, ...optional].join(', ')
      return insertOnce(db, 'messages', id ? { id, ...row } : row, columns, signal)
    }

    /** For what may have been refused only because of its id. */
    async function sendWithoutId(row: Row, refused: Inserted): Promise<Inserted> {
      // Tells whether the id was to blame. If the row is refused in the same manner without it,
      // the id is put back and the first refusal stands; otherwise the flag is cleared and later
      // messages go without ids.
      const kept = id
      id = null
      const answer = await send(row)
      // A lost answer proves nothing about ids, so the flag stays as it is.
      if (lostOnTheWay(answer)) return answer
      if (columnRefused(answer)) {
        id = kept
        return refused
      }
      flags.clientMessageIds = false
      return answer
    }

    return { send, sendWithoutId, hasId: () => id !== null }
  }

  /** Older backends refuse what they don't know: the message goes out without it. */
  async function insert(row: Row, ...by: Parameters<typeof sender>): Promise<Inserted> {
    const { send, sendWithoutId, hasId } = sender(...by)
    const bare = without(row, 'reply_quote', 'effect')
    // Without an id in the row, a forbidden insert can't be the id's fault, so there is nothing
    // left to try here.
    const forbidden = ({ error }: Inserted) => error?.code === '42501' && hasId()

    // The tries go from the full row to the barest. On a backend without the effect column the
    // first is refused, the second goes without the effect, and `flags.colorEffects` turns false
    // if that gets past the refusal.
    let answer = await send(row)
    if (forbidden(answer)) answer = await sendWithoutId(row, answer)
    if (row.effect && (columnRefused(answer) || effectNotAllowed(answer))) {
      // Taken before `answer` is overwritten: if only the value was refused, the flag has to stay
      // on for other effects.
      const effectAlone = effectNotAllowed(answer)
      answer = await send(without(row, 'effect'))
      if (!effectAlone && !lostOnTheWay(answer) && !columnRefused(answer)) flags.colorEffects = false
    }
    // Reached with the refusal of whichever try came last. `bare` lacks the effect as well, so
    // that can't be refused again.
    if (row.reply_quote && columnRefused(answer)) {
      answer = await send(bare)
      if (!lostOnTheWay(answer) && !columnRefused(answer)) flags.quoteColumn = false
    }
    // Both the id and an extra column may be forbidden. Then the first try without the id failed
    // too and put it back, and only now, with the extras gone, can leaving it out succeed.
    if ((row.effect || row.reply_quote) && forbidden(answer)) answer = await sendWithoutId(bare, answer)
    return answer
  }

  async function sent(row: Row, ...by: Parameters<typeof sender>) {
    const stored = await answerOf(insert(row, ...by))
    return { ...toMessageView(remote, stored), topicId: row.topic_id ?? null }
  }

  /**
   * Changes the row itself where a function can't. What is forbidden changes no row and gives no error, so only the
   * row's id tells that it worked.
   */
  async function changeRow(messageId: string, change: Row, refusal: Refusal) {
    const { data } = await db.from('messages').update(change).eq('id', messageId).select('id').maybeSingle()
    // Throws the refusal of the function that was asked first, as this way gives no error of its
    // own.
    if (!data) throw refusal
  }

  // A failed read counts as not deleted, and the caller then goes on to change the row itself.
  async function isDeleted(messageId: string): Promise<boolean> {
    const { data } = await db.from('messages').select('deleted_at').eq('id', messageId).maybeSingle()
    return Boolean(data?.deleted_at)
  }

  async function removeFiles(messageId: string, paths: string[]) {
    // Each path stands for two stored objects, the file and its preview, so two paths name four.
    await db.storage.from(ATTACHMENTS).remove(paths.flatMap(path => [path, previewOf(path)]))
    await db.from('message_attachments').delete().eq('message_id', messageId)
    paths.forEach(forgetLink)
  }

  return {
    // Empty options leave no key in the row at all, so older backends aren't asked for columns
    // they may lack. A quote goes along only with a message to reply to, and only if something is
    // left after trimming.
    sendMessage: (conversationId, body, replyToId, topicId, quote, effect, clientId, stickers = [], signal) =>
      sent(
        {
          conversation_id: conversationId,
          sender_id: me.id,
          body,
          reply_to: replyToId ?? null,
          ...(stickers.length && { stickers: stickers.slice(0, MOST_STICKERS) }),
          ...(topicId && { topic_id: topicId }),
          ...(replyToId && quote?.trim() && flags.quoteColumn && { reply_quote: quote.trim() }),
          ...(effect && flags.colorEffects && { effect }),
        },
        clientId,
        signal,
      ),

    // The sticker's id travels as the body; `message_type` is what makes it a sticker.
    sendSticker: (conversationId, stickerId, replyToId, topicId, clientId) =>
      sent(
        {
          conversation_id: conversationId,
          sender_id: me.id,
          body: stickerId,
          message_type: 'sticker',
          sticker_emoji: stickerEmoji(stickerId) ?? null,
          reply_to: replyToId ?? null,
          ...(topicId && { topic_id: topicId }),
        },
        clientId,
      ),

    editMessage: (messageId, body) =>
      answerOf(db.rpc('edit_message', { p_message: messageId, p_body: body })).catch(async refusal => {
        // Only a missing function opens the second way. A real refusal, such as for a message one
        // may not edit, is passed on.
        if (!missingFunction(refusal)) throw refusal
        await changeRow(messageId, { body, edited_at: serverNowIso() }, refusal)
      }),

    async deleteMessage(messageId) {
      // Read before the deletion, as the rows may be out of reach afterwards and `removeFiles`
      // needs their paths.
      const { data } = await db.from('message_attachments').select('storage_path').eq('message_id', messageId)
      await answerOf(db.rpc('delete_message', { p_message: messageId })).catch(async refusal => {
        // Its answer was lost, or somebody was faster.
        if (await isDeleted(messageId)) return
        // Unlike in `editMessage`, any refusal leads here, and it is thrown only if the row can't
        // be changed either.
        await changeRow(messageId, { deleted_at: serverNowIso(), body: '' }, refusal)
      })
      const paths = (data ?? []).map(({ storage_path }) => storage_path as string).filter(Boolean)
      // The message is gone, whatever becomes of its files.
      if (paths.length) await removeFiles(messageId, paths).catch(() => {})
    },

    async hideMessages(messageIds) {
      if (!messageIds.length) return
      await answerOf(db.rpc('hide_messages', { p_messages: messageIds })).catch(refusal => {
        // From now on `canHideMessages` answers false, but this call still fails, since nothing
        // was hidden.
        if (missingFunction(refusal)) flags.hideMessages = false
        throw rpcFailure(refusal)
      })
    },

    canHideMessages: () => flags.hideMessages,

    async toggleReaction(messageId, emoji, on, stickerId) {
      const row = { message_id: messageId, user_id: me.id, emoji }
      const reactions = () => db.from('message_reactions')
      // Matches message, person and emoji, not the sticker, so `stickerId` plays no part in taking
      // a reaction back.
      if (!on) {
        await answerOf(reactions().delete().match(row))
        return
      }
      const sticker = stickerId && flags.stickerReactions ? { sticker: stickerId } : null
      let answer = await reactions().insert({ ...row, ...sticker })
      // Without the column the reaction is sent once more as its plain emoji, and later ones skip
      // the sticker from the start.
      if (sticker && ['PGRST204', '42703'].includes(answer.error?.code ?? '')) {
        flags.stickerReactions = false
        answer = await reactions().insert(row)
      }
      // One that is there already is what was wished for.
      if (answer.error?.code !== '23505') await answerOf(Promise.resolve(answer))
    },
  } satisfies Partial<MessagesApi>
}
