/*
 * Handles the two queues of a channel: posts suggested by readers and posts scheduled for later.
 * Both kinds of writing go through leavePost, which is handed the sending call and a query for
 * what is already waiting. Both lists go through list, which fetches the rows, signs the links of
 * their photos and maps each row to its item. Lists and counts look at pending rows only, and a
 * backend without these queues yields empty lists rather than an error.
 */
import type { PostQueueApi, ScheduledPost, SuggestedPost } from '@/lib/messenger/areas/postQueue'
import { answerOf, where } from './core/answer'
import { avatarUrl } from './core/avatars'
import type { Row } from './core/live'
import { createPhotoQueue } from './core/photo-queue'
import { leavePost } from './core/posting'
import { missingFunction, missingTable, type Refusal } from './core/refusals'
import type { Remote } from './core/remote'
import { setColumns } from './core/settings'
import { askAs } from './media/sent'

/**
 * Caps the lists but not the counts: with 250 pending posts, a list holds the first 200 in its
 * order while channelQueues still says 250.
 */
const MOST = 200

/**
 * Besides a missing function or table, any refusal whose text names one of the two tables counts
 * as having no queue.
 */
const noQueue = (error: Refusal) =>
  missingFunction(error) || missingTable(error) || /channel_suggestions|scheduled_posts/.test(error.message)

/** Embedded rows come alone or in a list. */
const oneOf = (row: Row | Row[] | null): Row => [row].flat()[0] ?? {}

export function postQueue(remote: Remote) {
  const { db, me } = remote
  const photos = createPhotoQueue(db)

  // Returns an unfinished query, so that each caller can add its own order, limit or further
  // filter.
  const waiting = (table: string, columns: string, conversationId: string) =>
    db.from(table).select<string, Row>(columns).eq('conversation_id', conversationId).eq('status', 'pending')

  async function list<Item>(
    rows: PromiseLike<{ data: Row[] | null; error: Refusal | null; status: number }>,
    itemOf: (row: Row, photos: SuggestedPost['photos']) => Item,
  ) {
    // Only a missing queue turns into an empty list; other failures reach the caller.
    const found = await answerOf(rows).catch(where(noQueue, []))
    // The links for all rows are signed in one go, and each row then picks its own from the
    // result.
    const links = await photos.signed(found)
    return found.map(row => itemOf(row, photos.attachments(row.items, links)))
  }

  const suggestionOf = (row: Row, photos: SuggestedPost['photos']): SuggestedPost => {
    // An author that was not embedded becomes an empty object, so the author's fields below end up
    // undefined instead of throwing.
    const author = oneOf(row.author)
    return {
      id: row.id,
      conversationId: row.conversation_id,
      authorId: row.author_id ?? null,
      authorName: author.display_name,
      authorHandle: author.velmo_id,
      authorColor: author.avatar_color,
      authorAvatarUrl: avatarUrl(db, author.avatar_path),
      body: row.body ?? '',
      photos,
      status: row.status,
      createdAt: row.created_at,
      mine: row.author_id === me.id,
    }
  }

  const postOf = (row: Row, photos: ScheduledPost['photos']): ScheduledPost => ({
    id: row.id,
    conversationId: row.conversation_id,
    body: row.body ?? '',
    photos,
    publishAt: row.publish_at,
    creditHandle: oneOf(row.credit).velmo_id,
    fromSuggestion: Boolean(row.suggestion_id),
  })

  async function count(table: string, conversationId: string): Promise<number> {
    // With head set, the backend sends the number and no rows. The error is not looked at here, so
    // a count that is null reads as 0.
    const { count } = await db
      .from(table)
      .select('id', { count: 'exact', head: true })
      .eq('conversation_id', conversationId)
      .eq('status', 'pending')
    return count ?? 0
  }

  return {
    setChannelSuggestions: (conversationId, on) => setColumns(db, conversationId, { suggestions_on: on }),
    // Suggestions have a folder per author, below the s folder of the conversation, while
    // scheduled posts go straight into the folder of the conversation.
    suggestPost: (conversationId, text, photos, onUploaded) =>
      leavePost(remote, {
        text,
        photos,
        folder: `${conversationId}/s/${me.id}/`,
        onUploaded,
        send: (p_body, p_items) =>
          askAs(remote, 'suggest_post', { p_conversation: conversationId, p_body, p_items }),
        // Narrowed to the user's own suggestions; the scheduled posts further down are taken for
        // the whole conversation.
        waiting: () => waiting('channel_suggestions', 'body, items', conversationId).eq('author_id', me.id),
      }),
    listSuggestions: conversationId =>
      list(
        waiting(
          'channel_suggestions',
          'id, conversation_id, author_id, body, items, status, created_at, ' +
            'author:author_id(display_name, velmo_id, avatar_color, avatar_path)',
          conversationId,
        )
          .order('created_at')
          .limit(MOST),
        suggestionOf,
      ),
    // Left-out choices are still sent: credit as true, the time and the changed text as null.
    async decideSuggestion(id, action, { credit = true, publishAt = null, body = null } = {}) {
      await answerOf(
        db.rpc('decide_suggestion', {
          p_id: id,
          p_action: action,
          p_credit: credit,
          p_publish_at: publishAt,
          p_body: body,
        }),
      )
    },
    schedulePost: (conversationId, text, photos, at, onUploaded) =>
      leavePost(remote, {
        text,
        photos,
        folder: `${conversationId}/`,
        at,
        onUploaded,
        send: (p_body, p_items) =>
          askAs(remote, 'schedule_post', {
            p_conversation: conversationId,
            p_body,
            p_items,
            p_publish_at: at,
          }),
        // The column publish_at is fetched under the name at, the same name under which leavePost
        // is given the time.
        waiting: () => waiting('scheduled_posts', 'body, items, at:publish_at', conversationId),
      }),
    listScheduled: conversationId =>
      list(
        waiting(
          'scheduled_posts',
          'id, conversation_id, body, items, publish_at, suggestion_id, credit:credit_id(velmo_id)',
          conversationId,
        )
          .order('publish_at')
          .limit(MOST),
        postOf,
      ),
    async manageScheduled(id, action, publishAt = null) {
      await answerOf(db.rpc('manage_scheduled_post', { p_id: id, p_action: action, p_publish_at: publishAt }))
    },
    async channelQueues(conversationId) {
      // Each count catches its own failure, so one that fails shows 0 and leaves the other intact.
      const [suggestions, scheduled] = await Promise.all([
        count('channel_suggestions', conversationId).catch(() => 0),
        count('scheduled_posts', conversationId).catch(() => 0),
      ])
      return { suggestions, scheduled }
    },
  } satisfies PostQueueApi
}
