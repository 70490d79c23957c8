/*
 * Lists past calls and starts a new one in the same chat when a row is pressed. Each time the tab
 * gains focus it loads the list, and it loads again on call news until the focus goes. An error
 * stands above the list without replacing it, while loading shows skeletons in the place of the
 * rows.
 */
import { useCallback, useState } from 'react'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { useTabBarSpace } from '@/lib/layout'
import type { CallRow } from '@/lib/messenger/areas/calls'
import { callNews } from '@/lib/messenger/news'
import { useByClock } from '@/lib/today'
import { useCalls } from '@/providers/messenger/calls'
import { router, useFocusEffect } from '@/router/router'
import { Backdrop } from '@/ui/backdrop/Backdrop'
import { BlurSurface } from '@/ui/backdrop/BlurSurface'
import { Avatar } from '@/ui/kit/Avatar'
import { EmptyState } from '@/ui/kit/EmptyState'
import { IconButton } from '@/ui/kit/IconButton'
import { ListRow } from '@/ui/kit/ListRow'
import { LongList } from '@/ui/kit/LongList'
import { Notice } from '@/ui/kit/Notice'
import { ScreenHeader } from '@/ui/kit/ScreenHeader'
import { RowSkeleton } from '@/ui/kit/Skeleton'
import { TabStop } from '@/ui/kit/TabStop'
import css from './CallsTab.module.css'
import { startCall } from './starting'

/**
 * Shared by the rows and their skeletons, so that the avatars keep their size when the list
 * arrives.
 */
const AVATAR = 50
const keyOf = ({ id }: CallRow) => id

/** Everybody I have called, or who has called me. */
export function CallsTab() {
  const { text } = useI18n()
  const { calls, loading, error, reload } = useCalls()
  const paddingBottom = useTabBarSpace()
  // The first reload is kept for good. A changing one would change the callback below, and the
  // focus effect would run, and load, once more.
  const [load] = useState(() => reload)
  useFocusEffect(
    useCallback(() => {
      load()
      return callNews.on(load)
    }, [load]),
  )
  return (
    <BlurSurface>
      <main className={css.tab} aria-label={text.calls.title}>
        <Backdrop />
        <ScreenHeader title={text.calls.title} />
        {error && (
          <Notice icon="cloud-offline" tone="danger">
            {error}
          </Notice>
        )}
        {loading ? (
          <div className={css.list}>
            {[1, 2, 3].map(row => (
              <RowSkeleton key={row} size={AVATAR} />
            ))}
          </div>
        ) : calls.length ? (
          <TabStop className={css.list} style={{ paddingBottom }} aria-label={text.calls.title}>
            <LongList data={calls} keyOf={keyOf}>
              {call => (
                <Row key={call.id} call={call} onPress={() => startCall(call.conversationId, call.video)} />
              )}
            </LongList>
          </TabStop>
        ) : (
          <EmptyState
            icon="call"
            title={text.calls.emptyTitle}
            copy={text.calls.emptyCopy}
            action={{ label: text.calls.emptyAction, onPress: () => router.push('/(tabs)/chats') }}
          />
        )}
      </main>
    </BlurSurface>
  )
}

/**
 * The whole row and its button do the same, so a press anywhere calls back with video or without,
 * as the old call was.
 */
function Row({ call, onPress }: { call: CallRow; onPress: () => void }) {
  const { text, fill } = useI18n()
  const format = useFormat()
  const { title, video, incoming, missed, durationSeconds } = call
  const { calls } = text
  // An outgoing call that nobody took isn't marked: it reads as outgoing, without a duration.
  const unheard = incoming && missed
  // Parts that are false are filtered out before joining: an answered incoming call of 65 seconds
  // has three parts, a missed one two. The hook in the last part runs on each render, as hooks
  // must; don't put it behind a condition.
  const about = [
    unheard ? calls.missed : incoming ? calls.incoming : calls.outgoing,
    !missed && durationSeconds > 0 && format.callDuration(durationSeconds),
    useByClock(() => format.listTime(call.createdAt)),
  ]
  return (
    <ListRow
      left={<Avatar size={AVATAR} label={call.initials} color={call.color} />}
      title={title}
      danger={unheard}
      subtitle={about.filter(Boolean).join(' · ')}
      onPress={onPress}
      accessory={
        <IconButton
          icon={video ? 'videocam-outline' : 'call-outline'}
          accessibilityLabel={fill(calls.callTo, { name: title })}
          onPress={onPress}
        />
      }
    />
  )
}
