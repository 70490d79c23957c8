import type { PinsApi } from '@/lib/messenger/areas/pins'

export const pins = () => ({}) satisfies Partial<PinsApi>
