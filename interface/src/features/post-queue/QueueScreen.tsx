import { useState } from 'react'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import type { ScheduledPost, SuggestedPost } from '@/lib/messenger/areas/postQueue'
import { cutText } from '@/lib/text/cut'
import { useMessenger } from '@/providers/messenger/context'
import { createFollowed, useFollowed } from '@/providers/messenger/followed'
import { textOf } from '@/router/params'
import { router, useParams } from '@/router/router'
import { useWhenLabel } from '@/ui/composer/useWhenLabel'
import { WhenPicker } from '@/ui/composer/WhenPicker'
import { letterOf } from '@/ui/conversation/PersonAvatar'
import { ConversationGate } from '@/ui/gate/ConversationGate'
import { Avatar } from '@/ui/kit/Avatar'
import { EmptyState } from '@/ui/kit/EmptyState'
import { ListRow } from '@/ui/kit/ListRow'
import { ListScreen } from '@/ui/kit/ListScreen'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { SegmentTabs } from '@/ui/kit/SegmentTabs'
import { Txt } from '@/ui/kit/Txt'
import { useActing } from './acting'
import { Waiting } from './Waiting'
import css from './waiting.module.css'

const suggested = createFollowed<SuggestedPost[]>({
  ask: (api, id) => api.listSuggestions(id),
})
const scheduled = createFollowed<ScheduledPost[]>({
  ask: (api, id) => api.listScheduled(id),
})

const ASKED_CHARS = 120

/** The route `post-queue/[id]`: what waits to be published in a channel. */
export function QueueScreen() {
  const params = useParams()
  const id = textOf(params.id)
  const { postQueue } = useI18n().text
  return (
    <ConversationGate id={id} need="post" title={postQueue.queueTitle}>
      <Queue key={id} id={id} first={textOf(params.tab) === 'scheduled' ? 'scheduled' : 'suggested'} />
    </ConversationGate>
  )
}

type Tab = 'suggested' | 'scheduled'

function Queue({ id, first }: { id: string; first: Tab }) {
  const { postQueue } = useI18n().text
  const [tab, choose] = useState(first)
  const suggestions = useFollowed(suggested, id)
  const posts = useFollowed(scheduled, id)
  const reload = () => Promise.all([suggestions.reload(), posts.reload()])
  const { act, isBusy } = useActing(postQueue.failed, reload)
  /** Of whom the credit was taken away. */
  const [unnamed, setUnnamed] = useState<readonly string[]>([])
  const [timed, setTimed] = useState<{ at?: string; pick: (at: string) => void } | null>(null)

  const counted = (name: string, list: readonly unknown[] | null) =>
    list?.length ? `${name} · ${list.length}` : name
  const screen = {
    title: postQueue.queueTitle,
    onRetry: reload,
    top: (
      <SegmentTabs<Tab>
        tabs={[
          { key: 'suggested', label: counted(postQueue.suggestedTab, suggestions.value) },
          { key: 'scheduled', label: counted(postQueue.scheduledTab, posts.value) },
        ]}
        chosen={tab}
        onChoose={choose}
      />
    ),
  }
  const shared = { act, onTime: setTimed }
  return (
    <>
      {tab === 'suggested' ? (
        <ListScreen
          {...screen}
          rows={suggestions.value}
          error={suggestions.error}
          inset={0}
          empty={<EmptyState icon="mail-open-outline" title={postQueue.emptySuggested} />}
        >
          {post => (
            <Suggestion
              {...shared}
              post={post}
              busy={isBusy(post.id)}
              credit={!unnamed.includes(post.id)}
              onCredit={on =>
                setUnnamed(on ? unnamed.filter(each => each !== post.id) : [...unnamed, post.id])
              }
            />
          )}
        </ListScreen>
      ) : (
        <ListScreen
          {...screen}
          rows={posts.value}
          error={posts.error}
          inset={0}
          empty={<EmptyState icon="time-outline" title={postQueue.emptyScheduled} />}
          foot={
            <PrimaryButton
              label={postQueue.newScheduled}
              onPress={() => router.push({ pathname: '/suggest/[id]', params: { id, mode: 'schedule' } })}
            />
          }
        >
          {post => <Planned {...shared} post={post} busy={isBusy(post.id)} />}
        </ListScreen>
      )}
      <WhenPicker
        visible={timed !== null}
        initial={timed?.at}
        onPick={at => {
          setTimed(null)
          timed?.pick(at)
        }}
        onClose={() => setTimed(null)}
      />
    </>
  )
}

