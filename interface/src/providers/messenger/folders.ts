import { askWhileSeen } from '@/lib/app-active'
import type { ChatFolder } from '@/lib/messenger/areas/folders'
import { useMessenger } from './context'
import { createFollowed, useFollowed } from './followed'

type Folders = readonly ChatFolder[]

export const inOrder = (list: Folders) => list.toSorted((a, b) => a.position - b.position)

export const without = (list: Folders, folderId: string) => list.filter(({ id }) => id !== folderId)

export const folders = createFollowed<Folders>({
  async ask(api) {
    const list = await api.listChatFolders()
    return list && inOrder(list)
  },
  // On another computer, or in another tab.
  listen: (_api, _key, changed) => [askWhileSeen(changed)],
  once: true,
})

/** The person's folders of chats, the same for every screen. Null: not read yet, or the server knows no folders. */
export function useChatFolders() {
  const api = useMessenger()
  const { value: list, change } = useFollowed(folders)

  return {
    list,
    remove: (folderId: string) =>
      change({ request: () => api.deleteChatFolder(folderId), show: now => without(now, folderId) }),
  }
}
