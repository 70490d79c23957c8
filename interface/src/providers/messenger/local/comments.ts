import type { CommentsApi } from '@/lib/messenger/areas/comments'

export const comments = () =>
  ({
    seePosts: async () => [],
    setPostComments: async () => {},
  }) satisfies Partial<CommentsApi>
