import { hasDbCode } from '@/lib/errors/errors'
import type { ChatFolder, FolderToSave } from '@/lib/messenger/areas/folders'
import { useMessenger } from './context'
import { createFollowed, useFollowed } from './followed'

type Folders = readonly ChatFolder[]

const inOrder = (list: Folders) => list.toSorted((a, b) => a.position - b.position)

const without = (list: Folders, folderId: string) => list.filter(({ id }) => id !== folderId)

const folders = createFollowed<Folders>({
  async ask(api) {
    const list = await api.listChatFolders()
    return list && inOrder(list)
  },
  once: true,
})

/** The person's folders of chats, the same for every screen. Null: not read yet, or the server knows no folders. */
export function useChatFolders() {
  const api = useMessenger()
  const { value: list, change, learn } = useFollowed(folders)

  function save({ position: _, ...folder }: FolderToSave): Promise<ChatFolder> {
    const next = Math.max(-1, ...(list ?? []).map(({ position }) => position)) + 1
    return change({
      request: () => api.saveChatFolder(folder.id ? folder : { ...folder, position: next }),
      show: now => now.map(each => (each.id === folder.id ? { ...each, ...folder, id: each.id } : each)),
      accept: (now, saved) => inOrder([...without(now, saved.id), saved]),
    }).catch(error => {
      if (folder.id && hasDbCode(error, 'no_subject')) learn(now => without(now, folder.id!))
      throw error
    })
  }
  return {
    list,
    save,
    remove: (folderId: string) =>
      change({ request: () => api.deleteChatFolder(folderId), show: now => without(now, folderId) }),
    /** Takes a chat in, or out. */
    toggleChat({ id, title, kinds, conversationIds }: ChatFolder, chatId: string) {
      const others = conversationIds.filter(each => each !== chatId)
      const left = others.length < conversationIds.length
      return save({ id, title, kinds, conversationIds: left ? others : [...others, chatId] })
    },
  }
}
