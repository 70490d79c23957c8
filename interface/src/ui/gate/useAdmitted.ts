import { useState } from 'react'
import { accountHere } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import type { ConversationView } from '@/lib/messenger/records/conversation'
import { useMessenger } from '@/providers/messenger/context'
import { useIsHeld } from '@/router/router'
import { useConversation } from '@/ui/conversation/useConversation'

type Visit = { api: MessengerApi; id: string }

/**
 * A conversation, `admitted` for whoever may be on this screen. A right that is lost meanwhile must not take what they
 * have typed, so who has something unsaved may finish. Once the conversation is gone there is nothing to finish.
 */
export function useAdmitted(id: string, allowed: (conversation: ConversationView) => boolean) {
  const api = useMessenger()
  const isHeld = useIsHeld()
  const asked = useConversation(id)
  const { conversation, fresh } = asked
  const [visit, setVisit] = useState<Visit | null>(null)
  const inside = visit?.api === api && visit.id === id
  const open = conversation !== null && allowed(conversation)
  if (fresh && open && !inside) setVisit({ api, id })
  if (fresh && !open && inside && !isHeld()) setVisit(null)
  return {
    ...asked,
    admitted: open || inside ? conversation : null,
    /** For what is typed on the screen: another account that runs the same place must not find it there. */
    visitKey: `${accountHere()} ${id}`,
  }
}
