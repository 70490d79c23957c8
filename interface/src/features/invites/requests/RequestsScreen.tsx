/*
 * Lists the people who ask to join a conversation and lets them be approved or declined one by one
 * or all at once. The route's id passes through ConversationGate first, and then one followed list
 * feeds the rows. Requests sends the decisions to the server, while a Request row tracks its own
 * attempt and reports a failure back, which reloads the list. Deciding about all locks the buttons
 * of every row; deciding about one locks only that row.
 */
import { useMemo } from 'react'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { askConfirm } from '@/lib/dialogs'
import { haptics } from '@/lib/haptics'
import type { JoinRequest } from '@/lib/messenger/areas/invites'
import { useByClock } from '@/lib/today'
import { useContactName } from '@/providers/messenger/contact-names'
import { useMessenger } from '@/providers/messenger/context'
import { createFollowed, useFollowed } from '@/providers/messenger/followed'
import { textOf } from '@/router/params'
import { useParams } from '@/router/router'
import { PERSON_INSET, PersonAvatar } from '@/ui/conversation/PersonAvatar'
import { ConversationGate } from '@/ui/gate/ConversationGate'
import { EmptyState } from '@/ui/kit/EmptyState'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { ListScreen } from '@/ui/kit/ListScreen'
import { ROW_PAD } from '@/ui/kit/list-metrics'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import { Txt } from '@/ui/kit/Txt'
import { useAttempt } from '@/ui/kit/useAttempt'
import css from './requests.module.css'

/**
 * One list per conversation id: ask fetches it, and watchJoinRequests reports through changed when
 * it has to be brought up to date.
 */
const requests = createFollowed<JoinRequest[]>({
  ask: (api, id) => api.listJoinRequests(id),
  listen: (api, id, changed) => [api.watchJoinRequests(id, changed)],
  rests: true,
})

/** Who asks to be let into a group or channel. */
export function RequestsScreen() {
  const id = textOf(useParams().id)
  const texts = useI18n().text.requests
  return (
    <ConversationGate id={id} need="members" title={texts.title}>
      <Requests id={id} />
    </ConversationGate>
  )
}

/**
 * Names an attempt and is compared with busy to choose which button spins, so both sides must take
 * the word from here.
 */
const decisionOf = (approve: boolean) => (approve ? 'approve' : 'decline')

function Requests({ id }: { id: string }) {
  const api = useMessenger()
  const { text, fill } = useI18n()
  const { requests: texts, common } = text
  const { value, error, reload, change } = useFollowed(requests, id)
  // The list needs an id for each row, and userId serves as one, which relies on one request per
  // person. A missing value stays null and so differs from an empty list, which means that nobody
  // asks.
  const rows = useMemo(() => value?.map(request => ({ id: request.userId, request })) ?? null, [value])
  const { attempt, busy } = useAttempt()

  // Catches its own failure through attempt, since no row stands behind it. After a failure the
  // list is loaded again, because what it shows may no longer match the server.
  async function decideAll(approve: boolean) {
    const request = () => api.decideAllJoinRequests(id, approve)
    if (await attempt(() => change({ request }), { mark: decisionOf(approve) })) haptics.tap()
    else await reload()
  }

  // Has no attempt of its own: a rejection passes through onDecide to the row, which ends its
  // spinner there and calls onFailed. The tap is therefore felt only after a success.
  async function decide({ userId }: JoinRequest, approve: boolean) {
    const request = () => api.decideJoinRequest(id, userId, approve)
    // Filters the list as it is when this is applied, not the one the row was drawn from, so
    // requests that came in meanwhile are kept.
    const accept = (now: JoinRequest[]) => now.filter(each => each.userId !== userId)
    await change({ request, accept })
    haptics.tap()
  }

  // Builds either of the two rows under the list, which appear from two requests on. Nothing is
  // sent before the question is confirmed, and the question names how many people it concerns.
  // Declining is marked as dangerous in the row and in the question alike.
  const all = (approve: boolean) => {
    const label = approve ? texts.approveAll : texts.declineAll
    const copy = fill(texts.count, { count: rows?.length ?? 0 })
    const confirm = { label, danger: !approve, onPress: () => void decideAll(approve) }
    return (
      <ListRow
        title={label}
        danger={!approve}
        chevron={false}
        loading={busy === decisionOf(approve)}
        disabled={busy !== null}
        onPress={() => askConfirm(label, copy, confirm, common.cancel)}
      />
    )
  }

  return (
    <ListScreen
      title={texts.title}
      rows={rows}
      error={error}
      onRetry={reload}
      inset={PERSON_INSET}
      empty={<EmptyState icon="person-add-outline" title={texts.empty} copy={texts.emptyCopy} />}
      tail={
        rows &&
        rows.length > 1 && (
          <ListGroup inset={ROW_PAD}>
            {all(true)}
            {all(false)}
          </ListGroup>
        )
      }
    >
      {({ request }) => (
        <Request
          request={request}
          locked={busy !== null}
          onDecide={approve => decide(request, approve)}
          onFailed={reload}
        />
      )}
    </ListScreen>
  )
}

/**
 * onDecide has to reject when a decision fails, for the row learns of it in no other way. locked
 * holds while a decision about everybody is running.
 */
type Props = {
  request: JoinRequest
  locked: boolean
  onDecide: (approve: boolean) => Promise<void>
  /** Another admin may have been faster. */
  onFailed: () => unknown
}

function Request({ request, locked, onDecide, onFailed }: Props) {
  const { text, fill } = useI18n()
  const { timeIn } = useFormat()
  const { requests: texts } = text
  const { userId, displayName, velmoId, bio, viaTitle, requestedAt } = request
  // The name from the contacts goes before the one that came with the request.
  const name = useContactName(userId) ?? displayName
  const { attempt, busy } = useAttempt()
  const when = useByClock(() => timeIn(texts.when, { time: requestedAt }))

  // The press is felt at once through select; the tap that confirms it comes from the parent when
  // the server has agreed.
  async function decide(approve: boolean) {
    haptics.select()
    if (!(await attempt(() => onDecide(approve), { mark: decisionOf(approve) }))) onFailed()
  }

  // Both buttons are disabled while either decision runs, but only the pressed one spins. The
  // undefined leaves aria-busy out of the markup instead of writing it as false.
  const button = (approve: boolean) => (
    <Pressable
      className={approve ? css.approve : css.decline}
      disabled={locked || busy !== null}
      aria-busy={busy === decisionOf(approve) || undefined}
      onPress={() => void decide(approve)}
    >
      {busy === decisionOf(approve) && <Spinner size={16} />}
      {approve ? texts.approve : texts.decline}
    </Pressable>
  )
  return (
    <div className={css.request}>
      <PersonAvatar person={request} />
      <div className={css.texts}>
        <Txt numberOfLines={1}>{name}</Txt>
        <Txt variant="callout" tone="muted" numberOfLines={1}>
          {[velmoId && `@${velmoId}`, when].filter(Boolean).join(' · ')}
        </Txt>
        {bio && (
          <Txt variant="callout" numberOfLines={2}>
            {bio}
          </Txt>
        )}
        {viaTitle && (
          <Txt variant="callout" tone="muted" numberOfLines={1}>
            {fill(texts.via, { title: viaTitle })}
          </Txt>
        )}
        <div className={css.buttons}>
          {button(true)}
          {button(false)}
        </div>
      </div>
    </div>
  )
}
