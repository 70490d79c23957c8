/*
 * Keeps a chat backend in memory: people, chats with their members and messages, and notebooks, in
 * maps that the functions of one createWorld call share. A message is stored once, without a
 * viewer; viewOf and rowOf work out what a given person sees of it. add and change alter the
 * stored messages first and then report a Change through tell. pageOf stands apart and cuts one
 * page of history out of an ordered list.
 */
import type { HistoryQuery, MessagePatch, ReactionEvent } from '@/lib/messenger/areas/messages'
import { applyReaction } from '@/lib/messenger/message-list'
import { compareMessages, wholeTimes } from '@/lib/messenger/message-order'
import type { ConversationKind, ConversationRow } from '@/lib/messenger/records/conversation'
import type { MessageView, Reaction } from '@/lib/messenger/records/message'
import type { Person } from '@/lib/messenger/records/person'

/**
 * The omitted fields depend on who is looking, so viewOf adds them for each person. Reactions are
 * kept one per user and emoji here and grouped only there.
 */
export type StoredMessage = Omit<MessageView, 'mine' | 'status' | 'reactions'> & {
  chatId: string
  /**
   * A deleted message stays in its chat's list under this flag; rowOf leaves it out of the preview
   * and the unread count.
   */
  deleted: boolean
  /** When it was last edited or deleted. */
  changedAt: string
  reactions: { userId: string; emoji: string; sticker: string | null }[]
}

/** How one member has arranged the chat. */
type Place = { readAt: string; pinned: boolean; archived: boolean; muted: boolean }

export type StoredChat = {
  id: string
  kind: ConversationKind
  title: string
  /** Since when it exists. */
  since: string
  members: Map<string, Place>
  /** In the contract's order, deleted ones included. */
  messages: StoredMessage[]
}

/** A person's own names for others, and their notes about them. */
type Notebook = { names: Record<string, string>; notes: Record<string, string> }

/**
 * A 'place' change names only the person, not the new values, so whoever receives it has to look
 * them up.
 */
export type Change = { chatId: string } & (
  | { kind: 'message'; message: StoredMessage }
  | { kind: 'patch'; patch: MessagePatch; createdAt: string }
  | { kind: 'reaction'; reaction: ReactionEvent }
  | { kind: 'read'; person: string; readAt: string }
  | { kind: 'place'; person: string }
)

const COLOR = '#1B6EF3'
const FIRST_PAGE = 60
const PAGE = 100
const AROUND = 150

/**
 * The first field given wins, in the order after, before, around. Both times are exclusive, so the
 * message at the boundary is not repeated. An `around` whose id is not in the list falls through
 * to the newest page.
 */
export function pageOf(list: StoredMessage[], { after, before, around }: HistoryQuery): StoredMessage[] {
  if (after) {
    const later = list.filter(({ createdAt }) => createdAt > after)
    return wholeTimes(later, 0, PAGE)
  }
  if (before) {
    const older = list.filter(({ createdAt }) => createdAt < before)
    return wholeTimes(older, older.length - PAGE, older.length)
  }
  const target = around ? list.findIndex(({ id }) => id === around) : -1
  // A target at index 200 gives the bounds 51 and 351: the end is exclusive, like list.length
  // below. Near the edges the bounds can lie outside the list.
  if (target >= 0) return wholeTimes(list, target - AROUND + 1, target + AROUND + 1)
  return wholeTimes(list, list.length - FIRST_PAGE, list.length)
}

