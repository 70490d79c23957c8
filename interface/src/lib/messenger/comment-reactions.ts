import type { Comment } from './areas/comments'

type Groups = NonNullable<Comment['reactions']>

/** One group an emoji, in the order in which they first came. */
export function groupReactions(all: readonly { by: string; emoji: string }[], me: string): Groups {
  const groups = new Map<string, Groups[number]>()
  for (const { by, emoji } of all) {
    const { count, mine } = groups.get(emoji) ?? { count: 0, mine: false }
    groups.set(emoji, { emoji, count: count + 1, mine: mine || by === me })
  }
  return [...groups.values()]
}
