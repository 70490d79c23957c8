/*
 * Holds what can be done with a topic from a menu. Creating and renaming only set the chat's sheet
 * store, and the sheet does the rest; closing and removing go to the server through attempt, which
 * is given the words for a failure.
 */
import { attempt } from '@/lib/attempt'
import { askConfirm } from '@/lib/dialogs'
import type { Topic } from '@/lib/messenger/areas/topics'
import { may } from '@/lib/messenger/rights'
import { createStore } from '@/lib/store'
import { topicChanges } from '@/providers/messenger/topics'
import type { ChatBody } from '@/ui/chat/chat-body'
import { topicMenuItems } from '@/ui/chat/chat-menu-items'
import { perChat } from '@/ui/chat/parts'

/** The sheet over a chat: for a new topic, or for the name of this one. */
export const sheetOf = perChat(() => createStore<{ open: boolean; topicId: string | null }>(closed))
/**
 * Declared below its first mention, which works as long as the factory above runs after this
 * module has loaded.
 */
const closed = { open: false, topicId: null }

export const createTopic = (body: ChatBody) => sheetOf(body).set({ open: true, topicId: null })

/** What I may do with a topic; nothing with the general one. */
export function topicItems(body: ChatBody, topic: Topic | undefined) {
  const id = topic?.id
  // Covers both a topic that wasn't found and the general one, whose id is null.
  if (!id || !may(body.now().conversation, 'info')) return []
  const { topics, common } = body.text()
  const changes = () => topicChanges(body.api(), body.id)
  const tell = (work: () => unknown) => void attempt(work, { title: topics.failed, otherwise: common.retry })
  const remove = { label: topics.remove, danger: true, onPress: () => tell(() => changes().remove(id)) }
  return topicMenuItems(
    topic,
    {
      rename: () => sheetOf(body).set({ open: true, topicId: id }),
      toggleClosed: () => tell(() => changes().setClosed(id, !topic.closed)),
      // Nothing is removed yet: the request is sent from the confirm button's onPress.
      remove: () => askConfirm(topics.removeQuestion, topics.removeCopy, remove, common.cancel),
    },
    body.text(),
  )
}