/** What the server knows, and how each person sees it. Its times are those of the backend: to the microsecond. */
export function createWorld(tell: (change: Change) => void) {
  const people = new Map<string, string>()
  /** When each was last there. */
  const seen = new Map<string, string>()
  const chats = new Map<string, StoredChat>()
  const notebooks = new Map<string, Notebook>()
  let lastMicros = 0

  function now(): string {
    // Two calls within one millisecond would get the same time, so the later one takes the last
    // value plus one: 5000, then 5001. Times are therefore strictly increasing within one world.
    lastMicros = Math.max(Date.now() * 1000, lastMicros + 1)
    const ms = new Date(Math.floor(lastMicros / 1000)).toISOString().slice(0, -1)
    // The padding keeps the width fixed (7 becomes 007), so that comparing two of these strings as
    // text also compares their times.
    return `${ms}${String(lastMicros % 1000).padStart(3, '0')}+00:00`
  }

  // An unknown chat and one without this person fail with the same error. The result is a shallow
  // copy: its messages, members and place are the stored objects, but assigning another field
  // leaves the stored chat as it was.
  function chatOf(chatId: string, person: string): StoredChat & { place: Place } {
    const chat = chats.get(chatId)
    const place = chat?.members.get(person)
    if (!chat || !place) throw Object.assign(new Error('no_access'), { code: 'P0001' })
    return { ...chat, place }
  }

  // Stores the empty notebook on first use, so what a caller writes into the result is kept.
  function notebookOf(person: string): Notebook {
    const notebook = notebooks.get(person) ?? { names: {}, notes: {} }
    notebooks.set(person, notebook)
    return notebook
  }

  // Searches every chat, finds deleted messages too, and returns the stored object itself, which
  // change can then alter.
  function messageOf(messageId: string): StoredMessage {
    for (const { messages } of chats.values()) {
      const found = messages.find(({ id }) => id === messageId)
      if (found) return found
    }
    throw Object.assign(new Error('no_subject'), { code: 'P0001' })
  }

  // The chat must exist. The message goes behind the last one that sorts before it; if there is
  // none, the index -1 puts it at the front. Listeners get a clone, which later changes to the
  // stored message do not reach.
  function add(message: StoredMessage) {
    const { messages } = chats.get(message.chatId)!
    const place = messages.findLastIndex(other => compareMessages(other, message) < 0)
    messages.splice(place + 1, 0, message)
    tell({ kind: 'message', chatId: message.chatId, message: structuredClone(message) })
  }

  // changedAt comes last and so overrides one in `fields`. The patch carries only the body, the
  // edit time and the deletion; other fields change in the store without being part of it.
  function change(message: StoredMessage, fields: Partial<StoredMessage>) {
    Object.assign(message, fields, { changedAt: now() })
    const { id, body, editedAt = null, deleted, chatId, createdAt } = message
    tell({ kind: 'patch', chatId, createdAt, patch: { id, body, editedAt, deleted } })
  }

  function viewOf(
    { chatId, deleted, changedAt, reactions, ...message }: StoredMessage,
    person: string,
  ): MessageView {
    const mine = message.senderId === person
    const others = [...(chats.get(chatId)?.members ?? [])].filter(([id]) => id !== message.senderId)
    // One reader other than the sender is enough, also in a group. Reading at exactly the
    // message's time counts.
    const read = others.some(([, { readAt }]) => readAt >= message.createdAt)
    // Starts from undefined, so a message without reactions gets no `reactions` field.
    const groups = reactions.reduce<Reaction[] | undefined>(
      (all, reaction) => applyReaction(all, reaction, true, reaction.userId === person),
      undefined,
    )
    return structuredClone({
      ...message,
      senderName: people.get(message.senderId),
      ...(!mine && { senderColor: COLOR, senderNameColor: null, senderAvatarUrl: undefined }),
      mine,
      ...(mine && { status: read ? 'read' : 'sent' }),
      ...(groups && { reactions: groups }),
    })
  }

  // The person must be a member. readAt is split off because it serves only the unread count and
  // is not part of the row.
  function rowOf(chat: StoredChat, person: string): ConversationRow {
    const { readAt, ...place } = chat.members.get(person)!
    const shown = chat.messages.filter(({ deleted }) => !deleted)
    const last = shown.at(-1)
    // A dm whose only member is this person has no peer: it becomes the self chat and keeps its
    // own title.
    const peerId = chat.kind === 'dm' ? [...chat.members.keys()].find(id => id !== person) : undefined
    const title = (peerId && people.get(peerId)) || chat.title
    const mine = last?.senderId === person
    return {
      id: chat.id,
      kind: chat.kind,
      title,
      initials: title.slice(0, 1),
      avatarColor: COLOR,
      preview: last?.body ?? '',
      previewType: last?.sticker ? 'sticker' : (last?.attachment?.kind ?? 'text'),
      previewMine: mine,
      ...(last && mine && { previewRead: viewOf(last, person).status === 'read' }),
      ...(last &&
        !mine &&
        chat.kind === 'group' && { previewAuthor: people.get(last.senderId)?.split(' ')[0] }),
      unread: shown.filter(({ senderId, createdAt }) => senderId !== person && createdAt > readAt).length,
      updatedAt: last?.createdAt ?? chat.since,
      membersCount: chat.members.size,
      ...(chat.kind === 'dm' && { selfChat: !peerId }),
      ...(peerId && { peerId, peerLastSeenAt: seen.get(peerId) ?? null }),
      ...place,
    }
  }

  function personOf(id: string): Person | null {
    const displayName = people.get(id)
    if (displayName === undefined) return null
    return { id, velmoId: id, displayName, avatarColor: COLOR, lastSeenAt: seen.get(id) ?? null }
  }

  // The maps go out as they are, and writing to them directly reports nothing; `tell` is included
  // for changes that add and change do not announce.
  return {
    people,
    seen,
    personOf,
    chats,
    now,
    tell,
    chatOf,
    notebookOf,
    messageOf,
    add,
    change,
    viewOf,
    rowOf,
  }
}

export type World = ReturnType<typeof createWorld>
