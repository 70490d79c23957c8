import { useMemo } from 'react'
import type { MessengerApi } from '@/lib/messenger/api'
import type { Topic } from '@/lib/messenger/areas/topics'
import { nameNews } from '@/lib/messenger/news'
import { useErrorText } from './answers'
import { useMessenger } from './context'
import { createFollowed, useFollowed } from './followed'

const topics = createFollowed<readonly Topic[]>({
  ask: (api, group) => api.listTopics(group),
  listen: (api, group, changed) => [
    api.watchMessages(group, changed, changed, undefined, undefined, changed),
    api.watchTopics(group, changed),
    nameNews.on(changed),
  ],
})

const none: readonly Topic[] = []

const removedHere = new Set<string>()

/** Whoever deletes a topic needn't be told that it is gone. */
export const isRemovedHere = (topicId: string) => removedHere.has(topicId)

/** What can be done with the topics of a group. */
export function topicChanges(api: MessengerApi, conversationId: string) {
  const change = <Answer>(request: () => Promise<Answer>, accept?: (now: readonly Topic[]) => Topic[]) =>
    topics(conversationId).change(api, { request, accept })
  return {
    /** Answers the new topic's id. */
    create: (title: string, closed = false) => change(() => api.createTopic(conversationId, title, closed)),
    rename: (topicId: string, title: string) => change(() => api.renameTopic(topicId, title)),
    setClosed: (topicId: string, closed: boolean) => change(() => api.setTopicClosed(topicId, closed)),
    /** It stays until the server agrees: whoever has it open would be sent away. */
    async remove(topicId: string) {
      removedHere.add(topicId)
      try {
        await change(
          () => api.deleteTopic(topicId),
          now => now.filter(({ id }) => id !== topicId),
        )
      } catch (error) {
        removedHere.delete(topicId)
        throw error
      }
    },
  }
}

/** The topics of a group; `fresh` once they were read for this screen. */
export function useTopics(conversationId: string, enabled: boolean) {
  const api = useMessenger()
  const { value, error, change: _, ...rest } = useFollowed(topics, conversationId, enabled)
  const changes = useMemo(() => topicChanges(api, conversationId), [api, conversationId])
  return { topics: value ?? none, error: useErrorText(error, ''), ...rest, ...changes }
}
