import { createEmitter, type Emitter } from '@/lib/emitter'
import type { CommentsApi } from '@/lib/messenger/areas/comments'
import type { MessagePatch, ReactionEvent } from '@/lib/messenger/areas/messages'
import type { ScheduledMessage } from '@/lib/messenger/areas/scheduled'
import { uniqueNow } from '@/lib/messenger/clock'
import type { MemberRole } from '@/lib/messenger/records/conversation'
import type { Attachment, MessageView } from '@/lib/messenger/records/message'
import type { Profile } from '@/lib/messenger/records/person'
import { contactName } from '@/providers/messenger/contact-names'
import { meetDemoBot } from './demo-bot'
import { createGalleries, type Galleries } from './galleries'
import { keepMedia } from './kept-media'
import { createMessageBook, type MessageBook, markAllRead } from './message-book'
import {
  type DemoConversation,
  type DemoMessage,
  type DemoPerson,
  type DemoState,
  ME,
  type StoredMessage,
} from './records'
import { openDemo, readOthers, saveState, sweepUnsaved } from './saved-state'
import { outsideConversations } from './seed'
import { createTimers } from './timers'
import { createMessageViews } from './views'

/** What the areas of the demo are written against; one record for each API object. */
export type DemoServices = {
  profile: Profile
  /** The state itself. Its messages are changed through `messages` alone. */
  state: DemoState
  messages: MessageBook
  /** Conversations that are not in the state and can be joined. */
  outside: DemoConversation[]
  galleries: Galleries

  /** Saves the state and tells the lists. Whatever changes the state ends with it, once. */
  persist(): void
  /** Takes in what other tabs have changed. Whatever changes the state begins with it. */
  takeOthers(): void
  listChanged: Emitter<void>
  messageAdded: Emitter<MessageView>
  messageChanged: Emitter<MessagePatch>
  /** Where it wasn't the open chat that asked for it. */
  reactionChanged: Emitter<ReactionEvent>
  typingChanged: Emitter<{ conversationId: string; names: string[] }>
  /** To this conversation messages have come from elsewhere, of old times. */
  imported: Emitter<string>

  conversationOf(id: string): DemoConversation | undefined
  personOf(id: string | null | undefined): DemoPerson | undefined
  /** The other person of a direct chat; none in one's own. */
  peerOf(conversation: DemoConversation): string | undefined
  titleOf(conversation: DemoConversation): string
  roleOf(conversation: DemoConversation, userId: string): MemberRole
  isAdmin(conversation: DemoConversation | undefined): boolean
  /** Refuses whoever doesn't administer it. */
  adminConversation(id: string): DemoConversation
  /** Refuses what can't be written there. */
  topicGate(conversationId: string, topicId?: string | null): void

  viewOf(message: StoredMessage): MessageView
  /** Who wrote it, and not who imported it. */
  writerOf(message: StoredMessage): { mine: boolean; name: string | undefined }
  /** How many comments a post has, by its id. */
  commentCounts: Map<string, number>
  /** Those of the object's own area, which loads with this. */
  listComments: CommentsApi['listComments']
  postExists(messageId: string): boolean
  /** Undefined for what has no words of its own. */
  postBody(messageId: string): string | undefined

  /** Puts a new message at the end, with its time to live, and saves. */
  add(message: DemoMessage): MessageView
  /** A channel post of mine, perhaps with the name of who suggested it. */
  publish(conversationId: string, body: string, photos: Attachment[], credit?: string | null): void
  /** A scheduled message whose time has come. */
  deliver(item: ScheduledMessage): void
  /** A bot's message, or mine that a bot made. */
  deliverFromBot(message: DemoMessage): void
  /** Tells open chats that a bot changed its message. */
  change(message: StoredMessage): void

  /** Timers that end with the object. */
  timers: ReturnType<typeof createTimers>
}

/** The start is over by then. */
const SWEEP_AFTER_MS = 10_000

export const isoOf = (ms: number) => new Date(ms).toISOString()

export const letters = (count: number) =>
  Array.from({ length: count }, () => Math.floor(Math.random() * 36).toString(36)).join('')

type Draft = Omit<DemoMessage, 'id' | 'senderId' | 'createdAt' | 'read'>

/** A message that I write now. */
export function myMessage(draft: Draft): DemoMessage {
  const now = uniqueNow()
  return { id: `local-${now}`, senderId: ME, createdAt: isoOf(now), read: false, ...draft }
}

function myLaterMessage(draft: Draft): DemoMessage {
  const message = myMessage(draft)
  return { ...message, id: `${message.id}-${letters(4)}` }
}

const photosOf = (photos: Attachment[]) =>
  photos.length ? { attachment: photos[0], attachments: photos } : {}

export const isUnexpired = ({ expiresAt }: StoredMessage) => !expiresAt || expiresAt > isoOf(Date.now())

/** The reply's quote, when the message that it answers still has these words. */
export function quoteOf(messages: MessageBook, replyToId?: string | null, quote?: string | null) {
  const words = quote?.trim()
  return words && replyToId && messages.find(replyToId)?.body.includes(words) ? words : null
}

