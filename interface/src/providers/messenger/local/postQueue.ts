import type { PostQueueApi } from '@/lib/messenger/areas/postQueue'

export const postQueue = () => ({}) satisfies Partial<PostQueueApi>
