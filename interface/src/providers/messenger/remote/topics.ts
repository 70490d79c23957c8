/*
 * Lists, changes and watches the topics of a conversation, with one backend function for each
 * request. All of them go through one helper that gives errors a common form. The watcher says
 * that something changed but not what, so its listener has to ask for the list again.
 */
import type { Topic, TopicsApi } from '@/lib/messenger/areas/topics'
import { answerOf } from './core/answer'
import { openLive, type Row } from './core/live'
import { rpcFailure } from './core/refusals'
import type { Remote } from './core/remote'

/**
 * Fills in what a row lacks: without counts or a last message it gives messagesCount 0 and
 * lastBody null. A row may have no id or title, and both are then null.
 */
const topicOf = (row: Row): Topic => ({
  id: row.id ?? null,
  title: row.title ?? null,
  closed: Boolean(row.closed),
  createdAt: row.created_at,
  lastAt: row.last_at ?? null,
  lastBody: row.last_body ?? null,
  lastKind: row.last_kind ?? undefined,
  lastNote: Boolean(row.last_note),
  lastSender: row.last_sender ?? null,
  lastMine: Boolean(row.last_mine),
  messagesCount: row.messages_count ?? 0,
})

export function topics({ db }: Remote) {
  const call = (name: string, given: object) =>
    answerOf(db.rpc(name, given)).catch(error => {
      throw rpcFailure(error)
    })

  return {
    listTopics: async id => (await call('list_topics', { p_conversation: id })).map(topicOf),
    // p_closed is sent just for a topic that begins closed; otherwise the function gets the
    // conversation and the title alone.
    createTopic: (id, title, closed) =>
      call('create_topic', { p_conversation: id, p_title: title, ...(closed && { p_closed: true }) }),
    renameTopic: (id, title) => call('rename_topic', { p_topic: id, p_title: title }),
    setTopicClosed: (id, closed) => call('set_topic_closed', { p_topic: id, p_closed: closed }),
    deleteTopic: id => call('delete_topic', { p_topic: id }),
    watchTopics(id, listener) {
      const filter = `conversation_id=eq.${id}`
      const wish = { event: '*' as const, table: 'conversation_topics', filter, hear: () => listener() }
      // The same listener serves for missed changes, as reading the list again makes up for them.
      return openLive(db, `topics:${id}`, [wish], { missed: listener })
    },
    setTopics: (id, on) => call('set_topics', { p_conversation: id, p_on: on }),
  } satisfies TopicsApi
}
