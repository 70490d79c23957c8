/*
 * Answers the messenger's calls for one person out of a shared world, so that people connected to
 * the same world see what the others do. Reads filter the stored messages and turn them into views
 * for this person. Changes to chats and messages go through the world, which is also told of new
 * places, read marks and reactions so that other pages can hear of them. The result covers only a
 * part of the API, and the caller lays it over defaults for the rest.
 */
import type { AccountApi } from '@/lib/messenger/areas/account'
import type { ConversationsApi } from '@/lib/messenger/areas/conversations'
import type { MessageHit, MessagesApi } from '@/lib/messenger/areas/messages'
import type { PeopleApi } from '@/lib/messenger/areas/people'
import { newUuid } from '@/lib/messenger/ids'
import { pageOf, type StoredMessage, type World } from './world'

/** What the server does for one person. */
export function operationsFor(world: World, me: string) {
  const { chatOf, messageOf, viewOf, rowOf, now } = world

  // Three cases for the topic: undefined takes the whole chat, null only messages outside any
  // topic, and an id only that topic.
  const shown = (chatId: string, topic?: string | null) =>
    chatOf(chatId, me).messages.filter(
      ({ deleted, topicId = null }) => !deleted && (topic === undefined || topicId === topic),
    )

  // The flags belong to this member's place in the chat, and fields not given stay as they are.
  // The person goes along in the change because only that person's pages may hear it.
  function place(chatId: string, fields: { pinned?: boolean; archived?: boolean; muted?: boolean }) {
    Object.assign(chatOf(chatId, me).place, fields)
    world.tell({ kind: 'place', chatId, person: me })
  }

  // Guards editing and deleting. Reactions look the message up directly, since people react to
  // messages of others.
  function own(messageId: string): StoredMessage {
    const message = messageOf(messageId)
    if (message.senderId !== me) throw Object.assign(new Error('not_yours'), { code: 'P0001' })
    return message
  }

  // The client id becomes the message id, so a repeat after a lost answer finds the stored message
  // and adds none: "client-1" sent twice is one message. Without a client id each call stores a
  // new one.
  function send(chatId: string, clientId: string | null, fields: Partial<StoredMessage>) {
    const { messages } = chatOf(chatId, me)
    const known = clientId && messages.find(({ id }) => id === clientId)
    if (known) return viewOf(known, me)
    // One time serves for both fields: listChanges takes a message whose two times are equal as
    // never changed.
    const createdAt = now()
    const message: StoredMessage = {
      id: clientId ?? newUuid(),
      chatId,
      body: '',
      senderId: me,
      createdAt,
      changedAt: createdAt,
      deleted: false,
      reactions: [],
      ...fields,
    }
    world.add(message)
    return viewOf(message, me)
  }

  const { names, notes } = world.notebookOf(me)

  return {
    async listConversations() {
      const rows = [...world.chats.values()]
        .filter(({ members }) => members.has(me))
        .map(chat => rowOf(chat, me))
      return rows.sort((a, b) => Number(b.pinned) - Number(a.pinned) || (a.updatedAt < b.updatedAt ? 1 : -1))
    },
    async getConversation(chatId) {
      // Somebody outside the chat gets the same null as for a chat that doesn't exist.
      const chat = world.chats.get(chatId)
      return chat?.members.has(me) ? rowOf(chat, me) : null
    },
    async setMuted(chatId, muted) {
      place(chatId, { muted })
      return muted
    },
    archiveConversation: async (chatId, archived) => place(chatId, { archived }),
    pinConversation: async (chatId, pinned) => place(chatId, { pinned }),
    myReadAt: async chatId => chatOf(chatId, me).place.readAt || null,
    async markRead(chatId) {
      const readAt = now()
      chatOf(chatId, me).place.readAt = readAt
      world.tell({ kind: 'read', chatId, person: me, readAt })
    },

    listMessages: async (chatId, query = {}) =>
      pageOf(shown(chatId, query.topic), query).map(message => viewOf(message, me)),
    async firstMessageFrom(chatId, time, topic) {
      // Takes the first match in stored order, which is the earliest only while the messages lie
      // in order of time.
      const first = shown(chatId, topic).find(({ createdAt }) => Date.parse(createdAt) >= Date.parse(time))
      return first ? { id: first.id, createdAt: first.createdAt } : null
    },
    async searchMessages(query): Promise<MessageHit[]> {
      const mine = [...world.chats.values()].filter(({ members }) => members.has(me))
      const found = mine.flatMap(({ id }) => shown(id).filter(({ body }) => body.includes(query)))
      return found.map(message => {
        const { id, body, createdAt, mine, senderName } = viewOf(message, me)
        const { title, initials, avatarColor, kind } = rowOf(world.chats.get(message.chatId)!, me)
        const chat = {
          conversationId: message.chatId,
          conversationTitle: title,
          initials,
          color: avatarColor,
        }
        return { id, body, createdAt, mine, authorName: senderName, kind, ...chat }
      })
    },
    // Answers in the order of the chat, not of the ids; deleted or unknown ones are left out
    // without an error.
    messagesByIds: async (chatId, ids) =>
      shown(chatId)
        .filter(({ id }) => ids.includes(id))
        .map(message => viewOf(message, me)),
    // Reads the stored messages and not shown(), because a page must also learn what was deleted.
    // A change at exactly "since" is left out, a message created at exactly "oldest" is included.
    listChanges: async (chatId, since, oldest) =>
      chatOf(chatId, me)
        .messages.filter(
          ({ createdAt, changedAt }) => createdAt >= oldest && changedAt > since && changedAt !== createdAt,
        )
        .slice(-200)
        .map(({ id, body, editedAt = null, deleted }) => ({ id, body, editedAt, deleted })),
    sendMessage: async (
      chatId,
      body,
      replyToId = null,
      topicId = null,
      replyQuote = null,
      effect = null,
      clientId = null,
      stickers = undefined,
    ) => send(chatId, clientId, { body, replyToId, topicId, replyQuote, effect, stickers }),
    sendSticker: async (chatId, body, replyToId = null, topicId = null, clientId = null) =>
      send(chatId, clientId, { body, replyToId, topicId, sticker: true }),
    async editMessage(messageId, body) {
      world.change(own(messageId), { body, editedAt: now() })
    },
    async deleteMessage(messageId) {
      // The entry stays, marked and without its text, so that listChanges can still report it.
      world.change(own(messageId), { deleted: true, body: '' })
    },
    async toggleReaction(messageId, emoji, on, sticker = null) {
      const message = messageOf(messageId)
      const { chatId, reactions } = message
      // A sticker, where there is one, identifies the reaction instead of its emoji. The same
      // emoji with and without a sticker are thus two reactions.
      const place = reactions.findIndex(
        each => each.userId === me && (each.sticker || each.emoji) === (sticker || emoji),
      )
      // Compares "on" with whether the reaction is there. If it is already as wanted, nothing
      // changes and nobody is told, so a repeated call adds no second one.
      if (on === place >= 0) return
      if (on) reactions.push({ userId: me, emoji, sticker })
      else reactions.splice(place, 1)
      world.tell({ kind: 'reaction', chatId, reaction: { messageId, emoji, sticker, userId: me, added: on } })
    },

    touchPresence: () => void world.seen.set(me, now()),
    getPeople: async ids => ids.flatMap(id => world.personOf(id) ?? []),
    // Hands out a copy, so a page that alters its answer doesn't alter the notebook.
    contactNames: async () => ({ ...names }),
    async setContactName(userId, name) {
      names[userId] = name
    },
    personNotes: async () => ({ ...notes }),
    async setPersonNote(userId, note) {
      notes[userId] = note
    },
  } satisfies Partial<ConversationsApi & MessagesApi & PeopleApi & AccountApi>
}
