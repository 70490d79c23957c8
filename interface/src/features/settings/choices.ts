import type { MessengerApi } from '@/lib/messenger/api'
import type { AccountApi, PrivacyChoices } from '@/lib/messenger/areas/account'
import { patchProfile } from '@/providers/auth/accounts'
import { createFollowed } from '@/providers/messenger/followed'
import { createServerChoice } from '@/ui/kit/server-choice'

// What the server keeps of a person's choices. The profile holds what it has accepted, but for the invitations.

function privacyChoice<Name extends keyof PrivacyChoices>(name: Name) {
  type Value = NonNullable<PrivacyChoices[Name]>
  async function save(api: MessengerApi, value: Value) {
    await api.setPrivacy({ [name]: value })
    return value
  }
  return createServerChoice<Value>(save, value => patchProfile({ [name]: value }))
}

export const showLastSeen = privacyChoice('showLastSeen')
export const sendReadReceipts = privacyChoice('sendReadReceipts')
export const whoCanMessage = privacyChoice('whoCanMessage')

export const showAdult = createServerChoice<boolean>(
  async (api, showAdult) => (await api.updateProfile({ showAdult })).showAdult === true,
  showAdult => patchProfile({ showAdult }),
)

type Inviters = Awaited<ReturnType<AccountApi['groupInvites']>>

export const knownInviters = createFollowed<Inviters>({ ask: api => api.groupInvites() })

export const groupInvites = createServerChoice<Inviters>(
  async (api, who) => {
    await api.setGroupInvites(who)
    return who
  },
  // As a change, so that an answer from before it no longer counts.
  (who, api) => void knownInviters('').change(api, { request: async () => who, show: () => who }),
)
