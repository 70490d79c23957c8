import { isNetworkError } from '@/lib/errors/errors'
import type { MessengerApi } from '@/lib/messenger/api'
import type { Invite, InviteSettings } from '@/lib/messenger/areas/invites'

type Links = readonly Invite[]

/**
 * For one form: makes a link and answers its token, and never two of them when an answer gets lost. `known`: the links
 * that the person sees; null while there is no list.
 */
export function createLinkOnce(api: MessengerApi, conversationId: string, known: () => Links | null) {
  /** The link of which nobody knows whether it was made. */
  let lost: { settings: InviteSettings; before: Links } | null = null

  async function find(wanted: InviteSettings): Promise<string | null> {
    if (!lost) return null
    const { settings, before } = lost
    const made = (await api.listInvites(conversationId)).find(
      link =>
        !link.revokedAt &&
        link.title === settings.title &&
        link.needsApproval === settings.needsApproval &&
        !before.some(({ id }) => id === link.id),
    )
    if (made && wanted !== settings) await api.updateInvite(made.id, wanted)
    lost = null
    return made?.token ?? null
  }

  return async (settings: InviteSettings): Promise<string> => {
    const earlier = await find(settings)
    if (earlier) return earlier
    const before = known() ?? (await api.listInvites(conversationId))
    try {
      return await api.createInvite(conversationId, settings)
    } catch (error) {
      if (!isNetworkError(error)) throw error
      lost = { settings, before }
      const made = await find(settings).catch(() => null)
      if (made) return made
      throw error
    }
  }
}
