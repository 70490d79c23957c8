import type { InvitesApi } from '@/lib/messenger/areas/invites'

export const invites = () => ({}) satisfies Partial<InvitesApi>
