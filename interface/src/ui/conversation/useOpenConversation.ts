import { useSplitChats } from '@/lib/layout'
import { useChatListActions } from '@/providers/messenger/chat-list/chat-list'
import { router } from '@/router/router'

/**
 * Opens what was just found, made or joined in place of this screen: beside the list where there is room. The list hears
 * of it at once.
 */
export function useOpenConversation() {
  const split = useSplitChats()
  const { refresh } = useChatListActions()
  return (id: string, focus?: string) => {
    void refresh()
    if (split) router.dismissTo({ pathname: '/(tabs)/chats', params: { open: id, openFocus: focus } })
    else router.replace({ pathname: '/chat/[id]', params: { id, focus } })
  }
}
