/*
 * Shows the topic list in three conditions, and the sheet that makes a new topic. The buttons pick
 * the condition, and only 'list' hands over any topics, so loading and failure are seen with an
 * empty list. Opening or managing a topic just writes its title beside the buttons, while saving
 * and refreshing only wait.
 */
import { useCallback, useState } from 'react'
import { TopicList } from '@/features/topics/TopicList'
import { TopicSheet } from '@/features/topics/TopicSheet'
import type { Topic } from '@/lib/messenger/areas/topics'
import { pause } from '@/lib/timers'
import { Pressable } from '@/ui/kit/Pressable'
import panel from './panel.module.css'

export const title = 'The topics of a group'

/**
 * `more` is spread last and so wins over the defaults, even where it names a field with the value
 * undefined, as 'Empty' does for `lastKind`. The id doubles as the title, so `topicOf(null)` has
 * neither.
 */
const topicOf = (id: string | null, more: Partial<Topic> = {}): Topic => ({
  id,
  title: id,
  closed: false,
  createdAt: '2026-01-05T10:00:00Z',
  lastAt: '2026-01-05T12:30:00Z',
  lastBody: 'See you at *seven*',
  lastKind: 'text',
  lastNote: false,
  lastSender: 'Ann Lee',
  messagesCount: 1,
  ...more,
})

const topics = [
  topicOf(null),
  topicOf('Rules', { closed: true, lastKind: 'image', lastBody: 'The new hut' }),
  topicOf('élan', { lastKind: 'video', lastNote: true, lastBody: '' }),
  topicOf('🚣 Boats on the lake, and whoever would like to come along for the whole of the long weekend'),
  topicOf('Empty', { lastAt: null, lastBody: null, lastKind: undefined, lastSender: null }),
]

/**
 * `as const` keeps the literal names, from which the state's type is made.
 */
const states = ['list', 'loading', 'failed'] as const

/**
 * The two `useCallback` calls stand inside the JSX but are still hooks, so `TopicList` must not be
 * put behind a condition.
 */
export default function Topics() {
  const [state, show] = useState<(typeof states)[number]>('list')
  const [opened, open] = useState('')
  const [sheet, setSheet] = useState(false)
  return (
    <div className={panel.column}>
      <div className={panel.row}>
        {states.map(each => (
          <Pressable key={each} onPress={() => show(each)}>
            {each}
          </Pressable>
        ))}
        {opened}
      </div>
      <div style={{ display: 'flex', height: 420 }}>
        <TopicList
          topics={state === 'list' ? topics : []}
          loading={state === 'loading'}
          error={state === 'failed' ? 'No connection' : null}
          canCreate
          onOpen={useCallback((topic: Topic) => open(`Opened: ${topic.title}`), [])}
          onManage={useCallback((topic: Topic) => open(`Menu of: ${topic.title}`), [])}
          onCreate={() => setSheet(true)}
          onRefresh={() => pause(300)}
        />
      </div>
      <TopicSheet
        visible={sheet}
        title="New topic"
        action="Create"
        offerAdminsOnly
        onSave={() => pause(800)}
        onClose={() => setSheet(false)}
      />
    </div>
  )
}
