/*
 * Keeps the comments on posts and their reactions in memory, starting from two seeded ones. Every
 * change ends in tell, which wakes those watching the post and passes the new number of comments
 * on to the rest of the messenger. Comments and reactions are held apart and joined only when
 * listed. Switching comments off for a post goes another way: it edits the stored message itself
 * and is saved.
 */
import { createEmitter } from '@/lib/emitter'
import type { Comment, CommentsApi } from '@/lib/messenger/areas/comments'
import { uniqueNow } from '@/lib/messenger/clock'
import { groupReactions } from '@/lib/messenger/comment-reactions'
import { ME } from './core/records'
import { commentPeople, minutesAgo } from './core/seed'
import { type DemoServices, isoOf } from './core/services'

/**
 * In characters; a longer quote is dropped, not cut.
 */
const LONGEST_QUOTE = 1024

type Kept = Omit<Comment, 'reactions'>
type Reaction = { by: string; emoji: string }

/** They last as long as the API object. */
export function comments({ profile, personOf, postExists, postBody, ...services }: DemoServices) {
  // Carries the id of the post, not of the comment.
  const changed = createEmitter<string>()

  function seeded(id: string, authorId: string, minutes: number, body: string): Kept {
    const author = personOf(authorId)
    return {
      id,
      messageId: 'm8',
      authorId,
      authorName: author?.displayName ?? '',
      authorColor: author?.avatarColor ?? '',
      authorNameColor: author?.nameColor ?? null,
      body,
      sticker: null,
      createdAt: minutesAgo(minutes),
      editedAt: null,
      mine: false,
      replyTo: null,
      replyQuote: null,
    }
  }

  const [first, second] = commentPeople
  let kept: readonly Kept[] = [
    seeded('comment-seed-1', first, 240, 'Поиск стал находить то, что я забыла. Спасибо!'),
    {
      ...seeded('comment-seed-2', second, 180, 'Вечером попробую в дороге, там связь хуже всего.'),
      authorNameColor: 5,
    },
  ]
  const reactions = new Map<string, readonly Reaction[]>([['comment-seed-1', [{ by: second, emoji: '❤️' }]]])
  // Starts at 2, so the first comment sent is number 3. It doesn't go down on deletion, which
  // keeps ids from coming back.
  let made = kept.length

  // The number is counted afresh from what is kept, so no caller has to add or subtract. It is
  // noted even for a post that isn't among the messages; only the message event needs the post
  // itself.
  function tell(postId: string) {
    changed.emit(postId)
    const post = services.messages.find(postId)
    const commentsCount = kept.filter(({ messageId }) => messageId === postId).length
    services.commentCounts.set(postId, commentsCount)
    if (!post) return
    const { id, body, editedAt = null, deleted = false } = post
    services.messageChanged.emit({ id, body, editedAt, deleted, commentsCount })
  }

  // A quote stands only if its words occur in what is answered: the comment when there is a
  // replyTo, otherwise the post. For a post "Good morning all", the quote " morning " is kept as
  // "morning", while "evening" gives null and the comment is sent without a quote.
  function quoteOf(postId: string, replyTo: string | null, quote: string | null = null) {
    const words = quote?.trim()
    const answered = kept.find(({ id, messageId }) => id === replyTo && messageId === postId)
    const said = replyTo ? answered?.body : postBody(postId)
    return words && words.length <= LONGEST_QUOTE && said?.includes(words) ? words : null
  }

  const find = (commentId: string) => kept.find(({ id }) => id === commentId)

  return {
    listComments: async postId =>
      kept
        .filter(({ messageId }) => messageId === postId)
        .map(comment => ({ ...comment, reactions: groupReactions(reactions.get(comment.id) ?? [], ME) })),

    async toggleCommentReaction(commentId, emoji, on) {
      const comment = find(commentId)
      if (!comment) return
      // My same reaction is taken out first in either case, so switching it on twice leaves one.
      // My other emojis and those of other people stay.
      const others = (reactions.get(commentId) ?? []).filter(each => each.by !== ME || each.emoji !== emoji)
      reactions.set(commentId, on ? [...others, { by: ME, emoji }] : others)
      tell(comment.messageId)
    },

    async sendComment(postId, body, replyTo = null, quote = null, sticker = null) {
      if (!postExists(postId)) throw new Error('no_subject')
      made += 1
      const comment: Kept = {
        id: `comment-${made}-${postId}`,
        messageId: postId,
        authorId: ME,
        authorName: profile.displayName,
        authorColor: profile.avatarColor,
        authorNameColor: profile.nameColor ?? null,
        authorAvatarUrl: profile.avatarUrl,
        body: body.trim(),
        sticker,
        createdAt: isoOf(uniqueNow()),
        editedAt: null,
        mine: true,
        replyTo,
        replyQuote: quoteOf(postId, replyTo, quote),
      }
      // A new array each time; kept is replaced and not changed in place.
      kept = [...kept, comment]
      tell(postId)
      return { ...comment, reactions: [] }
    },

    async editComment(commentId, body) {
      const comment = find(commentId)
      if (!comment) return
      const edited = { ...comment, body: body.trim(), editedAt: isoOf(uniqueNow()) }
      // Compared by identity, which works because find hands out the very object that is in the
      // list. Reactions hang on the id and so survive the edit.
      kept = kept.map(each => (each === comment ? edited : each))
      tell(comment.messageId)
    },

    async deleteComment(commentId) {
      const comment = find(commentId)
      if (!comment) return
      kept = kept.filter(each => each !== comment)
      tell(comment.messageId)
    },

    watchComments: (postId, listener) =>
      changed.on(changedId => {
        if (changedId === postId) listener()
      }),

    seePosts: async () => [],
    async setPostComments(postId, commentsOff) {
      const { messages, persist, messageChanged } = services
      // Without a successful edit nothing is saved or told; after one, the message is sure to be
      // found below.
      if (!messages.edit(postId, { commentsOff })) return
      persist()
      const { id, body, editedAt = null, deleted = false } = messages.find(postId)!
      messageChanged.emit({ id, body, editedAt, deleted, commentsOff })
    },
  } satisfies CommentsApi
}
