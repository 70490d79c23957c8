import { useEffect, useEffectEvent, useRef } from 'react'
import type { MessageView } from '@/lib/messenger/records/message'
import { createStore, useStore } from '@/lib/store'

/** What an open chat lends to a game's panel of the same conversation. */
export type ChatFeed = {
  /** Oldest first. */
  messages: readonly MessageView[]
  send: (text: string) => Promise<void>
}

const feeds = createStore<ReadonlyMap<string, ChatFeed>>(new Map())

/** Only for as long as no other chat has come with its own. */
function share(conversationId: string, feed: ChatFeed) {
  let mine = feed
  const put = () => feeds.set(new Map(feeds.get()).set(conversationId, mine))
  const counts = () => feeds.get().get(conversationId) === mine
  put()
  return {
    renew(messages: ChatFeed['messages']) {
      if (messages === mine.messages || !counts()) return
      mine = { ...mine, messages }
      put()
    },
    stop() {
      if (counts()) feeds.set(new Map([...feeds.get()].filter(([id]) => id !== conversationId)))
    },
  }
}

/** The chat that came last lends its feed. */
export function useShareChatFeed(
  conversationId: string | null,
  messages: ChatFeed['messages'],
  send: ChatFeed['send'],
  enabled: boolean,
) {
  const sharing = useRef<ReturnType<typeof share>>(undefined)
  const say = useEffectEvent(send)
  const start = useEffectEvent((id: string) => share(id, { messages, send: text => say(text) }))
  useEffect(() => {
    if (!conversationId || !enabled) return
    const mine = start(conversationId)
    sharing.current = mine
    return () => mine.stop()
  }, [conversationId, enabled])
  useEffect(() => sharing.current?.renew(messages), [messages])
}

export const useSharedChatFeed = (conversationId: string): ChatFeed | null =>
  useStore(feeds, all => all.get(conversationId) ?? null)
