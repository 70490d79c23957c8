import { useSplitChats } from '@/lib/layout'
import { useChatListActions } from '@/providers/messenger/chat-list/chat-list'
import { router, useStillHere } from '@/router/router'

/**
 * Opens what was just found, made or joined in place of this screen: beside the list where there is room. Whoever has left
 * the screen meanwhile stays where they are; the list hears of it all the same.
 */
export function useOpenConversation() {
  const split = useSplitChats()
  const { refresh } = useChatListActions()
  const stillHere = useStillHere()
  return (id: string, focus?: string) => {
    void refresh()
    if (!stillHere()) return
    if (split) router.dismissTo({ pathname: '/(tabs)/chats', params: { open: id, openFocus: focus } })
    else router.replace({ pathname: '/chat/[id]', params: { id, focus } })
  }
}
