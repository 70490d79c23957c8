import { useMemo } from 'react'
import { askWhileSeen } from '@/lib/app-active'
import type { Member } from '@/lib/messenger/areas/admin'
import { createPace } from '@/lib/pace'
import { useAuth } from '@/providers/auth/auth'
import { useContactNames, withPeopleNames } from '@/providers/messenger/contact-names'
import { createFollowed, useFollowed } from '@/providers/messenger/followed'
import { useConversation } from '@/ui/conversation/useConversation'

const PACE_MS = 2000
/** A channel may have a hundred thousand, which are 20 MB, and somebody joins all the time. */
const MS_PER_MEMBER = 1

const lists = createFollowed<Member[]>({
  async ask(api, id) {
    const members = await api.listMembers(id)
    // Outsiders are told of nobody: whoever was put out keeps what they saw, and reads why.
    if (!members.length) throw new Error('not_member')
    return members
  },
  // Nobody tells of their names.
  listen: (api, id, changed) => [api.watchMembers(id, changed), askWhileSeen(changed)],
  rests: true,
  pace: (work, known) => createPace(work, () => Math.max(PACE_MS, (known()?.length ?? 0) * MS_PER_MEMBER)),
})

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
