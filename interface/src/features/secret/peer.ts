/*
 * Gives the views a name, an initial, a colour and a picture for the other person's ID. A person
 * once fetched stays in a map shared by the whole page, so views opened later need no request.
 */
import { useEffect, useState } from 'react'
import type { Person } from '@/lib/messenger/records/person'
import { useContactName } from '@/providers/messenger/contact-names'
import { useMessenger } from '@/providers/messenger/context'
import { DEMO } from './peer-of'

export const SECRET_GREEN = '#22A35A'

/** Null: there is nobody by that id. */
const known = new Map<string, Person | null>()

/** How the other person of a secret chat is shown. */
export function usePeer(userId: string | null) {
  const api = useMessenger()
  const [, tell] = useState(0)
  useEffect(() => {
    if (!userId || known.has(userId)) return
    let left = false
    api.getPerson(userId).then(
      person => {
        known.set(userId, person)
        // The map isn't state, so a changed counter makes React read it again.
        if (!left) tell(n => n + 1)
      },
      () => {},
    )
    return () => {
      left = true
    }
  }, [api, userId])
  const ownName = useContactName(userId)
  const person = userId ? known.get(userId) : null
  // `demo:anna` is shown as `anna` with the label `A`; another unknown ID as `…`.
  const theirName = person?.displayName || (userId?.startsWith(DEMO) ? userId.slice(DEMO.length) : '…')
  const name = ownName || theirName
  return {
    name,
    label: [...name.trim()][0]?.toUpperCase() ?? '·',
    color: person?.avatarColor || SECRET_GREEN,
    avatarUrl: person?.avatarUrl,
  }
}
