import type { InvitesApi } from '@/lib/messenger/areas/invites'
import { notReadyAreas } from '@/lib/messenger/not-ready'
import { ensurePrimary } from './core/primary-invite'
import type { DemoServices } from './core/services'

export const invites = (services: DemoServices): InvitesApi => ({
  ...notReadyAreas.invites,
  async primaryInvite(conversationId) {
    const invite = ensurePrimary(services, services.adminConversation(conversationId))
    return { ...invite, pending: 0 }
  },
})
