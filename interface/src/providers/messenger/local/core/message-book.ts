import { type DemoMessage, type DemoState, ME, type StoredMessage } from './records'

/** All changes of messages go through here: it keeps each chat's own list beside the one for all chats. */
export type MessageBook = {
  /** In stored order, deleted ones included. */
  of(conversationId: string): readonly StoredMessage[]
  find(messageId: string): StoredMessage | undefined
  append(message: DemoMessage): void
  /** Among the messages of its time, for histories that come in later. */
  insert(message: DemoMessage): void
  edit(messageId: string, change: Partial<DemoMessage>): StoredMessage | undefined
  removeChat(conversationId: string): void
  /** After the state has got another list. */
  reload(): void
}

export function createMessageBook(state: DemoState): MessageBook {
  let all: DemoMessage[]
  const chats = new Map<string, DemoMessage[]>()
  const byId = new Map<string, DemoMessage>()

  const chat = (conversationId: string) => {
    const known = chats.get(conversationId)
    if (known) return known
    const list: DemoMessage[] = []
    chats.set(conversationId, list)
    return list
  }
  const keep = (messages: readonly DemoMessage[]) => {
    all = [...messages]
    state.messages = all
  }

  function reload() {
    chats.clear()
    byId.clear()
    keep(state.messages)
    for (const message of state.messages) {
      chat(message.conversationId).push(message)
      byId.set(message.id, message)
    }
  }
  reload()

  return {
    of: conversationId => chats.get(conversationId) ?? [],
    find: messageId => byId.get(messageId),
    append(message) {
      all.push(message)
      chat(message.conversationId).push(message)
      byId.set(message.id, message)
    },
    insert(message) {
      const own = chat(message.conversationId)
      let place = all.length
      let ownPlace = own.length
      while (place > 0 && all[place - 1]!.createdAt > message.createdAt) {
        place -= 1
        if (all[place]!.conversationId === message.conversationId) ownPlace -= 1
      }
      all.splice(place, 0, message)
      own.splice(ownPlace, 0, message)
      byId.set(message.id, message)
    },
    edit(messageId, change) {
      const message = byId.get(messageId)
      return message && Object.assign(message, change)
    },
    removeChat(conversationId) {
      for (const { id } of chat(conversationId)) byId.delete(id)
      chats.delete(conversationId)
      keep(all.filter(message => message.conversationId !== conversationId))
    },
    reload,
  }
}

/** Marks as read what I wrote in a chat, or what the others did. Answers whether anything changed. */
export function markAllRead(
  messages: MessageBook,
  conversationId: string,
  whose: 'mine' | 'theirs',
): boolean {
  const unread = messages
    .of(conversationId)
    .filter(({ senderId, read }) => !read && (senderId === ME) === (whose === 'mine'))
  for (const { id } of unread) messages.edit(id, { read: true })
  return unread.length > 0
}
