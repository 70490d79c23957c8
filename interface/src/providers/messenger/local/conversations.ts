/*
 * Builds the chat list and the details of a chat from the demo state, and changes that state:
 * pins, archive, read marks, new and removed chats. Rows aren't stored but worked out on each call
 * from the conversation and its messages, so a message that is deleted or runs out changes the
 * preview by itself. Most changes go through change or append, which save at once; remove doesn't,
 * and leaves that to its callers. Times are compared as ISO strings, whose text order is their
 * time order.
 */
import { initialsOf } from '@/lib/media-kinds/people'
import type { ConversationsApi } from '@/lib/messenger/areas/conversations'
import { uniqueNow } from '@/lib/messenger/clock'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import { colorForId } from '@/theme/tokens'
import { markAllRead } from './core/message-book'
import { type DemoConversation, ME, type StoredMessage } from './core/records'
import { lastSeenOf } from './core/seed'
import { type DemoServices, isoOf, isUnexpired } from './core/services'

const MOST_PINS = 5

/**
 * Used when a conversation has no decoration set; null is a choice of its own and stays null.
 */
const NO_DECORATION = { dm: undefined, group: 'teal', channel: 'velmo' }

/**
 * The first match wins: a system message with a photo is still "system". An album goes by its
 * first item.
 */
const previewTypeOf = ({ system, sticker, attachment, attachments }: StoredMessage) =>
  system ? 'system' : sticker ? 'sticker' : ((attachment ?? attachments?.[0])?.kind ?? 'text')

/** The last of my own or read messages tells how far I have read. */
function readPositionOf({ readAt }: DemoConversation, messages: readonly StoredMessage[]): string {
  const last = messages.findLast(({ senderId, read }) => senderId === ME || read)
  return last && last.createdAt > readAt ? last.createdAt : readAt
}

