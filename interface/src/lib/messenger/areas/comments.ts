/** A comment on a channel post. */
export type Comment = {
  id: string
  /** The post. */
  messageId: string
  /** Null: the account is gone. */
  authorId: string | null
  authorName: string
  authorColor: string
  authorNameColor: number | null
  /** Only from the backend. */
  authorAvatarUrl?: string
  body: string
  sticker: string | null
  createdAt: string
  editedAt: string | null
  mine: boolean
  /** Id of the comment that this one answers. */
  replyTo: string | null
  replyQuote: string | null
  /** Absent when they could not be read. */
  reactions?: { emoji: string; count: number; mine: boolean }[]
}

/** So many of a post's comments are read: the newest. */
export const MOST_COMMENTS = 300

export interface CommentsApi {
  /** The newest, oldest first. */
  listComments: (postId: string) => Promise<Comment[]>
  toggleCommentReaction: (commentId: string, emoji: string, on: boolean) => Promise<void>
  sendComment: (
    postId: string,
    body: string,
    replyTo?: string | null,
    quote?: string | null,
    stickerId?: string | null,
    /** Sent again under the same id it is there once. */
    clientId?: string,
  ) => Promise<Comment>
  editComment: (commentId: string, body: string) => Promise<void>
  setPostComments: (postId: string, off: boolean) => Promise<void>
  /** Counts the posts as seen and answers their views. Never fails. */
  seePosts: (postIds: string[]) => Promise<{ id: string; views: number }[]>
  deleteComment: (commentId: string) => Promise<void>
  /** Something changed: read the list again. */
  watchComments: (postId: string, listener: () => void) => () => void
}
