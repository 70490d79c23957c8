import type { GamesApi } from '@/lib/messenger/areas/games'

export const games = () => ({}) satisfies Partial<GamesApi>
