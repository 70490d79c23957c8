import { useState } from 'react'
import { accountHere } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import type { ConversationView } from '@/lib/messenger/records/conversation'
import { useMessenger } from '@/providers/messenger/context'
import { useConversation } from '@/ui/conversation/useConversation'

type Visit = { api: MessengerApi; id: string; conversation: ConversationView }

/**
 * A conversation, `admitted` for whoever may be on this screen. Somebody who was let in may finish: a right that is lost
 * meanwhile must not take what they have typed. Once the conversation is gone there is nothing to finish.
 */
export function useAdmitted(id: string, allowed: (conversation: ConversationView) => boolean) {
  const api = useMessenger()
  const asked = useConversation(id)
  const { conversation, fresh, missing } = asked
  const [visit, setVisit] = useState<Visit | null>(null)
  const mine = visit?.api === api && visit.id === id ? visit : null
  const open = conversation !== null && allowed(conversation)
  if (open && fresh && mine?.conversation !== conversation) setVisit({ api, id, conversation })
  return {
    ...asked,
    admitted: open ? conversation : missing ? null : (mine?.conversation ?? null),
    /** For what is typed on the screen: another account that runs the same place must not find it there. */
    visitKey: `${accountHere()} ${id}`,
  }
}
