import { type Comment, type CommentsApi, MOST_COMMENTS } from '@/lib/messenger/areas/comments'
import { groupReactions } from '@/lib/messenger/comment-reactions'
import { newUuid } from '@/lib/messenger/ids'
import { colorForId, validNameColor } from '@/theme/tokens'
import { answerOf } from './core/answer'
import { avatarUrl } from './core/avatars'
import { flags } from './core/flags'
import { type Inserted, insertOnce } from './core/insert-once'
import { climbDown, type Extra } from './core/ladder'
import { openLive, type Row } from './core/live'
import { lostOnTheWay, missingFunction, missingTable } from './core/refusals'
import type { Remote } from './core/remote'
import { names, withNameColors } from './message/columns'

const MOST_SEEN = 300
const MOST_REACTIONS = 2000

const WRITTEN = 'id, message_id, author_id, body, sticker, created_at, edited_at, reply_to'
const AUTHOR = 'profiles:author_id(display_name, avatar_color, avatar_path)'

const extras: readonly Extra[] = [
  {
    flag: 'commentQuote',
    add: select => `${select}, reply_quote`,
    unknown: error => error?.code === '42703' || Boolean(error?.message.includes('reply_quote')),
  },
  { flag: 'colorEffects', add: withNameColors, unknown: names(/name_color/) },
]

/** The backend has no quotes here, or lets nobody write them; the last also says that the comments are closed. */
const quoteRefused = ({ error }: Inserted) => ['PGRST204', '42703', '42501'].includes(error?.code ?? '')

export function comments({ db, me }: Remote) {
  function commentOf(row: Row): Comment {
    const mine = row.author_id === me.id
    const { display_name, avatar_color, avatar_path, name_color } = row.profiles ?? {}
    return {
      id: row.id,
      messageId: row.message_id,
      authorId: row.author_id,
      authorName: (mine ? me.displayName : display_name) ?? '',
      authorColor: (mine ? me.avatarColor : avatar_color) || colorForId(row.author_id ?? row.id),
      authorNameColor: mine ? (me.nameColor ?? null) : validNameColor(name_color),
      authorAvatarUrl: avatarUrl(db, avatar_path) ?? (mine ? me.avatarUrl : undefined),
      body: row.body,
      sticker: row.sticker ?? null,
      createdAt: row.created_at,
      editedAt: row.edited_at ?? null,
      mine,
      replyTo: row.reply_to ?? null,
      replyQuote: row.reply_quote ?? null,
    }
  }

  /** Null: they can't be read. */
  async function reactionsOf(postId: string) {
    if (!flags.commentReactions) return null
    const { data, error } = await db
      .from('comment_reactions')
      .select('comment_id, user_id, emoji, created_at')
      .eq('message_id', postId)
      .order('created_at', { ascending: false })
      .limit(MOST_REACTIONS)
    if (missingTable(error)) flags.commentReactions = false
    if (error) return null
    const given = new Map<string, { by: string; emoji: string }[]>()
    for (const { comment_id, user_id, emoji } of data.toReversed())
      given.set(comment_id, [...(given.get(comment_id) ?? []), { by: user_id, emoji }])
    return given
  }

  async function insert(row: Row, quote: string | undefined): Promise<Inserted> {
    const send = (quoted: Row) =>
      insertOnce(db, 'post_comments', { ...row, ...quoted }, [WRITTEN, ...Object.keys(quoted)].join(', '))
    if (!quote || !flags.commentQuote) return send({})
    const answer = await send({ reply_quote: quote })
    if (!quoteRefused(answer)) return answer
    const plain = await send({})
    if (!lostOnTheWay(plain) && !quoteRefused(plain)) flags.commentQuote = false
    return plain
  }

  return {
    async listComments(postId) {
      const read = climbDown(
        [{ select: `${WRITTEN}, ${AUTHOR}` }],
        select =>
          db
            .from('post_comments')
            .select(select)
            .eq('message_id', postId)
            .order('created_at', { ascending: false })
            .order('id', { ascending: false })
            .limit(MOST_COMMENTS),
        extras,
      )
      const [rows, reactions] = await Promise.all([answerOf<Row[]>(read as never), reactionsOf(postId)])
      return rows.toReversed().map(row => ({
        ...commentOf(row),
        ...(reactions && { reactions: groupReactions(reactions.get(row.id) ?? [], me.id) }),
      }))
    },

    async toggleCommentReaction(commentId, emoji, on) {
      const reactions = db.from('comment_reactions')
      if (!on) {
        await answerOf(reactions.delete().match({ comment_id: commentId, user_id: me.id, emoji }))
        return
      }
      const answer = await reactions.insert({ comment_id: commentId, emoji })
      // One that is there already is what was wished for.
      if (answer.error?.code !== '23505') await answerOf(Promise.resolve(answer))
    },

    async sendComment(postId, body, replyTo, quote, stickerId, clientId = newUuid()) {
      const row = {
        id: clientId,
        message_id: postId,
        body: body.trim(),
        reply_to: replyTo ?? null,
        ...(stickerId && { sticker: stickerId }),
      }
      const stored = await answerOf(insert(row, quote?.trim()))
      if (!stored) throw new Error('no_subject')
      return commentOf(stored)
    },

    async editComment(commentId, body) {
      const change = db.from('post_comments').update({ body: body.trim() }).eq('id', commentId)
      const changed = await answerOf(change.select('id'))
      if (!changed.length) throw new Error('no_subject')
    },

    async deleteComment(commentId) {
      const comments = () => db.from('post_comments')
      const gone = await answerOf(comments().delete().eq('id', commentId).select('id'))
      // What one may not delete stays, without an error.
      if (gone.length) return
      if ((await answerOf(comments().select('id').eq('id', commentId))).length) throw new Error('not_admin')
    },

    async setPostComments(postId, off) {
      const { error } = await db.rpc('set_post_comments', { p_message: postId, p_off: off })
      if (error && !missingFunction(error)) throw error
      if (!error) return
      const change = db.from('messages').update({ comments_off: off }).eq('id', postId)
      if (!(await answerOf(change.select('id'))).length) throw new Error('not_admin')
    },

    async seePosts(postIds) {
      if (!postIds.length) return []
      const { data } = await db.rpc('see_posts', { p_messages: postIds.slice(0, MOST_SEEN) })
      return (data ?? []).map((row: Row) => ({ id: row.post, views: row.seen }))
    },

    watchComments(postId, listener) {
      const filter = `message_id=eq.${postId}`
      const watch = (topic: string, table: string) =>
        openLive(db, `${topic}:${postId}`, [{ event: '*', table, filter, hear: listener }], {
          missed: listener,
        })
      const stops = [watch('comments', 'post_comments')]
      if (flags.commentReactions) stops.push(watch('comment-reactions', 'comment_reactions'))
      return () => {
        for (const stop of stops) stop()
      }
    },
  } satisfies CommentsApi
}
