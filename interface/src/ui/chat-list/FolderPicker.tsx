/*
 * Shows a sheet that lists the folders with a mark on those that already hold the chat, and a last
 * entry for making a new one. It is visible exactly while `chat` is given, so the parent opens and
 * closes it through that prop.
 */
import { useI18n } from '@/i18n/i18n'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import { later } from '@/lib/timers'
import { useFolderChanges } from '@/providers/messenger/folder-changes'
import { useChatFolders } from '@/providers/messenger/folders'
import { ActionSheet } from '@/ui/kit/ActionSheet'
import { useAttempt } from '@/ui/kit/useAttempt'
import { NEXT_SHEET_MS } from './metrics'

type Props = {
  chat: ConversationRow | undefined
  onClose: () => void
  /** A new folder with this chat in it. */
  onNew: (chatId: string) => void
}

/** The folders that a chat was put into by name. */
export function FolderPicker({ chat, onClose, onNew }: Props) {
  const { text } = useI18n()
  const { list } = useChatFolders()
  const { toggleChat } = useFolderChanges()
  const { attempt } = useAttempt()
  const id = chat?.id ?? ''
  return (
    <ActionSheet
      visible={chat !== undefined}
      title={text.folders.pick}
      copy={text.folders.pickCopy}
      actions={[
        ...(list ?? []).map(folder => ({
          key: folder.id,
          label: folder.title,
          selected: folder.conversationIds.includes(id),
          // Takes the chat out or puts it in; `attempt` wraps the call, as the press itself
          // doesn't wait for it.
          onPress: () => void attempt(() => toggleChat(folder, id)),
        })),
        {
          key: 'new',
          label: text.folders.newFolder,
          icon: 'add' as const,
          // Waits before the next sheet is asked for. `id` is the one from this render, so it
          // still names the chat if `chat` is cleared meanwhile.
          onPress: () => void later(NEXT_SHEET_MS, () => onNew(id)),
        },
      ]}
      onClose={onClose}
    />
  )
}