export function conversations(services: DemoServices) {
  const { state, messages, galleries, persist, conversationOf, personOf, peerOf, roleOf, isAdmin } = services

  function previewOf(conversation: DemoConversation, last: StoredMessage | undefined) {
    if (!last) {
      // A direct chat without a message is hidden, and must not be when all of them have run out.
      const ranOut = messages.of(conversation.id).some(({ deleted, expiresAt }) => !deleted && expiresAt)
      const previewType = ranOut ? 'gone' : 'text'
      return { preview: '', previewType, previewMine: false, updatedAt: conversation.updatedAt }
    }
    const { mine, name } = services.writerOf(last)
    // Only in a group does one need to be told who wrote, and only for others; the row shows the
    // first word of the name.
    const author = conversation.kind === 'group' && !mine ? name : undefined
    return {
      preview: last.body,
      previewType: previewTypeOf(last),
      previewAuthor: author?.split(' ')[0],
      previewMine: mine,
      previewRead: mine ? last.read : undefined,
      updatedAt: last.imported ? conversation.updatedAt : last.createdAt,
    }
  }

  // My own chat has no peer: the peer fields stay empty and the colour comes from the
  // conversation's id.
  function peerFields(conversation: DemoConversation) {
    const peerId = conversation.kind === 'dm' ? peerOf(conversation) : undefined
    const peer = personOf(peerId)
    return {
      avatarColor: peer?.avatarColor ?? colorForId(conversation.id),
      peerId,
      peerKivId: peer?.velmoId,
      peerLastSeenAt: peer ? lastSeenOf(peer.id) : null,
      peerIsBot: peer?.isBot || undefined,
      avatarUrl: peerId ? (peer?.avatarUrl ?? galleries.mainOf(peerId)) : undefined,
    }
  }

  function conversationRowOf(conversation: DemoConversation): ConversationRow {
    const { id, kind } = conversation
    const all = messages.of(id)
    const isShown = (message: StoredMessage) => !message.deleted && isUnexpired(message)
    // An imported message is shown only when there is no other. Otherwise old history, brought in
    // later, could take the place of what was written here; for the same reason it doesn't set the
    // row's time.
    const last = all.findLast(message => !message.imported && isShown(message)) ?? all.findLast(isShown)
    const unread = all.reduce((count, { senderId, read }) => count + (senderId !== ME && !read ? 1 : 0), 0)
    const title = services.titleOf(conversation)
    // A chat marked unread by hand shows 1, but the mark adds nothing to real unread messages:
    // three stay three.
    const row = {
      id,
      kind,
      title,
      initials: initialsOf(title),
      muted: conversation.muted ?? false,
      unread: Math.max(unread, conversation.unreadMark ? 1 : 0),
      membersCount: conversation.memberIds.length,
      pinned: !!conversation.pinnedAt,
      archived: !!conversation.archivedAt,
      myReadAt: readPositionOf(conversation, all),
      ...previewOf(conversation, last),
    }
    if (kind === 'dm') return { ...row, ...peerFields(conversation) }
    return {
      ...row,
      avatarColor: colorForId(id),
      avatarUrl: conversation.avatarUrl ?? galleries.mainOf(id),
      decoration: conversation.decoration === undefined ? NO_DECORATION[kind] : conversation.decoration,
    }
  }

  const canPost = (conversation: DemoConversation) => conversation.kind !== 'channel' || isAdmin(conversation)

  function append(id: string, now: number, fields: Pick<DemoConversation, 'kind' | 'title' | 'memberIds'>) {
    state.conversations.push({ id, ...fields, updatedAt: isoOf(now), readAt: isoOf(now) })
    persist()
    return id
  }

  // Leaves the messages where they are and doesn't save.
  function remove(id: string) {
    state.conversations = state.conversations.filter(conversation => conversation.id !== id)
  }

  // An unknown id is passed over in silence, without saving.
  function change(id: string, fields: (conversation: DemoConversation) => Partial<DemoConversation>) {
    const conversation = conversationOf(id)
    if (!conversation) return
    Object.assign(conversation, fields(conversation))
    persist()
  }

  const directChats = () => state.conversations.filter(({ kind }) => kind === 'dm')

  // Found by having no peer, and made when first asked for.
  async function savedChat() {
    const own = directChats().find(chat => !peerOf(chat))
    if (own) return own.id
    const now = uniqueNow()
    return append(`c-saved-${now}`, now, { kind: 'dm', title: null, memberIds: [ME] })
  }

  return {
    starMarks: async () => [],
    verifiedConversations: async () => [],
    async listConversations() {
      // The pin time travels beside the row, which itself only tells whether the chat is pinned.
      const rows = state.conversations.map(conversation => ({
        pinnedAt: conversation.pinnedAt ?? '',
        row: { ...conversationRowOf(conversation), canPost: canPost(conversation) },
      }))
      // An empty string is less than any time, so chats without a pin come after all pinned ones.
      // Pins of 11:00 and 10:00 stand in that order, whatever their last messages; the rest are
      // sorted by updatedAt.
      const newestFirst = (a: string, b: string) => (a < b ? 1 : a > b ? -1 : 0)
      return rows
        .sort((a, b) => newestFirst(a.pinnedAt, b.pinnedAt) || newestFirst(a.row.updatedAt, b.row.updatedAt))
        .map(({ row }) => row)
    },
    // The listener gets no arguments; it has to ask for the rows again.
    watchConversations: listener => services.listChanged.on(() => listener()),
    watchMembers: (_conversationId, listener) => services.listChanged.on(() => listener()),
    async getConversation(id) {
      const conversation = conversationOf(id)
      if (!conversation) return null
      const row = conversationRowOf(conversation)
      const { kind, memberIds } = conversation
      if (kind === 'dm') return row
      // The defaults for fields that older or plain conversations lack: a channel is public unless
      // it says otherwise, a group is not. The owner is counted among the admins.
      const common = {
        ...row,
        handle: conversation.handle,
        description: conversation.description ?? '',
        adminsCount: memberIds.filter(member => roleOf(conversation, member) !== 'member').length,
        isPublic: conversation.isPublic ?? kind === 'channel',
        adult: conversation.adult ?? false,
        commentsOff: conversation.commentsOff ?? false,
        inFeed: conversation.inFeed ?? true,
        canPost: canPost(conversation),
        canManage: isAdmin(conversation),
        myRole: memberIds.includes(ME) ? roleOf(conversation, ME) : undefined,
      }
      if (kind === 'group') return { ...common, topicsOn: conversation.topicsOn ?? false }
      return {
        ...common,
        suggestionsOn: conversation.suggestionsOn ?? false,
        language: conversation.language ?? null,
      }
    },
    async setMuted(id, muted) {
      change(id, () => ({ muted }))
      return muted
    },
    async archiveConversation(id, archived) {
      // An archived chat can't stay pinned, or it would use up one of the five places unseen.
      change(id, () => (archived ? { archivedAt: isoOf(uniqueNow()), pinnedAt: null } : { archivedAt: null }))
    },
    async pinConversation(id, pinned) {
      // Without this chat itself, so pinning it again is possible even when five are pinned, and
      // moves it to the top.
      const others = state.conversations.filter(other => other.id !== id && other.pinnedAt)
      if (pinned && conversationOf(id) && others.length >= MOST_PINS) throw new Error('too_many_pins')
      change(id, () => ({ pinnedAt: pinned ? isoOf(uniqueNow()) : null }))
    },
    async markUnread(id) {
      change(id, () => ({ unreadMark: true }))
    },
    async myReadAt(id) {
      const conversation = conversationOf(id)
      return conversation ? readPositionOf(conversation, messages.of(id)) : null
    },
    async markRead(id) {
      const conversation = conversationOf(id)
      if (!conversation) return
      const marked = conversation.unreadMark
      conversation.unreadMark = false
      // markAllRead must stand first: after a true mark, || would skip it and the messages would
      // stay unread. When neither had anything to change, nothing is saved and watchers hear
      // nothing.
      if (markAllRead(messages, id, 'theirs') || marked) persist()
    },
    async openDm(userId) {
      if (userId === ME) return savedChat()
      // Looks only at chats still in the list. After one was hidden, a new chat is made, and the
      // time in its id keeps it apart from the messages of the old one.
      const known = directChats().find(({ memberIds }) => memberIds.includes(userId))
      if (known) return known.id
      const now = uniqueNow()
      return append(`c-${userId}-${now}`, now, { kind: 'dm', title: null, memberIds: [ME, userId] })
    },
    savedChat,
    chatOpen: async () => {},
    chatClosed: async () => {},
    async createGroup(title, memberIds) {
      const now = uniqueNow()
      const id = append(`g-${now}`, now, { kind: 'group', title, memberIds: [ME, ...memberIds] })
      // Everybody asked for is taken in, so there is nobody to report.
      return { id, skipped: [] }
    },
    async hideConversation(id) {
      remove(id)
      persist()
    },
    // Unlike hiding, this removes the messages as well; it saves once, after both.
    async deleteConversation(id) {
      remove(id)
      messages.removeChat(id)
      persist()
    },
  } satisfies ConversationsApi
}
