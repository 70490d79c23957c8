import type { GifsApi } from '@/lib/messenger/areas/gifs'

export const gifs = () => ({}) satisfies Partial<GifsApi>
