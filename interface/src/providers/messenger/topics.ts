import { useMemo } from 'react'
import type { Topic } from '@/lib/messenger/areas/topics'
import { useErrorText } from './answers'
import { useMessenger } from './context'
import { createFollowed, useFollowed } from './followed'

const topics = createFollowed<readonly Topic[]>({
  ask: (api, group) => api.listTopics(group),
  listen: (api, group, changed) => [
    api.watchMessages(group, changed, changed, undefined, undefined, changed),
    api.watchTopics(group, changed),
  ],
})

const none: readonly Topic[] = []

/** The topics of a group; `fresh` once they were read for this screen. */
export function useTopics(conversationId: string, enabled: boolean) {
  const api = useMessenger()
  const { value, error, change, ...rest } = useFollowed(topics, conversationId, enabled)
  const changes = useMemo(
    () => ({
      /** Answers the new topic's id. */
      create: (title: string, closed = false) =>
        change({ request: () => api.createTopic(conversationId, title, closed) }),
      rename: (topicId: string, title: string) => change({ request: () => api.renameTopic(topicId, title) }),
      setClosed: (topicId: string, closed: boolean) =>
        change({ request: () => api.setTopicClosed(topicId, closed) }),
      remove: (topicId: string) =>
        change({
          request: () => api.deleteTopic(topicId),
          show: now => now.filter(({ id }) => id !== topicId),
        }),
    }),
    [api, conversationId, change],
  )
  return { topics: value ?? none, error: useErrorText(error, ''), ...rest, ...changes }
}
