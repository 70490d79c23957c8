import type { CommentsApi } from '@/lib/messenger/areas/comments'
import type { Row } from './core/live'
import type { Remote } from './core/remote'

const MOST_SEEN = 300

export const comments = ({ db }: Remote) =>
  ({
    async seePosts(postIds) {
      if (!postIds.length) return []
      const { data } = await db.rpc('see_posts', { p_messages: postIds.slice(0, MOST_SEEN) })
      return (data ?? []).map((row: Row) => ({ id: row.post, views: row.seen }))
    },
  }) satisfies Partial<CommentsApi>