export function createServices(profile: Profile): DemoServices {
  const state = openDemo()
  meetDemoBot(state)
  const messages = createMessageBook(state)
  const listChanged = createEmitter()
  const messageAdded = createEmitter<MessageView>()
  const messageChanged = createEmitter<MessagePatch>()
  const imported = createEmitter<string>()

  function persist() {
    saveState(state)
    listChanged.emit()
  }

  function takeOthers() {
    const stored = readOthers(state)
    if (!stored) return
    const known = new Map(state.messages.map(message => [message.id, message]))
    Object.assign(state, stored)
    messages.reload()
    for (const message of stored.messages) {
      const { id, body, editedAt = null, deleted = false } = message
      const old = known.get(id)
      if (!old && message.imported) imported.emit(message.conversationId)
      else if (!old) messageAdded.emit(viewOf(message))
      else if (old.body !== body || Boolean(old.deleted) !== deleted)
        messageChanged.emit({ id, body, editedAt, deleted })
    }
    listChanged.emit()
  }

  const conversationOf = (id: string) => state.conversations.find(conversation => conversation.id === id)
  const personOf = (id: string | null | undefined) => state.people.find(person => person.id === id)
  const peerOf = ({ memberIds }: DemoConversation) => memberIds.find(id => id !== ME)
  const commentCounts = new Map([['m8', 2]])
  const plainViewOf = createMessageViews(profile, personOf)
  const viewOf = (message: StoredMessage): MessageView => ({
    ...plainViewOf(message),
    commentsCount: commentCounts.get(message.id),
  })

  function roleOf({ kind, roles }: DemoConversation, userId: string): MemberRole {
    if (kind === 'dm') return 'member'
    if (!roles) return userId === ME ? 'owner' : 'member'
    return roles[userId] ?? 'member'
  }
  const isAdmin = (conversation: DemoConversation | undefined) =>
    conversation !== undefined && roleOf(conversation, ME) !== 'member'

  function add(message: DemoMessage): MessageView {
    takeOthers()
    const seconds = conversationOf(message.conversationId)?.autoDeleteSeconds
    if (seconds && !message.system) message.expiresAt = isoOf(Date.now() + seconds * 1000)
    messages.append(message)
    persist()
    void keepMedia(message)
    return viewOf(message)
  }
  const announce = (message: DemoMessage) => messageAdded.emit(add(message))

  const timers = createTimers(takeOthers)
  timers.later(SWEEP_AFTER_MS, sweepUnsaved)

  return {
    profile,
    state,
    messages,
    outside: outsideConversations(),
    galleries: createGalleries(profile.avatarUrl),

    persist,
    takeOthers,
    listChanged,
    messageAdded,
    messageChanged,
    reactionChanged: createEmitter(),
    typingChanged: createEmitter(),
    imported,

    conversationOf,
    personOf,
    peerOf,
    titleOf(conversation) {
      if (conversation.kind !== 'dm') return conversation.title ?? 'Круг'
      return personOf(peerOf(conversation))?.displayName ?? 'Диалог'
    },
    roleOf,
    isAdmin,
    adminConversation(id) {
      const conversation = conversationOf(id)
      if (!conversation || !isAdmin(conversation)) throw new Error('not_admin')
      return conversation
    },
    topicGate(conversationId, topicId) {
      const conversation = conversationOf(conversationId)
      if (!conversation) throw new Error('no_access')
      if (!topicId) return
      const topic = conversation.topics?.find(({ id }) => id === topicId)
      if (!topic) throw new Error('topic_foreign')
      if (topic.closed && !isAdmin(conversation)) throw new Error('topic_closed')
    },

    viewOf,
    writerOf({ senderId, imported }) {
      const id = imported ? imported.as : senderId
      return {
        mine: id === ME,
        name: contactName(id) ?? personOf(id)?.displayName ?? imported?.author ?? undefined,
      }
    },
    commentCounts,
    listComments: async () => [],
    postExists: messageId => messages.find(messageId) !== undefined,
    postBody(messageId) {
      const post = messages.find(messageId)
      return post && !post.deleted && !post.sticker && !post.system && !post.poll ? post.body : undefined
    },

    add,
    publish(conversationId, body, photos, credit = null) {
      announce(myLaterMessage({ conversationId, body, suggestedName: credit, ...photosOf(photos) }))
    },
    deliver({ conversationId, body, photos, replyToId, replyQuote, topicId }) {
      const quote = quoteOf(messages, replyToId, replyQuote)
      announce(
        myLaterMessage({ conversationId, body, replyToId, replyQuote: quote, topicId, ...photosOf(photos) }),
      )
    },
    deliverFromBot(message) {
      if (message.senderId !== ME) markAllRead(messages, message.conversationId, 'mine')
      announce(message)
    },
    change({ id, body, editedAt = null, replyMarkup = null }) {
      messageChanged.emit({ id, body, editedAt, deleted: false, replyMarkup })
    },

    timers,
  }
}
