/*
 * Keeps chat folders as one JSON list in storage. Each call reads the list afresh, and a change
 * writes it back whole, so nothing is cached between calls.
 */
import type { ChatFolder, FoldersApi } from '@/lib/messenger/areas/folders'
import { newUuid } from '@/lib/messenger/ids'
import { LONGEST } from '@/lib/messenger/lengths'
import { isPlain } from '@/lib/messenger/untrusted'
import { storage } from '@/lib/storage/storage'
import { cutText } from '@/lib/text/cut'

const KEY = 'velmo.demo.folders'

const MOST_FOLDERS = 10
const MOST_CHATS = 300

const isFolder = (value: unknown): value is ChatFolder =>
  isPlain(value) && Array.isArray(value.kinds) && Array.isArray(value.conversationIds)

function read(): ChatFolder[] {
  const stored = storage.getJson<unknown>(KEY, null)
  // Entries of the wrong shape are dropped one by one; a missing or non-array value counts as no
  // folders.
  return Array.isArray(stored) ? stored.filter(isFolder) : []
}

const write = (folders: ChatFolder[]) => void storage.setJson(KEY, folders)

export const folders = () =>
  ({
    listChatFolders: async () => read(),
    async saveChatFolder({ id, title, position, kinds, conversationIds }) {
      const list = read()
      const name = cutText(title.trim(), 0, LONGEST.folder)
      if (!name) throw new Error('empty')
      // The limit holds for new folders only, so a full list can still be edited.
      if (!id && list.length >= MOST_FOLDERS) throw new Error('VE059')
      // Position is the given one, else the folder's former one, else the end: with two folders
      // kept, a new one gets 2. Repeated chats are removed before the cut, so they don't use up
      // places.
      const saved: ChatFolder = {
        id: id ?? newUuid(),
        title: name,
        position: position ?? list.find(folder => folder.id === id)?.position ?? list.length,
        kinds,
        conversationIds: [...new Set(conversationIds)].slice(0, MOST_CHATS),
      }
      write(id ? list.map(folder => (folder.id === id ? saved : folder)) : [...list, saved])
      return saved
    },
    deleteChatFolder: async folderId => write(read().filter(({ id }) => id !== folderId)),
  }) satisfies FoldersApi
