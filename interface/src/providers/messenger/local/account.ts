import { onAccountLeft } from '@/lib/messenger/account-scope'
import type { AccountApi } from '@/lib/messenger/areas/account'
import type { DemoServices } from './core/services'

type Inviters = Awaited<ReturnType<AccountApi['groupInvites']>>

let whoInvites: Inviters = 'contacts'
onAccountLeft(() => {
  whoInvites = 'contacts'
})

export const account = ({ profile }: DemoServices) =>
  ({
    listDevices: async () => [],
    revokeDevice: async () => {},
    revokeOtherDevices: async () => 0,
    setPrivacy: async () => {},
    setVelmoId: async velmoId => velmoId,
    groupInvites: async () => whoInvites,
    async setGroupInvites(who) {
      whoInvites = who
    },
    updateProfile: async changes => ({ ...profile, ...changes }),
    touchPresence: () => {},
    inviteCount: async () => 0,
    orbitGrants: async () => [],
    inviterPending: async () => false,
    setInviter: async () => false,
    claimInviter: async () => {},
  }) satisfies Partial<AccountApi>
