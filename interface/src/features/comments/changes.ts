/*
 * Pure changes to a list of comments, used to show an action before the server answers and to take
 * in its result. Those for lists take their details first and return a function from the old list
 * to the new one. Nothing is changed in place, and comments that aren't concerned keep their
 * identity.
 */
import type { Comment } from '@/lib/messenger/areas/comments'
import { isDraft } from '@/lib/messenger/ids'

type List = readonly Comment[]
export type Reactions = NonNullable<Comment['reactions']>

const DRAFT = 'draft-'

/** The same before and after it was sent. */
export const keyOf = ({ id }: Comment) => (isDraft(id) ? id.slice(DRAFT.length) : id)
/**
 * keyOf undoes this: '7' becomes 'draft-7', whose key is '7' again.
 */
export const draftIdOf = (id: string) => `${DRAFT}${id}`

/** At the end, unless a list that came meanwhile has it. */
export const withComment = (comment: Comment) => (all: List) =>
  all.some(each => keyOf(each) === keyOf(comment)) ? all : [...all, comment]

/**
 * An id that isn't there leaves the contents as they were.
 */
export const without = (id: string) => (all: List) => all.filter(comment => comment.id !== id)

export const withBody = (id: string, body: string, editedAt: string) => (all: List) =>
  all.map(comment => (comment.id === id ? { ...comment, body, editedAt } : comment))

export const hasReaction = ({ reactions = [] }: Comment, emoji: string) =>
  reactions.some(group => group.emoji === emoji && group.mine)

function react(groups: Reactions, emoji: string, on: boolean): Reactions {
  const group = groups.find(each => each.emoji === emoji)
  // Nothing to do if the reaction already is as wanted, so applying the same change twice doesn't
  // count twice.
  if (group ? group.mine === on : !on) return groups
  if (!group) return [...groups, { emoji, count: 1, mine: true }]
  // Taking back one's own from a count of 3 leaves 2. From 1 it leaves 0, and the group is dropped
  // below.
  const next = { ...group, count: group.count + (on ? 1 : -1), mine: on }
  return groups.flatMap(each => (each !== group ? each : next.count > 0 ? next : []))
}

export const withReaction = (id: string, emoji: string, on: boolean) => (all: List) =>
  all.map(comment =>
    comment.id === id ? { ...comment, reactions: react(comment.reactions ?? [], emoji, on) } : comment,
  )
