import { hasDbCode } from '@/lib/errors/errors'
import { inTurn } from '@/lib/in-turn'
import type { ChatFolder, FolderToSave } from '@/lib/messenger/areas/folders'
import { useMessenger } from './context'
import { folders, inOrder, without } from './folders'
import { useFollowed } from './followed'

/** What was taken in or out here since `before`, done to the list as it is `now`. */
const withChanges = <T>(now: readonly T[], before: readonly T[], chosen: readonly T[]) => [
  ...now.filter(each => chosen.includes(each) || !before.includes(each)),
  ...chosen.filter(each => !before.includes(each) && !now.includes(each)),
]

/** For the sheets in which folders are made and changed. */
export function useFolderChanges() {
  const api = useMessenger()
  const { value: list, change, learn } = useFollowed(folders)

  /** `before`: the folder as it was when the person began to change it. */
  function save({ position: _, ...folder }: FolderToSave, before?: ChatFolder): Promise<ChatFolder> {
    /** Another computer or tab may have changed it since. */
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
    // One after the other: the next change is made to what this one has left.
    const saveLatest = () => inTurn('velmo-folders', async () => api.saveChatFolder(await latest()))
    const next = Math.max(-1, ...(list ?? []).map(({ position }) => position)) + 1
    return change({
      request: () => (folder.id ? saveLatest() : api.saveChatFolder({ ...folder, position: next })),
      show: now => now.map(each => (each.id === folder.id ? { ...each, ...folder, id: each.id } : each)),
      accept: (now, saved) => inOrder([...without(now, saved.id), saved]),
    }).catch(error => {
      if (folder.id && hasDbCode(error, 'no_subject')) learn(now => without(now, folder.id!))
      throw error
    })
  }
  return {
    save,
    /** Takes a chat in, or out. */
    toggleChat(folder: ChatFolder, chatId: string) {
      const { id, title, kinds, conversationIds } = folder
      const others = conversationIds.filter(each => each !== chatId)
      const left = others.length < conversationIds.length
      return save({ id, title, kinds, conversationIds: left ? others : [...others, chatId] }, folder)
    },
  }
}
