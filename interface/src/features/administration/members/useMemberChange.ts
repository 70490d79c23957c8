import { useI18n } from '@/i18n/i18n'
import { hasDbCode } from '@/lib/errors/errors'
import type { Member } from '@/lib/messenger/areas/admin'
import { useMessenger } from '@/providers/messenger/context'

/**
 * Runs what changes a member. The server refuses with the same word whether it is they who have lost their place
 * meanwhile or whoever asks: this says who it is.
 */
export function useMemberChange(id: string) {
  const api = useMessenger()
  const { text, fill } = useI18n()
  return async ({ id: userId, displayName: name }: Member, request: () => Promise<unknown>) => {
    try {
      await request()
    } catch (error) {
      if (!hasDbCode(error, 'not_admin') && !hasDbCode(error, 'not_member')) throw error
      const members = await api.listMembers(id).catch(() => [])
      const member = members.find(each => each.id === userId)
      if (members.length && !member) throw new Error(fill(text.rights.gone, { name }))
      if (member?.role === 'member') throw new Error(fill(text.rights.demoted, { name }))
      throw error
    }
  }
}
