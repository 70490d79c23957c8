import type { InvitesApi } from '@/lib/messenger/areas/invites'
import type { DemoServices } from './core/services'

export const invites = (services: DemoServices) =>
  ({
    async primaryInvite(conversationId) {
      const { ensurePrimary } = await import('./core/primary-invite')
      return { ...ensurePrimary(services, services.adminConversation(conversationId)), pending: 0 }
    },
  }) satisfies Partial<InvitesApi>
