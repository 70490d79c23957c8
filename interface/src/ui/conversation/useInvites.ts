import { useI18n } from '@/i18n/i18n'
import { askWhileSeen } from '@/lib/app-active'
import { haptics } from '@/lib/haptics'
import type { Invite } from '@/lib/messenger/areas/invites'
import { canDo } from '@/lib/messenger/not-ready'
import { useMessenger } from '@/providers/messenger/context'
import { createFollowed, useFollowed } from '@/providers/messenger/followed'
import { useAttempt } from '@/ui/kit/useAttempt'

const stands = ({ primary, revokedAt }: Invite) => primary && !revokedAt

const lists = createFollowed<Invite[]>({
  async ask(api, id) {
    const links = await api.listInvites(id)
    // It is made when it is first asked for.
    return links.some(stands) || !canDo(api, 'primaryInvite')
      ? links
      : [await api.primaryInvite(id), ...links]
  },
  // Of links that another admin has made or ended nobody tells.
  listen: (api, id, changed) => [api.watchJoinRequests(id, changed), askWhileSeen(changed)],
  rests: true,
})

/** All links by which one enters, for those who may invite. */
export const useInvites = (conversationId: string, on = true) => useFollowed(lists, conversationId, on)

const primaries = createFollowed<Invite>({
  ask: (api, id) => api.primaryInvite(id),
})

/** The link that a closed group or channel always has. */
export function usePrimaryInvite(conversationId: string, on: boolean) {
  const api = useMessenger()
  const { profile } = useI18n().text
  const { attempt, busy } = useAttempt()
  const approval = useAttempt()
  const { value, change, reload } = useFollowed(primaries, conversationId, on && canDo(api, 'primaryInvite'))
  const primary = on ? value : null
  return {
    primary,
    busy,
    /** Whether those who come by it have to be let in. */
    async toggleApproval() {
      if (!primary) return
      const needsApproval = !primary.needsApproval
      const request = () => api.updateInvite(primary.id, { title: '', needsApproval })
      const show = (now: Invite) => (now.id === primary.id ? { ...now, needsApproval } : now)
      // One after the other: two answers could come in the wrong order.
      await approval.attempt(() => change({ request, show }), { title: profile.saveFailed, mark: 'approve' })
    },
    async reset() {
      if (await attempt(() => api.resetPrimaryInvite(conversationId), { mark: 'reset' })) haptics.tap()
      await reload()
    },
  }
}
