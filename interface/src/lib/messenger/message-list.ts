import { isDraft } from './ids'
import { compareMessages, microsOf } from './message-order'
import type { MessageView, Reaction } from './records/message'

const unsent = ({ status }: MessageView) => status === 'pending' || status === 'failed'

/**
 * Puts a message where its time belongs. Drafts don't count: they stay at the end, and what arrives while they are
 * being sent goes before them only when something later is shown there already.
 */
export function insertByTime(list: readonly MessageView[], message: MessageView): MessageView[] {
  let place = list.length
  for (let i = list.length - 1; i >= 0; i--) {
    const shown = list[i]!
    if (isDraft(shown.id)) continue
    if (compareMessages(shown, message) <= 0) break
    place = i
  }
  return list.toSpliced(place, 0, message)
}

/**
 * What a fresh page leaves standing before it: the older history that was already read in. Nothing when the page
 * doesn't begin inside the shown list, because messages would be missing in between.
 */
export function olderToKeep(shown: readonly MessageView[], page: readonly MessageView[]): MessageView[] {
  const first = page[0]
  let end = first ? shown.findIndex(({ id }) => id === first.id) : -1
  if (!first || end <= 0) return []
  const start = microsOf(first.createdAt) ?? 0
  // Of the page's own first moment nothing else is left on the server.
  while (end > 0 && (unsent(shown[end - 1]!) || (microsOf(shown[end - 1]!.createdAt) ?? 0) >= start)) end -= 1
  const fresh = new Set(page.map(({ id }) => id))
  return shown.slice(0, end).filter(message => !unsent(message) && !fresh.has(message.id))
}

/** Marks as read what I had sent by the time up to which somebody else has read. */
export function markReadUpTo<List extends readonly MessageView[]>(messages: List, readAt: string): List {
  // In whole milliseconds: a time that passed through a page has no more.
  const msOf = (time: string) => Math.floor((microsOf(time) ?? Number.NaN) / 1000)
  const limit = msOf(readAt)
  const reaches = ({ mine, status, createdAt }: MessageView) =>
    mine && status === 'sent' && msOf(createdAt) <= limit
  if (!messages.some(reaches)) return messages
  return messages.map(message => (reaches(message) ? { ...message, status: 'read' } : message)) as never
}

type ReactionName = Pick<Reaction, 'emoji' | 'sticker'>

export const reactionKey = ({ sticker, emoji }: ReactionName) => sticker || emoji

/** The groups after somebody added a reaction or took it back; undefined when none is left. */
export function applyReaction(
  groups: readonly Reaction[] | undefined,
  reaction: ReactionName,
  added: boolean,
  mine: boolean,
): Reaction[] | undefined {
  const key = reactionKey(reaction)
  const known = groups ?? []
  const changed = known.map(group => {
    if (reactionKey(group) !== key) return group
    return added
      ? { ...group, count: group.count + 1, mine: group.mine || mine }
      : { ...group, count: group.count - 1, mine: group.mine && !mine }
  })
  if (added && !known.some(group => reactionKey(group) === key))
    changed.push({ emoji: reaction.emoji, sticker: reaction.sticker || null, count: 1, mine })
  const left = changed.filter(({ count }) => count > 0)
  return left.length ? left : undefined
}

/** Once or twice, it comes to the same. */
export function withOwnReaction(
  reactions: readonly Reaction[] | undefined,
  reaction: ReactionName,
  added: boolean,
): { reactions?: Reaction[] } {
  const key = reactionKey(reaction)
  const isMine = reactions?.some(group => group.mine && reactionKey(group) === key) ?? false
  return isMine === added ? {} : { reactions: applyReaction(reactions, reaction, added, true) }
}
