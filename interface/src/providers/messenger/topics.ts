import { useCallback, useEffect, useMemo, useState } from 'react'
import { errorText } from '@/lib/errors/errors'
import { accountScope, onAccountLeft } from '@/lib/messenger/account-scope'
import type { Topic } from '@/lib/messenger/areas/topics'
import { sameRows } from '@/lib/messenger/same-fields'
import { createStore, type Store, useStore } from '@/lib/store'
import { createAlarms } from '@/lib/timers'
import { useMessenger } from './context'

const SETTLE_MS = 400

type Topics = readonly Topic[]

type Group = {
  topics: Store<Topics | null>
  /** Numbers of the latest question and of the latest answer that was shown. */
  asked: number
  answered: number
}

/** The topics of each group, for every screen that shows them. */
const groups = new Map<string, Group>()
onAccountLeft(() => {
  for (const { topics } of groups.values()) topics.set(null)
})

function groupOf(conversationId: string): Group {
  const group = groups.get(conversationId) ?? {
    topics: createStore<Topics | null>(null),
    asked: 0,
    answered: 0,
  }
  groups.set(conversationId, group)
  return group
}

const notRead = { ended: false, fresh: false, error: null as string | null }

/** The topics of a group; `fresh` once they were read for this screen. */
export function useTopics(conversationId: string, enabled: boolean) {
  const api = useMessenger()
  const group = groupOf(conversationId)
  const topics = useStore(group.topics)
  const [readings, setReadings] = useState<Record<string, typeof notRead>>({})
  const reading = readings[conversationId] ?? notRead

  const reload = useCallback(async () => {
    const stillMine = accountScope(api)
    const tell = (change: Partial<typeof notRead>) =>
      setReadings(all => ({
        ...all,
        [conversationId]: { ...notRead, ...all[conversationId], ended: true, ...change },
      }))
    const turn = ++group.asked
    try {
      const list = await api.listTopics(conversationId)
      if (!stillMine()) return
      const shown = group.topics.get()
      if (turn > group.answered && !(shown && sameRows(shown, list))) group.topics.set(list)
      group.answered = Math.max(group.answered, turn)
      tell({ fresh: true, error: null })
    } catch (error) {
      tell({ error: errorText(error) })
    }
  }, [api, conversationId, group])

  useEffect(() => {
    if (!enabled) return
    const alarms = createAlarms()
    const changed = () => {
      alarms.stop('settle')
      alarms.set('settle', SETTLE_MS, reload)
    }
    void reload()
    const stops = [
      api.watchMessages(conversationId, changed, changed, undefined, undefined, changed),
      api.watchTopics(conversationId, changed),
      alarms.stopAll,
    ]
    return () => {
      for (const stop of stops) stop()
    }
  }, [api, conversationId, enabled, reload])

  const changes = useMemo(
    () => ({
      /** Answers the new topic's id. */
      async create(title: string, closed = false) {
        const id = await api.createTopic(conversationId, title, closed)
        void reload()
        return id
      },
      async rename(topicId: string, title: string) {
        await api.renameTopic(topicId, title)
        void reload()
      },
      async setClosed(topicId: string, closed: boolean) {
        await api.setTopicClosed(topicId, closed)
        void reload()
      },
      async remove(topicId: string) {
        const stillMine = accountScope(api)
        const before = group.topics.get() ?? []
        const place = before.findIndex(({ id }) => id === topicId)
        const others = () => (group.topics.get() ?? []).filter(({ id }) => id !== topicId)
        if (place >= 0) group.topics.set(others())
        try {
          await api.deleteTopic(topicId)
        } catch (error) {
          if (place >= 0 && stillMine()) group.topics.set(others().toSpliced(place, 0, before[place]!))
          throw error
        }
        void reload()
      },
    }),
    [api, conversationId, reload, group],
  )

  return {
    topics: topics ?? [],
    loading: !topics && !reading.ended,
    error: reading.error,
    fresh: reading.fresh,
    reload,
    ...changes,
  }
}
