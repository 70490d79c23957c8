import type { UiDictionary } from '@/i18n/dictionary'
import type { Formatter } from '@/i18n/format'
import { createEmitter } from '@/lib/emitter'
import { accountScope, onAccountLeft } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import type { MessageChange, MessagePatch } from '@/lib/messenger/areas/messages'
import type { PollUpdate } from '@/lib/messenger/areas/polls'
import { type ChatEntry, writeChat } from '@/lib/messenger/cache/chats'
import { readConversations } from '@/lib/messenger/cache/lists'
import { withoutExpired, withoutMessages } from '@/lib/messenger/chat-merge'
import { chatKey, readChatKey } from '@/lib/messenger/ids'
import { markReadUpTo } from '@/lib/messenger/message-list'
import { laterOf } from '@/lib/messenger/message-order'
import { CHAT_CACHE, OPEN, remember } from '@/lib/messenger/open-chats'
import type { MessageView } from '@/lib/messenger/records/message'
import { serverClock, serverNow } from '@/lib/server-time'
import { createStore } from '@/lib/store'
import { later } from '@/lib/timers'
import { readKept } from './kept'
import type { ChatSession } from './session'

const LONGEST_TIMER_MS = 2_000_000_000

type Messages = readonly MessageView[]
type Change = (shown: Messages, hasOlder: boolean, hasNewer: boolean) => Messages

type RoomState = Pick<
  ChatSession,
  | 'conversation'
  | 'loading'
  | 'failed'
  | 'typing'
  | 'hasOlder'
  | 'loadingOlder'
  | 'olderFailed'
  | 'hasNewer'
  | 'arrivedBelow'
  | 'entryReadAt'
> & {
  messages: Messages
  /** The messenger that knows no such chat. */
  missingFor: MessengerApi | null
}

/** What the hook was given last. */
export type Around = {
  api: MessengerApi
  /** The signed-in person. */
  me: string | null
  focusId: string | null
  /** The messages need no longer stand around that one. */
  leaveFocus(): void
  /** A group's topics are shown and read as one chat. */
  topicsAsOne?: boolean
  text: UiDictionary
  format: Formatter
  markReadLocally(chatId: string): void
  /** When the other one of a direct chat was there. */
  tellSeen(chatId: string, seenAt: string | null): void
}

/** A server may tell how far the others have read, but not which messages: older pages come without it. */
function withReads(now: RoomState, change: Partial<RoomState>, heardRead: string | null): Partial<RoomState> {
  if (!change.messages && !change.conversation) return change
  const { messages, conversation } = { ...now, ...change }
  const readAt = laterOf(conversation?.peerReadAt ?? null, heardRead)
  return { ...change, messages: readAt ? markReadUpTo(messages, readAt) : messages }
}

type Place = Pick<Room, 'key' | 'chatId' | 'topic' | 'around'>

const open = new Set<Room>()

function keepEntry({ key, chatId, topic, around }: Place, entry: ChatEntry) {
  remember(key, entry)
  if (around.api.mode === 'online' && topic === undefined) writeChat(chatId, entry)
}

