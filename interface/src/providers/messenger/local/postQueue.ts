/*
 * Holds suggested and planned posts for the channels of the local demo. A suggestion waits until
 * an admin declines, publishes or schedules it; scheduling moves it to the planned list, from
 * where cancelling brings it back. A repeating timer publishes planned posts that have become due.
 * Both lists are replaced rather than changed in place, and a post leaves its list before it is
 * published.
 */
import type { PostQueueApi, ScheduledPost, SuggestedPost } from '@/lib/messenger/areas/postQueue'
import { uniqueNow } from '@/lib/messenger/clock'
import { contentOf, isDue, timeAhead } from './core/plans'
import { ME } from './core/records'
import { type DemoServices, isoOf } from './core/services'

const EARLIEST_MS = 60_000
/**
 * A planned post can appear up to this long after its time, as that is how often the queue is
 * looked at.
 */
const CHECK_MS = 20_000
const MOST_WAITING = 5
const SAMPLE_AGE_MS = 40 * 60_000
const SAMPLE =
  'В субботу на набережной снова открывают книжный киоск: можно принести прочитанное и унести что-нибудь взамен. Расскажете в канале?'

/**
 * Carries the suggestion it came from, so that cancelling can put it back unchanged.
 */
type Planned = ScheduledPost & { suggestion?: SuggestedPost }

const timeOf = (publishAt?: string | null) => timeAhead(publishAt, EARLIEST_MS)

