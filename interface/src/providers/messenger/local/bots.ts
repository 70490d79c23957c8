import type { BotsApi } from '@/lib/messenger/areas/bots'

export const bots = () => ({}) satisfies Partial<BotsApi>
