import type { StoryAuthor } from '@/lib/messenger/areas/stories'

export const split = (authors: readonly StoryAuthor[]) => ({
  own: authors.find(({ mine }) => mine),
  others: authors.filter(({ mine }) => !mine),
})

/** A code point, so that an emoji stays whole. */
export const initialOf = (name: string) => [...name.trim()][0]?.toUpperCase() ?? '?'

const SHOWN = 3
const MOST_MORE = 99

/** Whom the stack shows, and how much is new beyond that. */
export function stackOf(authors: readonly StoryAuthor[]) {
  const { own, others } = split(authors)
  const unseen = others.filter(author => author.unseen > 0)
  return {
    own,
    shown: (unseen.length ? unseen : others).slice(0, SHOWN),
    more: Math.min(MOST_MORE, Math.max(0, unseen.length - SHOWN)),
    newStories: unseen.reduce((sum, author) => sum + author.unseen, 0),
  }
}
