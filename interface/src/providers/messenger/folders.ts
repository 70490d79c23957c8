import { hasDbCode } from '@/lib/errors/errors'
import type { ChatFolder, FolderToSave } from '@/lib/messenger/areas/folders'
import { useMessenger } from './context'
import { createFollowed, useFollowed } from './followed'

type Folders = readonly ChatFolder[]

const inOrder = (list: Folders) => list.toSorted((a, b) => a.position - b.position)

const without = (list: Folders, folderId: string) => list.filter(({ id }) => id !== folderId)

/** What was taken in or out here since `before`, done to the list as it is `now`. */
const withChanges = <T>(now: readonly T[], before: readonly T[], chosen: readonly T[]) => [
  ...now.filter(each => chosen.includes(each) || !before.includes(each)),
  ...chosen.filter(each => !before.includes(each) && !now.includes(each)),
]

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
    const before = list?.find(({ id }) => id === folder.id)
    /** Another computer or tab may have changed it since the start. */
    async function latest(): Promise<FolderToSave> {
      const now = before && (await api.listChatFolders())?.find(({ id }) => id === before.id)
      if (!now) return folder
      return {
        id: now.id,
        title: folder.title === before.title ? now.title : folder.title,
        kinds: withChanges(now.kinds, before.kinds, folder.kinds),
        conversationIds: withChanges(now.conversationIds, before.conversationIds, folder.conversationIds),
      }
    }
    const next = Math.max(-1, ...(list ?? []).map(({ position }) => position)) + 1
    return change({
      request: async () => api.saveChatFolder(folder.id ? await latest() : { ...folder, position: next }),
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
