/*
 * Shows the reading figures of one channel to those who run it. The id comes from the route and
 * goes both to the gate around the page and to the store that asks the messenger for the numbers.
 * One answer then feeds three parts: rows of totals, a bar chart by day and a list of the most
 * read posts, where a press opens the chat at that post. None of the parts asks for anything
 * itself.
 */
import { useI18n } from '@/i18n/i18n'
import { isNetworkError } from '@/lib/errors/errors'
import type { ChannelStats } from '@/lib/messenger/areas/channels'
import { createFollowed, useFollowed } from '@/providers/messenger/followed'
import { textOf } from '@/router/params'
import { router, useParams } from '@/router/router'
import { ConversationGate } from '@/ui/gate/ConversationGate'
import type { IconName } from '@/ui/kit/glyphs'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { TILE_COLOR } from '@/ui/kit/list-metrics'
import { Screen } from '@/ui/kit/Screen'
import { Failed, Loading } from '@/ui/kit/states'
import { Txt } from '@/ui/kit/Txt'
import { PhotoImage } from '@/ui/message/PhotoImage'
import { type TopPost, titleOf } from './post-title'
import css from './statistics.module.css'

/**
 * Asked of the messenger, and also named in the row titles when the answer doesn't say how many
 * days it covers.
 */
const STATS_DAYS = 14
/**
 * Heights of the bars in pixels, as React takes a plain number in `style`.
 */
const HIGHEST = 96
const LOWEST = 2

/**
 * Made once, outside the components, so that every render follows the same store.
 */
const statistics = createFollowed<ChannelStats>({ ask: (api, id) => api.channelStats(id, STATS_DAYS) })

/**
 * The request is made in the inner component, so it starts only once the gate renders its
 * children.
 */
export function StatisticsScreen() {
  const id = textOf(useParams().id)
  const { about } = useI18n().text
  return (
    <ConversationGate id={id} need="admin" title={about.statsTitle}>
      <Screen title={about.statsTitle}>
        <Statistics id={id} />
      </Screen>
    </ConversationGate>
  )
}

function Statistics({ id }: { id: string }) {
  const { about } = useI18n().text
  const { value: stats, loading, error, reload } = useFollowed(statistics, id)
  if (loading) return <Loading />
  // The order matters: a network error offers another try, while any other lack of an answer reads
  // as being denied, where trying again is not offered.
  if (!stats) {
    if (isNetworkError(error)) return <Failed error={error} onRetry={reload} />
    return (
      <Txt className={css.note} tone="muted">
        {about.statsDenied}
      </Txt>
    )
  }
  // The totals stay even when they are all zero; only the chart gives way to a hint. The list of
  // posts leaves itself out when it is empty.
  return (
    <>
      <Figures stats={stats} />
      {stats.posts || stats.views ? (
        <Daily daily={stats.daily} />
      ) : (
        <Txt className={css.note} tone="muted">
          {about.statsEmpty}
        </Txt>
      )}
      <MostRead id={id} posts={stats.top} />
    </>
  )
}

function Figures({ stats }: { stats: ChannelStats }) {
  const { text, fill } = useI18n()
  const { about } = text
  // A zero falls back as well, not just a missing number.
  const days = stats.days || STATS_DAYS
  const row = (icon: IconName, tint: string, title: string, value: string | number) => (
    <ListRow icon={icon} tint={tint} title={fill(title, { days })} value={value} />
  )
  return (
    <ListGroup footer={about.statsReachHint}>
      {row('people', TILE_COLOR.blue, about.statsSubscribers, stats.subscribers)}
      {row('person-add', TILE_COLOR.green, about.statsJoined, `+${stats.joined}`)}
      {row('document-text', TILE_COLOR.gray, about.statsPosts, stats.posts)}
      {row('eye', TILE_COLOR.blue, about.statsViews, stats.views)}
      {row('trending-up', TILE_COLOR.green, about.statsReach, stats.reach)}
    </ListGroup>
  )
}

function Daily({ daily }: { daily: ChannelStats['daily'] }) {
  const { about } = useI18n().text
  // At least 1, so that a channel without views, or an empty list, never divides by zero. With 200
  // views on the best day, that day gets 96 pixels, one with 100 gets 48, and one with 5 comes to
  // 2.4 and is rounded to 2. A day without views is lifted to 2 too, so only the `read` class
  // tells these last two apart.
  const top = Math.max(1, ...daily.map(({ views }) => views))
  return (
    <ListGroup header={about.statsDaily}>
      <div className={css.card}>
        <div className={css.chart}>
          {daily.map(({ day, views }) => (
            <div key={day} className={css.day} role="img" aria-label={`${day}: ${views}`}>
              <span
                className={`${css.bar} ${views ? css.read : ''}`}
                data-contrast="colours"
                style={{ height: Math.max(LOWEST, Math.round((views / top) * HIGHEST)) }}
              />
              {day.slice(-2)}
            </div>
          ))}
        </div>
        <Txt variant="caption" tone="muted">
          0 — {top}
        </Txt>
      </div>
    </ListGroup>
  )
}

function MostRead({ id, posts }: { id: string; posts: readonly TopPost[] }) {
  const { text } = useI18n()
  if (!posts.length) return null
  return (
    <ListGroup header={text.about.statsTop}>
      {posts.map(post => (
        <ListRow
          key={post.id}
          icon={post.kind === 'image' ? 'image' : 'chatbubble'}
          tint={TILE_COLOR.gray}
          left={
            post.cover && (
              <PhotoImage
                className={css.cover}
                path={post.cover.path}
                url={post.cover.url}
                previewPath={post.cover.previewPath}
                preview={post.cover.previewUrl}
              />
            )
          }
          title={titleOf(post, text)}
          titleLines={2}
          value={post.views}
          chevron={false}
          onPress={() => router.push({ pathname: '/chat/[id]', params: { id, focus: post.id } })}
        />
      ))}
    </ListGroup>
  )
}
