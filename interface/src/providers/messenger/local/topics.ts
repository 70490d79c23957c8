/*
 * Manages the topics stored on a group and builds their list from its messages. Last message,
 * writer and count are not stored: `topicOf` works them out for each listing. Changes call
 * `takeOthers` first, then find the topic or chat, check the person's rights, alter the stored
 * object in place and persist it.
 */
import { isVideoNote } from '@/lib/media-kinds/media-kinds'
import type { Topic, TopicsApi } from '@/lib/messenger/areas/topics'
import { uniqueNow } from '@/lib/messenger/clock'
import { type DemoConversation, ME, type StoredMessage } from './core/records'
import { type DemoServices, isoOf } from './core/services'

const TITLE_MAX = 60

/**
 * The order decides: a system message counts as such whatever else it carries, and plain text is
 * what remains.
 */
function kindOf({ system, sticker, attachment }: StoredMessage) {
  if (system) return 'system'
  return sticker ? 'sticker' : (attachment?.kind ?? 'text')
}

/** Topics live in their group; a message without one is in the general topic. */
export function topics(services: DemoServices) {
  const { profile, state, messages, persist, takeOthers, conversationOf, isAdmin } = services

  function topicOf(
    conversation: DemoConversation,
    topic: Pick<Topic, 'id' | 'title' | 'closed' | 'createdAt'>,
  ) {
    // A message outside any topic may have null or no `topicId`; both become null here, the id of
    // the general topic.
    const own = messages
      .of(conversation.id)
      .filter(({ deleted, topicId }) => !deleted && (topicId ?? null) === topic.id)
    // Relies on the messages coming oldest first.
    const last = own.at(-1)
    const writer = last && services.writerOf(last)
    return {
      ...topic,
      lastAt: last?.createdAt ?? null,
      lastBody: last?.body ?? null,
      lastKind: last && kindOf(last),
      lastNote: Boolean(last?.attachment && isVideoNote(last.attachment)),
      lastSender: (writer?.mine ? profile.displayName : writer?.name) ?? null,
      lastMine: writer?.mine,
      messagesCount: own.length,
    }
  }

  function find(topicId: string) {
    takeOthers()
    // Callers know only the topic's id, so all chats are searched. The stored topic itself is
    // returned, and callers change it directly and must persist afterwards.
    for (const conversation of state.conversations) {
      const topic = conversation.topics?.find(({ id }) => id === topicId)
      if (topic) return { conversation, topic, admin: isAdmin(conversation) }
    }
    throw new Error('Тема не найдена')
  }

  function findAsAdmin(topicId: string) {
    const found = find(topicId)
    if (!found.admin) throw new Error('not_admin')
    return found
  }

  const groupOnly = ({ kind }: DemoConversation) => {
    if (kind !== 'group') throw new Error('topics_group_only')
  }

  return {
    async listTopics(id) {
      const conversation = conversationOf(id)
      if (!conversation) return []
      // The general topic is not stored but made up for each listing. While it has no messages,
      // the chat's `updatedAt` gives its place.
      const general = { id: null, title: null, closed: false, createdAt: conversation.updatedAt }
      // `createdBy` stays inside; it only serves the rights check in `renameTopic`.
      const own = (conversation.topics ?? []).map(({ createdBy: _, ...topic }) => topic)
      const time = ({ lastAt, createdAt }: Topic) => lastAt ?? createdAt
      // Newest first, by last message or else by creation time.
      return [general, ...own]
        .map(topic => topicOf(conversation, topic))
        .sort((a, b) => (time(a) < time(b) ? 1 : time(a) > time(b) ? -1 : 0))
    },
    async createTopic(conversationId, title, closed = false) {
      takeOthers()
      const conversation = conversationOf(conversationId)
      if (!conversation) throw new Error('Диалог недоступен')
      groupOnly(conversation)
      // The first topic switches topics on for the whole group, so it takes an admin, as does
      // creating a closed one. Otherwise a member who is no admin may create topics too.
      if ((!conversation.topicsOn || closed) && !isAdmin(conversation)) throw new Error('not_admin')
      const name = title.trim()
      // Measured after trimming: 60 characters pass, 61 don't.
      if (!name || name.length > TITLE_MAX) throw new Error('bad_title')
      const now = uniqueNow()
      const id = `topic-${now}`
      const topic = { id, title: name, closed, createdAt: isoOf(now), createdBy: ME }
      Object.assign(conversation, { topicsOn: true, topics: [...(conversation.topics ?? []), topic] })
      persist()
      return id
    },
    async renameTopic(topicId, title) {
      const { topic, admin } = find(topicId)
      // Whoever created a topic may rename it without being an admin.
      if (!admin && topic.createdBy !== ME) throw new Error('not_admin')
      topic.title = title.trim()
      persist()
    },
    async setTopicClosed(topicId, closed) {
      findAsAdmin(topicId).topic.closed = closed
      persist()
    },
    async deleteTopic(topicId) {
      const { conversation } = findAsAdmin(topicId)
      // The messages move to the general topic. If they kept the old id, they would match no topic
      // and vanish from the list's counts.
      for (const message of messages.of(conversation.id))
        if (message.topicId === topicId) messages.edit(message.id, { topicId: null })
      conversation.topics = conversation.topics?.filter(({ id }) => id !== topicId)
      persist()
    },
    // Each saved change tells the lists, also one of another tab.
    watchTopics: (_conversationId, listener) => services.listChanged.on(() => listener()),
    async setTopics(conversationId, on) {
      takeOthers()
      const conversation = services.adminConversation(conversationId)
      groupOnly(conversation)
      // Switching off keeps the topics, so switching on again finds them as they were.
      conversation.topicsOn = on
      persist()
    },
  } satisfies TopicsApi
}
