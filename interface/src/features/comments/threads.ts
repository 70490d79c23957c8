import type { Comment } from '@/lib/messenger/areas/comments'
import { createPace } from '@/lib/pace'
import { createFollowed } from '@/providers/messenger/followed'

/** Whatever changes asks for the whole list, and a busy post changes all the time. */
const PACE_MS = 500

/** The comments of a post, by its id. */
export const threads = createFollowed<readonly Comment[]>({
  ask: (api, postId) => api.listComments(postId),
  listen: (api, postId, changed) => [api.watchComments(postId, changed)],
  rests: true,
  pace: work => createPace(work, () => PACE_MS),
})
