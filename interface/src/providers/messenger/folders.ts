import { useEffect, useMemo } from 'react'
import { accountScope } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import type { ChatFolder, FolderToSave } from '@/lib/messenger/areas/folders'
import { createStore, useStore } from '@/lib/store'
import { useMessenger } from './context'

type Folders = readonly ChatFolder[]

/** By position. Null: not read yet, or the server knows no folders. */
const folders = createStore<Folders | null>(null)
let owner: MessengerApi | null = null
let asked = false
let changes = 0

const show = (list: Folders | null) => folders.set(list?.toSorted((a, b) => a.position - b.position) ?? null)

/** Reads the folders once for each messenger object; a failure lets the next screen try again. */
async function load(api: MessengerApi) {
  if (owner !== api) {
    owner = api
    asked = false
    show(null)
  }
  if (asked) return
  asked = true
  const before = changes
  try {
    const list = await api.listChatFolders()
    if (owner !== api) return
    if (changes === before) return show(list)
    // It may lack what was changed meanwhile.
    asked = false
    await load(api)
  } catch {
    if (owner === api) asked = false
  }
}

const without = (list: Folders | null, folderId: string) => (list ?? []).filter(({ id }) => id !== folderId)

function changesOf(api: MessengerApi) {
  async function save(folder: FolderToSave): Promise<ChatFolder> {
    const stillMine = accountScope(api)
    const { position: _, ...fields } = folder
    const next = Math.max(-1, ...(folders.get() ?? []).map(({ position }) => position)) + 1
    const saved = await api.saveChatFolder(folder.id ? fields : { ...fields, position: next })
    changes += 1
    if (stillMine()) show([...without(folders.get(), saved.id), saved])
    return saved
  }

  return {
    save,
    async remove(folderId: string) {
      const stillMine = accountScope(api)
      const folder = folders.get()?.find(({ id }) => id === folderId)
      show(without(folders.get(), folderId))
      try {
        await api.deleteChatFolder(folderId)
      } catch (error) {
        // Only this one comes back: others may have changed meanwhile.
        if (folder && stillMine()) show([...without(folders.get(), folderId), folder])
        throw error
      }
    },
    /** Takes a chat in, or out. */
    toggleChat({ id, title, kinds, conversationIds }: ChatFolder, chatId: string) {
      const others = conversationIds.filter(each => each !== chatId)
      const left = others.length < conversationIds.length
      return save({ id, title, kinds, conversationIds: left ? others : [...others, chatId] })
    },
  }
}

/** The person's folders of chats, the same for every screen. */
export function useChatFolders() {
  const api = useMessenger()
  const list = useStore(folders)
  useEffect(() => void load(api), [api])
  return { list, ...useMemo(() => changesOf(api), [api]) }
}
