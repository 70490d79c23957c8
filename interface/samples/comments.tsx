/*
 * Shows a post with comments under it, in the forms a comment can take: plain, edited, replying,
 * quoting, sticker and draft. Holding a comment stores its id in picked, and the other actions
 * clear it. Replies are joined to what they answer by looking up replyTo among the same comments.
 */
import { useState } from 'react'
import type { CommentActions } from '@/features/comments/actions'
import { CommentRow } from '@/features/comments/CommentRow'
import { draftIdOf } from '@/features/comments/changes'
import { PostCard } from '@/features/comments/PostCard'
import type { Comment } from '@/lib/messenger/areas/comments'
import panel from './panel.module.css'

export const title = 'Under a post'

const post = {
  id: 'p',
  body: 'The lake is open. *Come early.*',
  createdAt: new Date().toISOString(),
  mine: false,
  senderId: 'ann',
  views: 1200,
}

const plain: Comment = {
  id: 'a',
  messageId: post.id,
  authorId: 'ann',
  authorName: 'Ann Lee',
  authorColor: '#C8536F',
  authorNameColor: 5,
  body: 'Is there **ice** for beginners? https://example.org/lake',
  sticker: null,
  createdAt: post.createdAt,
  editedAt: null,
  mine: false,
  replyTo: null,
  replyQuote: null,
  reactions: [
    { emoji: '🔥', count: 12, mine: true },
    { emoji: '👀', count: 1, mine: false },
  ],
}
/**
 * The base for my comments. Its id "b" suits one use; further copies need an id of their own,
 * since ids are the React keys.
 */
const mine = { ...plain, id: 'b', authorName: 'Bob Ray', authorNameColor: null, mine: true, reactions: [] }

/**
 * The second and third answer the first, and the third quotes words from its body. The fourth has
 * a quote but no replyTo, so no answered comment is found; its words come from the post, whose
 * body is passed to each row. The fifth has reactions undefined, where mine has an empty list.
 */
const comments: readonly Comment[] = [
  plain,
  { ...mine, body: 'There is.', replyTo: plain.id, editedAt: post.createdAt },
  { ...mine, id: 'c', body: 'By the *left* gate.', replyTo: plain.id, replyQuote: 'for beginners' },
  { ...plain, id: 'd', authorNameColor: null, body: 'I will.', replyQuote: 'Come early.' },
  { ...plain, id: 'e', authorName: '', body: '👍', sticker: 'tumbel-live/like', reactions: undefined },
  { ...mine, id: draftIdOf('f'), body: 'On its way' },
]

export default function Comments() {
  const [picked, pick] = useState<string | null>(null)
  const close = () => pick(null)
  // Held in state so that the rows get the same object on each render. Keeping the first render's
  // close is fine, as it does nothing but call the stable setter.
  const [on] = useState<CommentActions>({
    hold: pick,
    menu: close,
    reply: close,
    react: close,
    moreReactions: close,
    closeBar: close,
  })
  return (
    <div className={panel.column}>
      <PostCard post={post} count={comments.length} onOpenPhoto={close} />
      {comments.map(comment => (
        <CommentRow
          key={comment.id}
          comment={comment}
          answered={comments.find(({ id }) => id === comment.replyTo)}
          postMine={false}
          postBody={post.body}
          picked={picked === comment.id}
          on={on}
        />
      ))}
    </div>
  )
}