type Shared<Post> = {
  post: Post
  busy: boolean
  act: (id: string, work: () => Promise<unknown>) => void
  /** Asks for a time, beginning with `at`. */
  onTime: (wish: { at?: string; pick: (at: string) => void }) => void
}

function Suggestion({
  post,
  busy,
  act,
  onTime,
  credit,
  onCredit,
}: Shared<SuggestedPost> & { credit: boolean; onCredit: (on: boolean) => void }) {
  const api = useMessenger()
  const { postQueue } = useI18n().text
  const { listTime } = useFormat()
  const { id, authorName = '', authorHandle, authorColor = 'var(--brand)', authorAvatarUrl, body } = post

  return (
    <Waiting
      body={body}
      photos={post.photos}
      busy={busy}
      head={
        <div className={css.head}>
          <Avatar label={letterOf(authorName)} color={authorColor} url={authorAvatarUrl} size={36} />
          <span className={css.names}>
            <Txt variant="bodyStrong" numberOfLines={1}>
              {authorName}
            </Txt>
            <Txt variant="caption" tone="muted" numberOfLines={1}>
              {authorHandle && `@${authorHandle} · `}
              {listTime(post.createdAt)}
            </Txt>
          </span>
        </div>
      }
      actions={[
        {
          label: postQueue.publish,
          onPress: () => act(id, () => api.decideSuggestion(id, 'publish', { credit })),
        },
        {
          label: postQueue.later,
          onPress: () =>
            onTime({
              pick: publishAt => act(id, () => api.decideSuggestion(id, 'schedule', { credit, publishAt })),
            }),
        },
        {
          label: postQueue.decline,
          ask: { title: postQueue.declineAsk, copy: cutText(body, 0, ASKED_CHARS) },
          onPress: () => act(id, () => api.decideSuggestion(id, 'decline')),
        },
      ]}
    >
      <div className={css.wide}>
        <ListRow title={postQueue.credit} disabled={busy} toggle={{ value: credit, onChange: onCredit }} />
      </div>
    </Waiting>
  )
}

function Planned({ post, busy, act, onTime }: Shared<ScheduledPost>) {
  const api = useMessenger()
  const { text, fill } = useI18n()
  const { postQueue, scheduled } = text
  const whenLabel = useWhenLabel()
  const { id, body, publishAt, creditHandle } = post

  return (
    <Waiting
      body={body}
      photos={post.photos}
      busy={busy}
      head={
        <span className={css.when}>
          {fill(postQueue.scheduledAt, { when: whenLabel(publishAt) })}
          {post.fromSuggestion && ` · ${postQueue.fromSuggestion}`}
        </span>
      }
      actions={[
        { label: postQueue.publishNow, onPress: () => act(id, () => api.manageScheduled(id, 'now')) },
        {
          label: postQueue.move,
          onPress: () =>
            onTime({ at: publishAt, pick: at => act(id, () => api.manageScheduled(id, 'move', at)) }),
        },
        {
          label: postQueue.cancel,
          // "Cancel" would stand there twice.
          ask: { title: postQueue.cancelAsk, copy: cutText(body, 0, ASKED_CHARS), label: scheduled.remove },
          onPress: () => act(id, () => api.manageScheduled(id, 'cancel')),
        },
      ]}
    >
      {creditHandle && (
        <Txt variant="callout" tone="muted">
          {fill(postQueue.creditLine, { handle: creditHandle })}
        </Txt>
      )}
    </Waiting>
  )
}
