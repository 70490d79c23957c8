import type { Comment } from '@/lib/messenger/areas/comments'
import { shownName } from '@/providers/messenger/contact-names'

/** One's own name for them comes first. */
export const shownAuthor = ({ mine, authorId, authorName }: Comment, noName: string) =>
  (mine ? authorName : shownName(authorId, authorName)).trim() || noName
