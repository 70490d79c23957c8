import type { InvitesApi } from '@/lib/messenger/areas/invites'
import { ensurePrimary } from './core/primary-invite'
import type { DemoServices } from './core/services'

export const invites = (services: DemoServices) =>
  ({
    async primaryInvite(conversationId) {
      const invite = ensurePrimary(services, services.adminConversation(conversationId))
      return { ...invite, pending: 0 }
    },
  }) satisfies Partial<InvitesApi>
