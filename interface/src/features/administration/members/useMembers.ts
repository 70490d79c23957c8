import { useMemo } from 'react'
import type { Member } from '@/lib/messenger/areas/admin'
import { useAuth } from '@/providers/auth/auth'
import { useContactNames, withPeopleNames } from '@/providers/messenger/contact-names'
import { createFollowed, useFollowed } from '@/providers/messenger/followed'
import { useConversation } from '@/ui/conversation/useConversation'

const lists = createFollowed<Member[]>({ ask: (api, id) => api.listMembers(id) })

/** Who is in a group or channel, with me among them and the names that I gave them. */
export function useMembers(id: string) {
  const { profile } = useAuth()
  const names = useContactNames()
  const { value, ...asked } = useFollowed(lists, id)
  const { conversation } = useConversation(id)
  const members = useMemo(() => value && withPeopleNames(value, names), [value, names])
  return {
    ...asked,
    members,
    me: members?.find(member => member.id === profile?.id),
    /** What kind of place it is decides which rights there are. */
    kind: conversation?.kind ?? 'channel',
  }
}
