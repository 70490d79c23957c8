/*
 * Draws the topics of a group as a list that can be pulled to refresh, with a row for creating one
 * on top if that is allowed. The list holds no topics itself: they come in as props, and presses
 * go back out through callbacks. Each topic is drawn by a memoized row, which works out its title,
 * time and preview and remembers where it was pressed, so that its menu can open there.
 */
import { memo, useRef } from 'react'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import type { Topic } from '@/lib/messenger/areas/topics'
import { usePullRefresh } from '@/lib/pull-refresh'
import { useObjectionableFilter } from '@/lib/reactions/objectionable'
import { useByClock } from '@/lib/today'
import { colorForId } from '@/theme/tokens'
import { Icon } from '@/ui/kit/Icon'
import { ListSeparator } from '@/ui/kit/ListGroup'
import type { PopoverPlace } from '@/ui/kit/PopoverMenu'
import { Pressable } from '@/ui/kit/Pressable'
import { PullRefresh } from '@/ui/kit/PullRefresh'
import { Spinner } from '@/ui/kit/Spinner'
import { Txt } from '@/ui/kit/Txt'
import css from './TopicList.module.css'
import { topicGlyph, topicPreview } from './topic-preview'

const INSET = 72

type RowActions = {
  onOpen: (topic: Topic) => void
  /** Opens the topic's menu at this place. */
  onManage: (topic: Topic, place: PopoverPlace) => void
}

type Props = RowActions & {
  topics: readonly Topic[]
  loading: boolean
  error: string | null
  canCreate: boolean
  onCreate: () => void
  onRefresh: () => unknown
  bottomSpace?: number
}

/** In place of the messages of a group with topics. `onOpen` and `onManage` stay the same functions. */
export function TopicList(props: Props) {
  const { topics, loading, error, canCreate, onOpen, onManage, onCreate, bottomSpace = 0 } = props
  const { text } = useI18n()
  const { refreshing, onRefresh } = usePullRefresh(props.onRefresh, { minMs: 600 })
  // The spinner stands in only while there is nothing to show. A reload with topics already there
  // keeps them on screen, and so does an error, which is put above them.
  if (loading && !topics.length)
    return (
      <div className={css.waits}>
        <Spinner size={28} />
      </div>
    )
  return (
    <PullRefresh
      className={css.list}
      style={{ paddingBottom: bottomSpace + 20 }}
      refreshing={refreshing}
      onRefresh={onRefresh}
    >
      {error && (
        <Txt className={css.error} variant="caption" role="status">
          {error}
        </Txt>
      )}
      {canCreate && (
        <>
          <Pressable className={css.row} onPress={onCreate}>
            <span className={`${css.tile} ${css.plus}`}>
              <Icon name="add" size={24} />
            </span>
            <Txt className={css.create} variant="bodyStrong">
              {text.topics.create}
            </Txt>
          </Pressable>
          {topics.length > 0 && <ListSeparator inset={INSET} />}
        </>
      )}
      {topics.map((topic, n) => (
        <div key={topic.id ?? 'general'}>
          {n > 0 && <ListSeparator inset={INSET} />}
          <TopicRow topic={topic} onOpen={onOpen} onManage={onManage} />
        </div>
      ))}
    </PullRefresh>
  )
}

/**
 * The memo compares topic, onOpen and onManage by identity: a parent that passes a new function on
 * each render would redraw every row.
 */
const TopicRow = memo(function TopicRow({ topic, onOpen, onManage }: RowActions & { topic: Topic }) {
  const { text } = useI18n()
  const { listTime } = useFormat()
  useObjectionableFilter()
  const { id, closed, lastAt, lastKind, lastSender } = topic
  // A null id marks the general topic. Its name comes from the dictionary, whatever its title
  // says, and it gets the brand colour, "#" as its sign and no menu.
  const title = id === null ? text.topics.general : (topic.title ?? '')
  // Empty for a topic without a last message, so no time is shown.
  const time = useByClock(() => (lastAt ? listTime(lastAt) : ''))
  const row = useRef<HTMLElement>(null)
  /** Of the last press; the menu key has none. */
  const point = useRef<{ x: number; y: number } | null>(null)
  function manage() {
    // A pointer press opens the menu at its coordinates. Without one, the row itself is the place.
    onManage(topic, point.current ?? row.current)
    // Used up here, so that the next menu can't open at the spot of an earlier press.
    point.current = null
  }
  return (
    <Pressable
      ref={row}
      className={css.row}
      accessibilityLabel={closed ? `${title}, ${text.topics.closed}` : title}
      delayLongPress={300}
      onPointerDown={({ clientX: x, clientY: y }) => {
        point.current = { x, y }
      }}
      onKeyDown={() => {
        // Say a row was pressed at (40, 300) and the menu key is used later: without this reset
        // the menu would open at (40, 300) instead of at the row.
        point.current = null
      }}
      onPress={() => onOpen(topic)}
      onMenu={id === null ? undefined : manage}
    >
      <span className={css.tile} style={{ background: id === null ? 'var(--brand)' : colorForId(id) }}>
        {id === null ? '#' : topicGlyph(topic)}
      </span>
      <span className={css.texts}>
        <span className={css.head}>
          <Txt className={css.title} variant="bodyStrong" numberOfLines={1}>
            {title}
          </Txt>
          {closed && <Icon name="lock-closed" size={13} />}
          <Txt className={css.time} variant="caption" tone="muted">
            {time}
          </Txt>
        </span>
        <Txt variant="callout" tone="muted" numberOfLines={1}>
          {lastAt && lastSender && lastKind !== 'system' && (
            <span className={css.sender}>{lastSender}: </span>
          )}
          {topicPreview(topic, text)}
        </Txt>
      </span>
    </Pressable>
  )
})
