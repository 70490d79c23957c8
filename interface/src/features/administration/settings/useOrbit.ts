import type { ConversationView } from '@/lib/messenger/records/conversation'
import { orbitForConversation } from '@/lib/orbits/orbits'
import { useChatListActions } from '@/providers/messenger/chat-list/chat-list'
import { createServerChoice, type ServerChoice, useServerChoice } from '@/ui/kit/server-choice'
import type { Learn } from './useWords'

type Choice = { orbit: string | null; stored: () => void }

/** One a conversation, so that the last choice wins also when its settings were closed and opened meanwhile. */
const choices = new Map<string, ServerChoice<Choice>>()

function choiceOf(id: string) {
  const known = choices.get(id)
  if (known) return known
  const choice = createServerChoice<Choice>(
    async (api, wanted) => {
      await api.updateConversation(id, { decoration: wanted.orbit })
      return wanted
    },
    ({ stored }) => stored(),
  )
  choices.set(id, choice)
  return choice
}

export type OrbitOf = ReturnType<typeof useOrbit>

/** The orbit of a group or channel as it was last chosen. */
export function useOrbit(conversation: ConversationView, reload: () => Promise<unknown>, learn: Learn) {
  const { refresh } = useChatListActions()
  const { wished, choose } = useServerChoice(choiceOf(conversation.id), {})
  return {
    orbit: wished ? wished.orbit : orbitForConversation(conversation),
    choose: (orbit: string | null) =>
      choose({
        orbit,
        stored() {
          learn(now => ({ ...now, decoration: orbit }))
          void reload()
          void refresh()
        },
      }),
  }
}
