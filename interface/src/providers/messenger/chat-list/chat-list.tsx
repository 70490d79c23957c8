import { createContext, type ReactNode, useContext, useLayoutEffect, useRef, useState } from 'react'
import { useStartI18n } from '@/i18n/start'
import { setDesktopUnread } from '@/lib/desktop/desktop'
import type { MessengerApi } from '@/lib/messenger/api'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import { useStore } from '@/lib/store'
import { followMessenger, type Words } from './follow'
import { createShownList } from './shown-list'

type ChatListActions = {
  /** Resolves once a refresh that began no earlier has ended, whatever became of it. */
  refresh(): Promise<void>
  markReadLocally(chatId: string): void
  /** An open chat knows sooner when the other one was there. */
  tellSeen(chatId: string, seenAt: string | null): void
  /** What the list says of a chat now; nobody is told of changes. */
  rowOf(chatId: string): ConversationRow | undefined
}

function createChatList() {
  const list = createShownList()
  let followed: ReturnType<typeof followMessenger> | null = null
  let waiting: (() => void)[] = []
  const actions: ChatListActions = {
    // While the page starts, whoever asks waits for the first one.
    refresh: () => followed?.refresh() ?? new Promise(done => void waiting.push(done)),
    markReadLocally: list.markRead,
    tellSeen: list.markSeen,
    rowOf: list.rowOf,
  }
  return {
    ...list,
    actions,
    follow(api: MessengerApi, words: () => Words) {
      const mine = followMessenger(list, api, words, waiting)
      followed = mine
      return () => {
        waiting = mine.close()
        followed = null
      }
    },
  }
}

const ListContext = createContext<ReturnType<typeof createChatList> | null>(null)

function useList(asking: string) {
  const list = useContext(ListContext)
  if (!list) throw new Error(`${asking} доступен только внутри MessengerProvider`)
  return list
}

type Props = {
  api: MessengerApi
  /** Nobody knows yet who is signed in. */
  booting?: boolean
  children: ReactNode
}

/** Keeps the one list of chats for everything below it. Its first picture shows what is stored. */
export function ConversationsStore({ api, booting = false, children }: Props) {
  const { text, language } = useStartI18n()
  const [list] = useState(createChatList)
  const words = useRef<Words>(null!)
  words.current = { loadFailed: text.chats.loadFailed, language }

  const waits = booting && api.placeholder
  useLayoutEffect(() => (waits ? undefined : list.follow(api, () => words.current)), [list, api, waits])

  useLayoutEffect(() => {
    const report = () => setDesktopUnread(list.total.get())
    report()
    const stop = list.total.subscribe(report)
    return () => {
      stop()
      setDesktopUnread(0)
    }
  }, [list])

  return <ListContext value={list}>{children}</ListContext>
}

/** The chats and how up to date they are. Whoever needs only a part takes one of the hooks below. */
export function useConversations() {
  const { items, status, total, actions } = useList('useConversations')
  return { items: useStore(items), ...useStore(status), total: useStore(total), ...actions }
}

/** Changes with no list. */
export const useChatListActions = () => useList('useChatListActions').actions

/** Whether the list has this chat. */
export const useInList = (chatId: string) =>
  useStore(useList('useInList').items, rows => rows.some(({ id }) => id === chatId))

/** A chat of the list, as long as it is there. */
export const useListedChat = (isMeant: (row: ConversationRow) => boolean) =>
  useStore(useList('useListedChat').items, rows => rows.find(isMeant))

/** Messages in chats that aren't archived. */
export const useUnreadTotal = () => useStore(useList('useUnreadTotal').total)