/** The state of one open chat, and its copy for the next time it is opened. */
export function createRoom(chatId: string, topic: string | null | undefined, around: Around) {
  const key = chatKey(chatId, topic)
  const kept = around.focusId ? null : readKept(chatId, topic)
  const inList = () => readConversations()?.find(({ id }) => id === chatId) ?? null
  const state = createStore<RoomState>({
    messages: kept?.messages ?? [],
    conversation: kept?.entry?.conversation ?? inList(),
    loading: !kept?.entry,
    failed: false,
    typing: [],
    hasOlder: true,
    loadingOlder: false,
    olderFailed: false,
    hasNewer: around.focusId !== null,
    arrivedBelow: 0,
    missingFor: null,
  })

  /** Message id → its topic, also of those that are no longer loaded. */
  const topics = new Map<string, string>()

  const room = {
    chatId,
    topic,
    key,
    /** The `chatKey` of what is written here. Shown as a whole, a group has all topics: an answer goes to that of the message. */
    placeFor(replyToId: string | null): string {
      const answered = state.get().conversation?.topicsOn && topics.get(replyToId ?? '')
      return answered ? chatKey(chatId, answered) : key
    },
    topicFor: (replyToId: string | null) => readChatKey(room.placeFor(replyToId)).topicId ?? null,
    around,
    state,
    now: state.get,
    /** Something was there to be shown from the start. */
    seeded: Boolean(kept?.messages.length),
    /** The conversation is only what the list knows of it: not whether it has topics. */
    isSketch: !kept?.entry?.conversation,
    /** Up to then nothing is missing from the list. Messages that come by themselves don't move it. */
    complete: kept?.complete ?? null,
    /** Edits and deletions up to then have been taken in. */
    changedUpTo: kept?.entry?.changedUpTo ?? null,
    /** Messages that have left the list are still quoted in it: the earliest one's time. */
    quotedFrom: null as string | null,
    /** Another number: the list was begun anew, and what was asked for before doesn't join on. */
    stretch: 0,
    /** Messages that others have written since, further down than the list reaches. */
    below: new Set<string>(),
    /** When I last reacted here, by the message: what is heard of it then is only the echo. */
    reactedAt: new Map<string, number>(),
    /** When the last of those ended that were taken out as over. Later than now: the time was wrong. */
    endedAt: 0,
    /** Taken away here. The server may still have told of them before it knew. */
    gone: new Set<string>(),
    /** How far the others have read since the conversation was asked for. */
    heardRead: null as string | null,
    /** What became of messages, also of those that aren't shown. */
    changed: createEmitter<readonly (MessageChange | MessagePatch)[]>(),
    /** What is heard of polls. */
    polled: createEmitter<PollUpdate>(),
    /** No other screen or tab lies over it. */
    inFront: false,

    set(given: Partial<RoomState>) {
      const now = state.get()
      const change = withReads(now, given, room.heardRead)
      if (change.messages) change.messages = withoutMessages(change.messages, room.gone)
      const names = Object.keys(change) as (keyof RoomState)[]
      if (names.some(name => change[name] !== now[name])) state.set({ ...now, ...change })
    },
    change(next: Change) {
      const { messages, hasOlder, hasNewer } = state.get()
      room.set({ messages: next(messages, hasOlder, hasNewer) })
    },

    endExpired() {
      const now = serverNow()
      room.endedAt = Math.max(room.endedAt, ...ends().filter(end => end <= now))
      room.change(shown => withoutExpired(shown, now))
    },

    isOpen: () => open.has(room),
    open(): () => void {
      open.add(room)
      let kept = state.get()
      noteTopics()
      const follow = () => {
        const { messages, conversation } = state.get()
        if (messages !== kept.messages) {
          armExpiry()
          noteTopics()
        }
        if (messages !== kept.messages || conversation !== kept.conversation) keep()
        kept = state.get()
      }
      const stops = [
        state.subscribe(follow),
        // Not a word of theirs may reach the next account's storage or server.
        onAccountLeft(() => state.set({ ...state.get(), messages: [], conversation: null, typing: [] })),
        serverClock.subscribe(armExpiry),
        () => stopExpiry(),
      ]
      armExpiry()
      return () => {
        for (const stop of stops) stop()
        open.delete(room)
      }
    },
    show(): () => void {
      room.inFront = true
      OPEN.set(chatId, (OPEN.get(chatId) ?? 0) + 1)
      return () => {
        room.inFront = false
        const others = (OPEN.get(chatId) ?? 1) - 1
        if (others) OPEN.set(chatId, others)
        else OPEN.delete(chatId)
      }
    },
  }

  function keep() {
    const { messages, hasNewer } = state.get()
    const conversation = room.isSketch ? null : state.get().conversation
    if (hasNewer || !(messages.length || conversation) || !accountScope(room.around.api)()) return
    const { complete, changedUpTo } = room
    keepEntry(room, { messages, conversation, complete, changedUpTo })
  }

  function noteTopics() {
    if (topic !== undefined) return
    for (const { id, topicId } of state.get().messages) if (topicId) topics.set(id, topicId)
  }

  const ends = () => state.get().messages.flatMap(({ expiresAt }) => Date.parse(expiresAt ?? '') || [])

  let stopExpiry = () => {}
  function armExpiry() {
    stopExpiry()
    const next = Math.min(...ends())
    if (next === Number.POSITIVE_INFINITY) return
    const wait = Math.max(0, next - serverNow()) + 50
    stopExpiry = later(Math.min(wait, LONGEST_TIMER_MS), () => {
      room.endExpired()
      armExpiry()
    })
  }

  return room
}

export type Room = ReturnType<typeof createRoom>

/**
 * Changes single messages wherever they stand by now. The screen may have been left and opened again since, and the
 * newest messages are kept while somebody reads old ones.
 */
export function changeEverywhere(room: Place, next: Change) {
  const rooms = [...open].filter(({ key }) => key === room.key)
  for (const each of rooms) each.change(next)
  // Whoever shows the newest keeps them.
  const entry = rooms.every(each => each.now().hasNewer) && CHAT_CACHE.get(room.key)
  if (!entry) return
  const messages = next(entry.messages, true, false)
  if (messages !== entry.messages) keepEntry(room, { ...entry, messages })
}

const has = (room: Room, messageId: string) => room.now().messages.some(({ id }) => id === messageId)

/** An answer may have been written where the group is shown as a whole, and not in its topic. */
const isSentIn = (room: Room, chatKey: string, draftId: string) => room.key === chatKey || has(room, draftId)

/** Whether what became of the draft stands in a list that somebody has before them. */
export const isShown = (chatKey: string, draftId: string, messageId: string) =>
  [...open].some(room => isSentIn(room, chatKey, draftId) && has(room, messageId))

/**
 * Changes a message that is being sent wherever it is shown by now: the screen may have been left and opened again
 * since.
 */
export function changeSent(chatKey: string, draftId: string, next: Change) {
  for (const room of open) if (isSentIn(room, chatKey, draftId) && !room.now().hasNewer) room.change(next)
  const entry = CHAT_CACHE.get(chatKey)
  if (entry?.messages.some(({ id }) => id === draftId))
    CHAT_CACHE.set(chatKey, { ...entry, messages: next(entry.messages, true, false) })
}
