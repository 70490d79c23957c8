/*
 * Draws what can open over the chat list: a held chat's preview, the removal sheet, the folder
 * picker and the folder editor. The parent owns the single `sheet` value and changes it through
 * `show`, so showing one sheet replaces whichever was open. The preview's menu leads on to the
 * others by the chat's id, and the picker leads on to the editor. Each sheet gets undefined or
 * false while `sheet` is of another kind, and so stays closed though it is still rendered.
 */
import type { ChatFolder } from '@/lib/messenger/areas/folders'
import { chosenTab, folderKey } from '@/lib/messenger/chat-tabs'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import { useFolderChanges } from '@/providers/messenger/folder-changes'
import { useChatFolders } from '@/providers/messenger/folders'
import { ChatFolderSheet } from './ChatFolderSheet'
import { ChatPreview } from './ChatPreview'
import { FolderPicker } from './FolderPicker'
import { RemovalSheet } from './RemovalSheet'
import type { ChatsSlots } from './slots'
import { usePeek } from './usePeek'

/** What is open over the list; one at a time. */
export type ListSheet =
  | { kind: 'peek'; chatId: string; row: DOMRect }
  | { kind: 'removal' | 'folders'; chatId: string }
  | { kind: 'folder'; folder?: ChatFolder; preselect?: string }
  | null

type Props = {
  sheet: ListSheet
  show: (sheet: ListSheet) => void
  items: readonly ConversationRow[]
  PreviewMessages: ChatsSlots['PreviewMessages']
  onOpen: (chatId: string) => void
  onLeave: (chatId: string) => void
  onSelect: (chatId: string) => void
}

/** The menu of a held chat, and what it leads to. */
export function ChatSheets({ sheet, show, items, PreviewMessages, onOpen, onLeave, onSelect }: Props) {
  const { list: folders, remove } = useChatFolders()
  const { save } = useFolderChanges()
  // Looked up each time: what is open shows the chat as it is now.
  const chatOf = (kind: 'peek' | 'removal' | 'folders') =>
    sheet?.kind === kind ? items.find(({ id }) => id === sheet.chatId) : undefined
  const close = () => show(null)
  // When the chat drops out of `items` while its preview is open, this turns undefined although
  // `sheet` still says 'peek'.
  const peeked = chatOf('peek')
  const actions = usePeek(peeked, {
    close,
    leave: onLeave,
    addToFolder: folders ? ({ id }) => show({ kind: 'folders', chatId: id }) : undefined,
    select: ({ id }) => onSelect(id),
    remove: ({ id }) => show({ kind: 'removal', chatId: id }),
  })
  // Narrows the union to the folder kind, so `folder` and `preselect` can be read below. A new
  // folder has no `folder`, perhaps only a `preselect`.
  const edited = sheet?.kind === 'folder' ? sheet : undefined
  return (
    <>
      <ChatPreview
        chat={peeked}
        row={sheet?.kind === 'peek' ? sheet.row : undefined}
        Messages={PreviewMessages}
        extra={actions}
        onClose={close}
        onOpen={chatId => {
          // Clears the sheet before the parent opens the chat, as otherwise `sheet` would still
          // name the preview.
          close()
          onOpen(chatId)
        }}
      />
      <RemovalSheet target={chatOf('removal')} onClose={close} />
      <FolderPicker
        chat={chatOf('folders')}
        onClose={close}
        onNew={chatId => show({ kind: 'folder', preselect: chatId })}
      />
      <ChatFolderSheet
        visible={edited !== undefined}
        folder={edited?.folder}
        preselect={edited?.preselect}
        conversations={items}
        onSave={async folder => {
          // The folder as it was when the sheet opened goes along as the second argument; it is
          // undefined for a new one.
          const saved = await save(folder, edited?.folder)
          if (!folder.id) chosenTab.set(folderKey(saved.id))
        }}
        onDelete={async folderId => {
          // Awaited first: if removing fails, the tab of the folder stays chosen.
          await remove(folderId)
          if (chosenTab.get() === folderKey(folderId)) chosenTab.set('all')
        }}
        onClose={close}
      />
    </>
  )
}
