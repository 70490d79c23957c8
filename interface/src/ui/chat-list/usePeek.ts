/*
 * Builds the actions in the menu of a held chat. Each of them closes the menu first; then it
 * changes the chat through the messenger, opens a further sheet or starts the selection. Changes
 * run through attempt, and the list is refreshed only after one that succeeded.
 */
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import { toggleMuted, useMuted } from '@/lib/messenger/mutes'
import { readsEnded } from '@/lib/messenger/read-holds'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import { later, pause } from '@/lib/timers'
import { useChatListActions } from '@/providers/messenger/chat-list/chat-list'
import { useMessenger } from '@/providers/messenger/context'
import { useAttempt } from '@/ui/kit/useAttempt'
import type { PreviewAction } from './ChatPreview'
import { NEXT_SHEET_MS } from './metrics'

type Wishes = {
  close(): void
  /** Where the chat stands beside the list, it is closed. */
  leave(chatId: string): void
  /** Absent while nobody knows the person's folders. */
  addToFolder?: (chat: ConversationRow) => void
  select(chat: ConversationRow): void
  /**
   * Called once the menu has had NEXT_SHEET_MS to go, whereas `select` gets the chat at once.
   */
  remove(chat: ConversationRow): void
}

/** What the menu of a held chat offers below "Open". */
export function usePeek(chat: ConversationRow | undefined, wishes: Wishes): PreviewAction[] {
  const api = useMessenger()
  const { refresh } = useChatListActions()
  const { text } = useI18n()
  const { attempt } = useAttempt()
  // The hooks stand before the early return, so that their order is the same with and without a
  // held chat.
  const muted = useMuted(chat?.id ?? '', chat?.muted)
  if (!chat) return []

  const { id, archived, pinned, unread } = chat
  const { addToFolder, select, remove, close, leave } = wishes

  // The menu closes before the request starts, so it never waits for the answer.
  const change = (run: () => Promise<unknown>) => async () => {
    close()
    if (await attempt(run)) void refresh()
  }
  const changeWithTap = (run: () => Promise<unknown>) =>
    change(() => {
      haptics.tap()
      return run()
    })
  // Two sheets would otherwise overlap. The chat is the one of this render, so it is still the
  // right one when the timer fires and nothing is held any more.
  const next = (sheet: (chat: ConversationRow) => void) => () => {
    close()
    later(NEXT_SHEET_MS, () => sheet(chat))
  }

  /** Open, it would be read again at once; as it closes it still marks what was seen. */
  async function markUnread() {
    // The order matters: the chat beside the list is closed, pause(0) gives that closing a turn to
    // take effect, and readsEnded waits for reads still under way. Marked any earlier, the chat
    // could be set to read again by one of them.
    leave(id)
    await pause(0)
    await readsEnded(id)
    await api.markUnread(id)
  }

  // Entries that don't apply are false or undefined and are filtered out at the end: an archived
  // chat can't be pinned here, and one with unread messages can't be marked unread.
  const actions: (PreviewAction | false | undefined)[] = [
    addToFolder && { label: text.folders.addTo, icon: 'folder-outline', onPress: next(addToFolder) },
    {
      label: archived ? text.chats.unarchive : text.chats.archive,
      icon: 'archive-outline',
      onPress: changeWithTap(() => api.archiveConversation(id, !archived)),
    },
    !archived && {
      label: pinned ? text.preview.unpin : text.preview.pin,
      icon: 'pin-outline',
      onPress: change(() => api.pinConversation(id, !pinned)),
    },
    unread === 0 && {
      label: text.preview.markUnread,
      icon: 'mail-unread-outline',
      onPress: change(markUnread),
    },
    {
      label: muted ? text.chat.unmute : text.chat.mute,
      icon: muted ? 'notifications-outline' : 'notifications-off-outline',
      onPress: changeWithTap(() => toggleMuted(id, chat.muted, api.setMuted)),
    },
    {
      label: text.chatSelect.select,
      icon: 'checkmark-circle-outline',
      onPress() {
        close()
        select(chat)
      },
    },
    { label: text.chats.remove, icon: 'trash-outline', danger: true, onPress: next(remove) },
  ]
  return actions.filter(action => action !== false && action !== undefined)
}
