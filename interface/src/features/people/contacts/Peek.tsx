/*
 * Previews the direct chat with a person and offers to open or remove it. The person is looked up
 * among the listed chats; without a match the parent is told to close. Removal first closes the
 * preview, then asks in a second sheet for whom to delete, and refreshes the list once that
 * worked.
 */
import { useEffect } from 'react'
import { PreviewMessages } from '@/features/chat-preview/entry'
import { useI18n } from '@/i18n/i18n'
import { choose, notice } from '@/lib/dialogs'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import type { Person } from '@/lib/messenger/records/person'
import { later } from '@/lib/timers'
import { useChatListActions, useListedChat } from '@/providers/messenger/chat-list/chat-list'
import { useMessenger } from '@/providers/messenger/context'
import { ChatPreview } from '@/ui/chat-list/ChatPreview'
import { NEXT_SHEET_MS } from '@/ui/chat-list/metrics'
import { useAttempt } from '@/ui/kit/useAttempt'

type Props = { person: Person | null; onClose: () => void; onOpen: (chatId: string) => void }

/** The chat with somebody, seen without opening it; nothing where there is none. */
export function Peek({ person, onClose, onOpen }: Props) {
  const { chats } = useI18n().text
  const remove = useRemoval()
  // With no person nothing matches, so a chat without a peer isn't picked by comparing two empty
  // values.
  const chat = useListedChat(({ kind, peerId }) => kind === 'dm' && person !== null && peerId === person.id)
  const nothing = person !== null && !chat
  // Else it would open by itself once they have a chat.
  useEffect(() => {
    if (nothing) onClose()
  }, [nothing, onClose])
  return (
    <ChatPreview
      chat={chat}
      Messages={PreviewMessages}
      onClose={onClose}
      onOpen={chatId => {
        // Closes first, so the preview is gone before the chat opens.
        onClose()
        onOpen(chatId)
      }}
      extra={{
        label: chats.remove,
        icon: 'trash-outline',
        danger: true,
        onPress() {
          onClose()
          // Waits for the preview to leave before the next sheet comes. `chat` is the one from
          // this render, so it is still there after `onClose` has cleared the person.
          if (chat) later(NEXT_SHEET_MS, () => remove(chat))
        },
      }}
    />
  )
}

/** Asks for whom a direct chat is to be deleted, and deletes it. */
function useRemoval() {
  const api = useMessenger()
  const { refresh } = useChatListActions()
  const { people, common } = useI18n().text
  const { attempt } = useAttempt()

  // Builds a press handler: a failed attempt ends here, without the refresh and the message that
  // it is done.
  const run = (work: () => Promise<unknown>) => async () => {
    if (!(await attempt(work, { otherwise: people.removeFailed }))) return
    void refresh()
    notice(people.removeDone)
  }
  // The first choice hides the person on one's own side and needs `peerId`; the second deletes the
  // conversation by its own id.
  return ({ id, peerId }: ConversationRow) =>
    choose(
      people.removeTitle,
      people.removeCopy,
      [
        { label: people.removeMine, onPress: run(async () => peerId && api.hidePerson(peerId)) },
        { label: people.removeBoth, danger: true, onPress: run(() => api.deleteConversation(id)) },
      ],
      common.cancel,
    )
}