/** What waits here is forgotten with the object. */
export function postQueue(services: DemoServices) {
  const { profile, persist, conversationOf, isAdmin, personOf, timers } = services
  let suggestions: readonly SuggestedPost[] = []
  let planned: readonly Planned[] = []
  const sampled = new Set<string>()

  // Also the permission check for admin actions: an unknown id or another kind of conversation
  // gives the same error as missing rights.
  function channelOf(id: string) {
    const channel = conversationOf(id)
    if (channel?.kind !== 'channel' || !isAdmin(channel)) throw new Error('not_admin')
    return channel
  }

  /** Somebody has suggested a post already when an admin looks for the first time. */
  function addSample(conversationId: string) {
    const channel = conversationOf(conversationId)
    if (!channel?.suggestionsOn || !isAdmin(channel) || sampled.has(conversationId)) return
    // Marked before the reader is looked up, so there is one attempt for each channel. A sample
    // that was declined does not come back.
    sampled.add(conversationId)
    const reader = personOf(channel.memberIds.find(id => id !== ME))
    if (!reader) return
    const sample: SuggestedPost = {
      id: `sugg-sample-${conversationId}`,
      conversationId,
      authorId: reader.id,
      authorName: reader.displayName,
      authorHandle: reader.velmoId,
      authorColor: reader.avatarColor,
      body: SAMPLE,
      photos: [],
      status: 'pending',
      createdAt: isoOf(Date.now() - SAMPLE_AGE_MS),
      mine: false,
    }
    suggestions = [...suggestions, sample]
  }

  const suggestionsOf = (id: string) => suggestions.filter(({ conversationId }) => conversationId === id)
  // Sorting works on the new array made by filter. Comparing as text gives the order in time while
  // the dates share one ISO format.
  const plannedOf = (id: string) =>
    planned
      .filter(({ conversationId }) => conversationId === id)
      .sort((a, b) => a.publishAt.localeCompare(b.publishAt))

  // Finds the item and checks my rights, but only returns the shortened list. The caller stores
  // it, so an error before that point loses nothing.
  function take<Item extends { id: string; conversationId: string }>(all: readonly Item[], id: string) {
    const item = all.find(each => each.id === id)
    if (!item) throw new Error('VE043')
    channelOf(item.conversationId)
    return { item, rest: all.filter(each => each !== item) }
  }

  function plan(post: Omit<Planned, 'id'>) {
    planned = [...planned, { id: `sched-${uniqueNow()}`, ...post }]
  }
  const publish = ({ conversationId, body, photos, creditHandle }: Omit<Planned, 'id' | 'publishAt'>) =>
    services.publish(conversationId, body, photos, creditHandle)

  timers.every(CHECK_MS, () => {
    const due = planned.filter(({ publishAt }) => isDue(publishAt))
    if (!due.length) return
    // Due posts are taken off before any is published, so a later check cannot send them twice.
    planned = planned.filter(post => !due.includes(post))
    for (const post of due.sort((a, b) => a.publishAt.localeCompare(b.publishAt))) publish(post)
  })

  return {
    async setChannelSuggestions(conversationId, on) {
      // Sets the switch on the conversation object itself, which persist then has to save.
      channelOf(conversationId).suggestionsOn = on
      persist()
    },
    async suggestPost(conversationId, text, photos) {
      const channel = conversationOf(conversationId)
      if (!channel?.suggestionsOn || !channel.memberIds.includes(ME)) throw new Error('VE040')
      const content = contentOf(text, photos)
      // Only my own waiting suggestions count towards the five, not the sample.
      if (suggestionsOf(conversationId).filter(({ mine }) => mine).length >= MOST_WAITING)
        throw new Error('VE042')
      // One value serves both the id and the creation time.
      const now = uniqueNow()
      const mine: SuggestedPost = {
        id: `sugg-${now}`,
        conversationId,
        authorId: ME,
        authorName: profile.displayName,
        authorHandle: profile.velmoId,
        authorColor: profile.avatarColor,
        ...content,
        status: 'pending',
        createdAt: isoOf(now),
        mine: true,
      }
      suggestions = [...suggestions, mine]
    },
    async listSuggestions(conversationId) {
      addSample(conversationId)
      const all = suggestionsOf(conversationId)
      // Admins see everything that waits; others see only what they suggested themselves.
      return isAdmin(conversationOf(conversationId)) ? all : all.filter(({ mine }) => mine)
    },
    async decideSuggestion(suggestionId, action, { credit = true, publishAt, body } = {}) {
      const { item: suggestion, rest } = take(suggestions, suggestionId)
      const { conversationId, photos, authorHandle } = suggestion
      const post = {
        conversationId,
        body: (body ?? suggestion.body).trim(),
        photos,
        creditHandle: credit ? authorHandle : undefined,
        fromSuggestion: true,
      }
      // Has to run before the suggestion is removed: a time that is too early throws here, and the
      // suggestion stays in the list.
      if (action === 'schedule') plan({ ...post, publishAt: timeOf(publishAt), suggestion })
      // Declining needs no step of its own, as removal is all it does.
      suggestions = rest
      if (action === 'publish') publish(post)
    },
    async schedulePost(conversationId, text, photos, publishAt) {
      channelOf(conversationId)
      const content = contentOf(text, photos)
      plan({ conversationId, ...content, publishAt: timeOf(publishAt), fromSuggestion: false })
    },
    async listScheduled(conversationId) {
      channelOf(conversationId)
      // The attached suggestion is for internal use and is left out of the result.
      return plannedOf(conversationId).map(({ suggestion: _, ...post }) => post)
    },
    async manageScheduled(postId, action, publishAt) {
      const { item: post, rest } = take(planned, postId)
      if (action === 'move') {
        // A refused time throws before the list is touched, so the post keeps its old one.
        const moved = { ...post, publishAt: timeOf(publishAt) }
        planned = planned.map(each => (each === post ? moved : each))
        return
      }
      planned = rest
      if (action === 'now') publish(post)
      else if (post.suggestion) suggestions = [...suggestions, post.suggestion]
    },
    async channelQueues(conversationId) {
      // Those who are not admins get zeros rather than an error, unlike in listScheduled.
      if (!isAdmin(conversationOf(conversationId))) return { suggestions: 0, scheduled: 0 }
      addSample(conversationId)
      return {
        suggestions: suggestionsOf(conversationId).length,
        scheduled: plannedOf(conversationId).length,
      }
    },
  } satisfies PostQueueApi
}
