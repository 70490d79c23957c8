/** What can be done with a comment, by its id. The functions stay the same for the life of the list. */
export type CommentActions = {
  /** Wants its reactions, or its menu where there are none. */
  hold: (id: string) => void
  menu: (id: string) => void
  reply: (id: string) => void
  react: (id: string, emoji: string) => void
  moreReactions: (id: string) => void
  closeBar: () => void
}
