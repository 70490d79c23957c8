import type { TopicsApi } from '@/lib/messenger/areas/topics'

export const topics = () => ({}) satisfies Partial<TopicsApi>
