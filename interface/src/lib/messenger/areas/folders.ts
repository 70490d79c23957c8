import type { ConversationKind } from '@/lib/messenger/records/conversation'

/** Holds the chats of its kinds and those named one by one. */
export type ChatFolder = {
  id: string
  title: string
  position: number
  kinds: ConversationKind[]
  conversationIds: string[]
}

/** What belongs to a folder, or to a tab that is like one. */
export type ChatRange = Pick<ChatFolder, 'kinds' | 'conversationIds'>

/** Without an id a new one. A position left out stays as it is. */
export type FolderToSave = Omit<ChatFolder, 'id' | 'position'> & { id?: string; position?: number }

export interface FoldersApi {
  /** By position. Null: the server doesn't know folders. */
  listChatFolders: () => Promise<ChatFolder[] | null>
  saveChatFolder: (folder: FolderToSave) => Promise<ChatFolder>
  deleteChatFolder: (folderId: string) => Promise<void>
}
