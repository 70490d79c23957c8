/*
 * Shows where a channel stands with the shared feed and lets it apply, join or leave.
 * BrowseSection follows the state kept on the server and passes it to Review, which picks a view
 * by status: blocked, pending, approved with a switch, or the application form. Requests write
 * their result into the followed state through learn, so the view changes without waiting for
 * another answer. The form only displays the checklist it is given and hands the press back to
 * Review.
 */
import { type ReactNode, useEffect, useRef } from 'react'
import { writeDate } from '@/i18n/dates'
import { useI18n } from '@/i18n/i18n'
import { notice } from '@/lib/dialogs'
import { haptics } from '@/lib/haptics'
import type { ChannelFeedState } from '@/lib/messenger/areas/channels'
import { serverNow } from '@/lib/server-time'
import { useByClock } from '@/lib/today'
import { useMessenger } from '@/providers/messenger/context'
import { createFollowed, useFollowed } from '@/providers/messenger/followed'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { TILE_COLOR } from '@/ui/kit/list-metrics'
import { useAttempt } from '@/ui/kit/useAttempt'
import { SwitchRow } from './SwitchRow'

const states = createFollowed<ChannelFeedState>({
  ask: (api, id) => api.channelFeedState(id),
})

type SectionProps = {
  conversationId: string
  /** Another one may meet another condition. */
  face?: string
  /** Stand where the server reviews nobody. */
  children: ReactNode
}

/** How a channel gets into the shared feed. */
export function BrowseSection({ conversationId, face, children }: SectionProps) {
  const { value, loading, reload, learn } = useFollowed(states, conversationId)
  // Holds the face of the last run. It starts with the current one, so mounting causes no second
  // request, and only a later change asks the server to judge the conditions again.
  const asked = useRef(face)
  useEffect(() => {
    if (asked.current !== face) void reload()
    asked.current = face
  }, [face, reload])
  // Nothing is drawn until the answer is there; otherwise the children would flash up before a
  // channel that does have a state.
  if (loading) return null
  return value ? <Review id={conversationId} state={value} reload={reload} learn={learn} /> : children
}

type Props = {
  id: string
  state: ChannelFeedState
  reload: () => Promise<unknown>
  learn: (step: (now: ChannelFeedState) => ChannelFeedState) => void
}

function Review({ id, state, reload, learn }: Props) {
  const api = useMessenger()
  const { text, fill } = useI18n()
  const { about, privacy } = text
  const { attempt, busy } = useAttempt()
  // Shared by both requests, so they report failure with the same text, and the mark matches the
  // one the switch waits for.
  const words = { title: privacy.failed, mark: 'feed' }

  async function apply() {
    const ask = async () => {
      const answer = await api.requestChannelFeed(id)
      // The answer replaces the whole state, and with it the view: a pending one takes the form
      // away at once.
      learn(() => answer)
      haptics.success()
      notice(answer.status === 'pending' ? about.feedRequested : privacy.feedShown)
    }
    // A refusal may mean that the state here is out of date, so it is fetched again.
    if (!(await attempt(ask, words))) void reload()
  }

  async function leave() {
    const out = async () => {
      await api.setChannelInFeed(id, false)
      // Turns the switch off right away and leaves the other fields alone; the reload then brings
      // whatever else has changed.
      learn(now => ({ ...now, inFeed: false }))
      await reload()
    }
    if (await attempt(out, words)) notice(privacy.feedHidden)
  }

  switch (state.status) {
    case 'blocked':
      return (
        <ListGroup footer={about.feedBlockedFooter}>
          <ListRow icon="ban" tint={TILE_COLOR.gray} title={about.feedBlocked} titleLines={2} />
        </ListGroup>
      )
    case 'pending':
      return (
        <ListGroup footer={about.feedPendingFooter}>
          <ListRow icon="hourglass" tint={TILE_COLOR.orange} title={about.feedPending} titleLines={2} />
        </ListGroup>
      )
    case 'approved': {
      // False when there is nothing to tell, and then filtered out of the footer. With 2 strikes
      // on a channel that is not official the footer has two paragraphs, with 0 only the first.
      const strikes =
        state.strikes > 0 && !state.official && fill(about.feedStrikes, { count: state.strikes })
      return (
        <ListGroup footer={[about.inFeedFooter, strikes].filter(Boolean).join('\n\n')}>
          <SwitchRow
            busy={busy}
            mark="feed"
            icon="compass"
            tint={TILE_COLOR.blue}
            title={about.inFeed}
            on={state.inFeed}
            onFlip={state.inFeed ? leave : apply}
          />
        </ListGroup>
      )
    }
    // Takes in the rejected and whoever has not applied, as both get the form.
    default:
      return <Application state={state} busy={busy !== null} onApply={() => void apply()} />
  }
}

type ApplicationProps = { state: ChannelFeedState; busy: boolean; onApply: () => void }

function Application({ state, busy, onApply }: ApplicationProps) {
  const { text, fill, locale } = useI18n()
  const { about } = text
  const { status, reason, retryAfter, checklist } = state
  const { posts, needPosts, days, needDays, hasDescription, hasAvatar } = checklist
  // A date only while the time to wait lies ahead by the server's clock, so a wrong clock on the
  // device does not open the form early. Once it has passed this is null and no longer holds the
  // button back.
  const date = useByClock(() =>
    retryAfter && Date.parse(retryAfter) > serverNow()
      ? writeDate(new Date(retryAfter), 'day', locale)
      : null,
  )
  // Each text is paired with whether it is met. The same flag picks the icon and enables the
  // button, so the two cannot disagree. Limits are inclusive: 10 posts of 10 needed are enough.
  const conditions: [string, boolean][] = [
    [fill(about.feedNeedPosts, { count: needPosts, have: posts }), posts >= needPosts],
    [fill(about.feedNeedDays, { count: needDays, have: days }), days >= needDays],
    [about.feedNeedDescription, hasDescription],
    [about.feedNeedAvatar, hasAvatar],
  ]
  const rejected = status === 'rejected'
  // A rejection may come without a reason; the footer then shows only the date, if there is one.
  const why = rejected && reason && fill(about.feedRejectedReason, { reason })
  const when = rejected && date && fill(about.feedRetryAfter, { date })
  return (
    <>
      <ListGroup header={about.feedHeader} footer={about.feedApplyFooter}>
        {conditions.map(([title, met]) => (
          <ListRow
            key={title}
            icon={met ? 'checkmark' : 'ellipse-outline'}
            tint={met ? TILE_COLOR.green : TILE_COLOR.gray}
            title={title}
            titleLines={2}
          />
        ))}
      </ListGroup>
      <ListGroup footer={[why, when].filter(Boolean).join('\n')}>
        {rejected && <ListRow icon="close" tint={TILE_COLOR.red} title={about.feedRejected} />}
        <ListRow
          icon="compass"
          tint={TILE_COLOR.blue}
          title={rejected ? about.feedApplyAgain : about.feedApply}
          loading={busy}
          disabled={date !== null || conditions.some(([, met]) => !met)}
          chevron={false}
          onPress={onApply}
        />
      </ListGroup>
    </>
  )
}
