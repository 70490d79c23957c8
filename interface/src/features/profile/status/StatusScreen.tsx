/*
 * Shows the badge of one's own account or, with the parameter `c`, of a channel, and lets one
 * request it or give it back. useStatus supplies the state, from which Status picks a view: the
 * badge held, then either the pending request or the form. Requesting and dropping both answer
 * with a whole new state, which replaces the old one and so switches the view without another
 * load.
 */
import { useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { askConfirm } from '@/lib/dialogs'
import type { BadgeState } from '@/lib/messenger/areas/channels'
import { useAuth } from '@/providers/auth/auth'
import { useMessenger } from '@/providers/messenger/context'
import { textOf } from '@/router/params'
import { useParams } from '@/router/router'
import { badgeOf } from '@/ui/badges/badge-of'
import { StatusBadge } from '@/ui/badges/StatusBadge'
import { ConversationGate } from '@/ui/gate/ConversationGate'
import { EmptyState } from '@/ui/kit/EmptyState'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { TILE_COLOR } from '@/ui/kit/list-metrics'
import { Screen } from '@/ui/kit/Screen'
import { Loading } from '@/ui/kit/states'
import { useAttempt } from '@/ui/kit/useAttempt'
import { RequestForm, type Wish } from './RequestForm'
import { useStatus } from './useStatus'

export function StatusScreen() {
  // An empty id stands for oneself from here on; the calls to the server get null in its place.
  const channelId = textOf(useParams().c)
  const { badges } = useI18n().text
  const me = useAuth().profile?.id
  const title = channelId ? badges.channelTitle : badges.title
  // The key mounts Status anew for another channel or account, so a half-typed wish can't end up
  // with the wrong one.
  const screen = (
    <Screen title={title} narrow>
      <Status key={channelId || me} channelId={channelId} title={title} />
    </Screen>
  )
  // One's own badge needs no conversation, so it skips the gate that a channel has to pass.
  if (!channelId) return screen
  return (
    <ConversationGate id={channelId} need="info" title={title}>
      {screen}
    </ConversationGate>
  )
}

function Status({ channelId, title }: { channelId: string; title: string }) {
  const { badges, common, crash } = useI18n().text
  const { value: state, loading, error, reload, change } = useStatus(channelId)
  const api = useMessenger()
  // Also while another answer shows something else: what was typed comes back with the form.
  const [wish, setWish] = useState<Wish>({ badge: null, link: '', note: '' })

  // The answer is taken as it is and the former state ignored, since the server returns all of it
  // and not just the part that changed.
  const take = (ask: () => Promise<BadgeState>) => change({ request: ask, accept: (_, answer) => answer })
  // Comes before loading and error, so a state once known stays on screen while it is fetched
  // again or when that fails.
  if (state) {
    // The badge is asserted to be present when sending: the form keeps its button disabled while
    // it is null.
    const { badge, link, note } = wish
    return (
      <>
        <Held state={state} title={title} onDrop={() => take(() => api.dropBadge(channelId || null))} />
        {state.request?.status === 'pending' ? (
          <Pending badge={state.request.badge} />
        ) : (
          <RequestForm
            state={state}
            wish={wish}
            onChange={changes => setWish({ ...wish, ...changes })}
            onSend={() => take(() => api.requestBadge(badge!, link.trim(), note.trim(), channelId || null))}
          />
        )}
      </>
    )
  }
  if (loading) return <Loading />
  // No state, not loading and no error: there is nothing to try again, so this view has no button,
  // unlike the one for a failed load.
  if (error === null) return <EmptyState icon="ribbon-outline" title={badges.unavailable} />
  const again = { label: crash.again, onPress: () => void reload() }
  return <EmptyState icon="ribbon-outline" title={badges.loadFailed} copy={common.retry} action={again} />
}

/**
 * What onDrop returns is awaited by the attempt in Held, which keeps the row busy until it
 * settles.
 */
type HeldProps = { state: BadgeState; title: string; onDrop: () => Promise<unknown> }

/** What is held, and how to give it back. */
function Held({ state: { badge, checklist }, title, onDrop }: HeldProps) {
  const { badges, common, privacy } = useI18n().text
  const { attempt, busy } = useAttempt()
  function drop() {
    // Nothing is sent until the question is confirmed; the attempt starts in onPress, and
    // cancelling leaves the badge as it is.
    const confirm = {
      label: badges.drop,
      danger: true,
      onPress: () => void attempt(onDrop, { title: privacy.failed, mark: 'drop' }),
    }
    askConfirm(badges.drop, badges.dropAsk, confirm, common.cancel)
  }
  return (
    <ListGroup footer={checklist.kind === 'channel' ? badges.introChannel : badges.intro}>
      <ListRow
        icon="ribbon"
        tint={(badge && badgeOf(badge)?.color) || TILE_COLOR.gray}
        title={title}
        value={badge ? undefined : badges.none}
        accessory={badge && <StatusBadge code={badge} />}
      />
      {badge && <ListRow danger chevron={false} title={badges.drop} loading={busy !== null} onPress={drop} />}
    </ListGroup>
  )
}

/**
 * Widening the type to plain strings allows a lookup by whatever code the server sends. One
 * without a translation is shown as the code itself.
 */
function useBadgeName(code: string): string {
  const names: Readonly<Record<string, string>> = useI18n().text.badges.names
  return names[code] ?? code
}

/**
 * Takes the place of the form while a request is open, so a second one can't be sent from here.
 */
function Pending({ badge }: { badge: string }) {
  const { text, fill } = useI18n()
  const name = useBadgeName(badge)
  return (
    <ListGroup footer={text.badges.pendingFooter}>
      <ListRow
        icon="hourglass"
        tint={TILE_COLOR.orange}
        title={fill(text.badges.pending, { name })}
        titleLines={2}
      />
    </ListGroup>
  )
}
