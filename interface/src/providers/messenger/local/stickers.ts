import type { StickersApi } from '@/lib/messenger/areas/stickers'

export const stickers = () => ({}) satisfies Partial<StickersApi>
