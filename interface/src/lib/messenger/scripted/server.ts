import type { MessengerApi } from '@/lib/messenger/api'
import type { ChangeCheck, QuickPreview } from '@/lib/messenger/areas/conversations'
import type { MessagePatch, ReactionEvent } from '@/lib/messenger/areas/messages'
import { newUuid } from '@/lib/messenger/ids'
import { notReady } from '@/lib/messenger/not-ready'
import type { ConversationKind } from '@/lib/messenger/records/conversation'
import type { MessageView } from '@/lib/messenger/records/message'
import { createLink } from './link'
import { operationsFor } from './operations'
import { type Change, createWorld, type StoredMessage } from './world'

type ListListener = (matters?: ChangeCheck, preview?: QuickPreview) => void

type ChatListener = {
  chatId: string
  onInsert: (message: MessageView) => void
  onUpdate?: (patch: MessagePatch) => void
  onReaction?: (event: ReactionEvent) => void
  onPeerRead?: (readAt: string) => void
  onResync?: (why?: 'imported') => void
}

/** These answer at once, also without a connection. */
const LOCAL = /^(watch\w+|setTyping|canHideMessages|touchPresence)$/

type NewChat = {
  id: string
  members: string[]
  kind?: ConversationKind
  title?: string
  /** When it was made; it stands there in the list until somebody writes. */
  since?: string
}

type NewMessage = Partial<Omit<StoredMessage, 'chatId' | 'body' | 'senderId'>>

/**
 * A backend inside the page, for tests: people write to each other through it, and the test decides what becomes of
 * each request and each change on the way. The account's own API over it counts as online.
 */
export function createScriptedServer() {
  const pages: { person: string; hear(change: Change): void; resync(why?: 'imported'): void }[] = []
  const world = createWorld(change => {
    for (const page of pages) page.hear(change)
  })
  const link = createLink()

  function connect(person: string): MessengerApi {
    const lists = new Set<ListListener>()
    const chats = new Set<ChatListener>()

    function hearList(change: Change, message?: MessageView) {
      const { chatId, kind } = change
      const matters: ChangeCheck = rowOf => {
        const row = rowOf(chatId)
        if (!row || kind === 'place') return true
        if (kind === 'read')
          return change.person === person ? row.unread > 0 : row.previewMine && !row.previewRead
        if (kind === 'patch')
          return change.createdAt >= row.updatedAt || (change.patch.deleted && row.unread > 0)
        return kind === 'message' && change.message.createdAt > row.updatedAt
      }
      const preview: QuickPreview | undefined = message && {
        conversationId: chatId,
        mine: message.mine,
        authorName: message.senderName,
        body: message.body,
        messageType: message.sticker ? 'sticker' : (message.attachment?.kind ?? 'text'),
        createdAt: message.createdAt,
      }
      for (const listener of [...lists]) listener(matters, preview)
    }

    function hearChat(change: Change, message?: MessageView) {
      for (const listener of [...chats]) {
        if (listener.chatId !== change.chatId) continue
        if (message) listener.onInsert(structuredClone(message))
        if (change.kind === 'patch') listener.onUpdate?.(change.patch)
        if (change.kind === 'reaction') listener.onReaction?.(change.reaction)
        if (change.kind === 'read' && change.person !== person) listener.onPeerRead?.(change.readAt)
      }
    }

    pages.push({
      person,
      hear(change) {
        if (!world.chats.get(change.chatId)?.members.has(person)) return
        // How the chat's other members have arranged it is their own affair.
        if (change.kind === 'place' && change.person !== person) return
        const message = change.kind === 'message' ? world.viewOf(change.message, person) : undefined
        link.tell(person, () => {
          hearChat(change, message)
          if (change.kind !== 'reaction') hearList(change, message)
        })
      },
      resync(why) {
        for (const { onResync } of [...chats]) onResync?.(why)
        for (const listener of [...lists]) listener()
      },
    })

    const api: MessengerApi = {
      ...notReady,
      ...operationsFor(world, person),
      mode: 'online',
      watchConversations(listener) {
        lists.add(listener)
        return () => void lists.delete(listener)
      },
      watchMessages(chatId, onInsert, onUpdate, onReaction, onPeerRead, onResync, onJoined) {
        const listener = { chatId, onInsert, onUpdate, onReaction, onPeerRead, onResync }
        let left = false
        link.join(() => {
          if (left) return
          chats.add(listener)
          onJoined?.(true)
        })
        return () => {
          left = true
          chats.delete(listener)
        }
      },
    }
    const sent = Object.entries(api).map(([operation, run]) => {
      if (typeof run !== 'function' || LOCAL.test(operation)) return [operation, run]
      const ask = (...args: unknown[]) =>
        link.ask({ person, operation, args, at: Date.now() }, () =>
          (run as (...args: unknown[]) => unknown)(...args),
        )
      return [operation, ask]
    })
    return Object.fromEntries(sent)
  }

  return {
    link,
    /** The messenger as this person's page has it. Each page gets one of its own. */
    connect,

    addPerson: (id: string, name: string) => void world.people.set(id, name),

    addChat({
      id,
      members,
      kind = members.length > 2 ? 'group' : 'dm',
      title = id,
      since = world.now(),
    }: NewChat) {
      const place = { readAt: '', pinned: false, archived: false, muted: false }
      const places = new Map(members.map(person => [person, { ...place }]))
      world.chats.set(id, { id, kind, title, since, members: places, messages: [] })
    },

    /** Somebody writes from a page that no test looks at. */
    write(chatId: string, senderId: string, body: string, more: NewMessage = {}) {
      const createdAt = more.createdAt ?? world.now()
      world.add({
        id: newUuid(),
        chatId,
        body,
        senderId,
        deleted: false,
        reactions: [],
        changedAt: createdAt,
        ...more,
        createdAt,
      })
    },

    /** What the server holds of a chat, as this person is to see it. */
    messagesOf: (chatId: string, person: string) =>
      world
        .chatOf(chatId, person)
        .messages.filter(({ deleted }) => !deleted)
        .map(message => world.viewOf(message, person)),

    /** The live channel is back after a break: whatever came meanwhile has been missed. */
    resync(person?: string, why?: 'imported') {
      for (const page of pages)
        if (!person || page.person === person) link.tell(page.person, () => page.resync(why))
    },
  }
}

export type ScriptedServer = ReturnType<typeof createScriptedServer>
