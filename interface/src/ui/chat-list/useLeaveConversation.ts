import { useI18n } from '@/i18n/i18n'
import { askConfirm } from '@/lib/dialogs'
import { haptics } from '@/lib/haptics'
import { isClosedChannel } from '@/lib/messenger/closed-channel'
import type { ConversationView } from '@/lib/messenger/records/conversation'
import { later } from '@/lib/timers'
import { showToast } from '@/lib/toast'
import { useChatListActions } from '@/providers/messenger/chat-list/chat-list'
import { useMessenger } from '@/providers/messenger/context'
import { router, stack } from '@/router/router'
import { topOf } from '@/router/stack'
import { useAttempt } from '@/ui/kit/useAttempt'

type Left = Pick<ConversationView, 'id' | 'kind' | 'title' | 'handle' | 'isPublic'>

/** The toast waits until the screen that was left has begun to go. */
const TOAST_AFTER_MS = 450

/** From whatever shows the chat that is no more; whoever is elsewhere by then stays there. */
export function leaveScreensOf(chatId: string) {
  const { id, chat } = topOf(stack.get()).params
  if (id === chatId || chat === chatId)
    router.dismissTo({ pathname: '/(tabs)/chats', params: { chat: undefined } })
}

/** Leaving channels and groups. `onDone` runs in place of the way back to the list. */
export function useLeaveConversation() {
  const api = useMessenger()
  const { refresh } = useChatListActions()
  const { text, fill } = useI18n()
  const { channels, about, common } = text
  const { attempt } = useAttempt()

  async function comeBack(handle: string) {
    const title = channels.subscribeFailed
    if (!(await attempt(() => api.subscribeChannel(handle), { title }))) return
    haptics.success()
    void refresh()
  }

  async function leaveChannel({ id, title, handle }: Left, canUndo: boolean, onDone: () => void) {
    if (!(await attempt(() => api.unsubscribeChannel(id), { title: channels.unsubscribeFailed }))) return
    haptics.tap()
    void refresh()
    onDone()
    if (!canUndo || !handle) return
    later(TOAST_AFTER_MS, () =>
      showToast({
        text: fill(channels.unsubscribed, { title }),
        action: { label: channels.undo, onPress: () => void comeBack(handle) },
      }),
    )
  }

  async function leaveNow({ id }: Left, onDone: () => void) {
    if (!(await attempt(() => api.leaveGroup(id), { title: about.leaveGroupFailed }))) return
    void refresh()
    onDone()
  }

  return {
    /** At once where the person can come back by address, else after a question. */
    unsubscribe(channel: Left, onDone = () => leaveScreensOf(channel.id)) {
      const open = Boolean(channel.handle) && !isClosedChannel(channel)
      const leave = () => void leaveChannel(channel, open, onDone)
      if (open) return leave()
      const confirm = { label: channels.unsubscribe, danger: true, onPress: leave }
      askConfirm(channel.title, channels.unsubscribeClosedAsk, confirm, common.cancel)
    },
    leaveGroup(group: Left, onDone = () => leaveScreensOf(group.id)) {
      const confirm = { label: about.leaveGroup, danger: true, onPress: () => void leaveNow(group, onDone) }
      askConfirm(group.title, about.leaveGroupAsk, confirm, common.cancel)
    },
  }
}
