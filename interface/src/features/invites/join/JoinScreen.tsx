/*
 * Shows what an invite token leads to and lets the person join, ask to be let in or take that
 * request back. `JoinScreen` follows the preview by token and passes it to `Preview` together with
 * `change`, so each outcome lands in the same value that both read. The next render follows from
 * that value: a pending request swaps the button for a waiting notice and starts a watch for the
 * decision. A token that is malformed or refused ends at the dead link.
 */
import { useEffect, useState } from 'react'
import { SpaceBackdrop } from '@/features/people/entry'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { hasDbCode, isNetworkError } from '@/lib/errors/errors'
import { haptics } from '@/lib/haptics'
import { TOKEN_RULE } from '@/lib/links/invite'
import type { InvitePreview } from '@/lib/messenger/areas/invites'
import { useMessenger } from '@/providers/messenger/context'
import { createFollowed, useFollowed } from '@/providers/messenger/followed'
import { goBack } from '@/router/back'
import { colorForId } from '@/theme/tokens'
import { letterOf } from '@/ui/conversation/PersonAvatar'
import { useOpenConversation } from '@/ui/conversation/useOpenConversation'
import { AdultBadge } from '@/ui/kit/Badge'
import { EmptyState } from '@/ui/kit/EmptyState'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { SPACE_INK, TILE_COLOR } from '@/ui/kit/list-metrics'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { Screen } from '@/ui/kit/Screen'
import { Failed, Loading } from '@/ui/kit/states'
import { Txt } from '@/ui/kit/Txt'
import { useAttempt } from '@/ui/kit/useAttempt'
import { AvatarDecor } from '@/ui/orbits/AvatarDecor'
import css from './join.module.css'

const previews = createFollowed<InvitePreview>({ ask: (api, token) => api.peekInvite(token) })

/**
 * Refusals that concern the link itself. Trying again cannot help with these, so they replace the
 * whole screen, while other errors are reported and leave the preview in place.
 */
const DEAD = ['invite_invalid', 'invite_expired', 'invite_full']

/** Where a link to a group or channel leads, before one joins. */
export function JoinScreen({ token }: { token: string }) {
  const api = useMessenger()
  const { joinLinks } = useI18n().text
  // A malformed token is never counted as loading, so it falls through to the dead link below.
  const good = TOKEN_RULE.test(token)
  const { value, error, loading, reload, change } = useFollowed(previews, token, good && !api.placeholder)
  // Refused at the door, whatever was known of the link.
  const [dead, die] = useState('')

  // An admin may decide while one looks.
  const waitsIn = value?.requested && !value.joined ? value.conversationId : null
  // Watches only while a request is pending. The effect hands back what `watchJoinRequests`
  // returns as its cleanup, so the watch ends once `waitsIn` changes: on joining, on cancelling or
  // with another token. Each event reloads the preview rather than reading the decision from the
  // event.
  useEffect(
    () => (waitsIn ? api.watchJoinRequests(waitsIn, () => void reload()) : undefined),
    [api, waitsIn, reload],
  )

  // `dead` holds the refused token and not a flag, so another token given to this same screen is
  // not taken for dead. A known preview also wins over a later error: a failed reload does not
  // take the screen away.
  if (value && dead !== token)
    return <Preview preview={value} token={token} change={change} onDead={() => die(token)} />
  return (
    <Screen title={joinLinks.inviteLink}>
      {isNetworkError(error) ? (
        <Failed error={error} onRetry={reload} />
      ) : good && loading ? (
        <Loading />
      ) : (
        <DeadLink />
      )}
    </Screen>
  )
}

/**
 * Lookups that failed for a reason other than the network end here too, without a retry, since the
 * link itself is then taken to be at fault.
 */
function DeadLink() {
  const { join, invite } = useI18n().text
  const back = { label: invite.back, onPress: () => goBack() }
  return <EmptyState icon="link" title={join.invalid} copy={join.invalidCopy} action={back} />
}

type Props = {
  preview: InvitePreview
  token: string
  /**
   * Comes from the same `useFollowed` call as `preview`. What it accepts therefore reaches
   * `JoinScreen` as well, which starts or stops the watch by it.
   */
  change: ReturnType<typeof useFollowed<InvitePreview>>['change']
  /** The link lets nobody in any more. */
  onDead: () => void
}

function Preview({ preview, token, change, onDead }: Props) {
  const api = useMessenger()
  const { joinLinks, join, channels } = useI18n().text
  const { attempt, busy } = useAttempt()
  const open = useOpenConversation()
  const { conversationId, kind, description, needsApproval, joined, requested } = preview
  // A kind other than `group` gets the words and the look of a channel.
  const isGroup = kind === 'group'

  // One call serves both ways in, and the outcome tells them apart. `requested` marks the preview
  // as pending, so the person stays here and sees the waiting notice; another outcome opens the
  // conversation under the id from the answer.
  async function enter() {
    const { outcome, conversationId } = await change({
      request: () => api.joinByInvite(token),
      accept: (now, { outcome }) => ({ ...now, requested: outcome === 'requested' }),
    })
    if (outcome === 'requested') haptics.tap()
    else open(conversationId)
  }
  // Swallows a refusal listed in `DEAD`, so `attempt` sees no failure and the dead link takes over
  // in place of an error message. Whatever else goes wrong is thrown on for `attempt` to report.
  async function tryToEnter() {
    await enter().catch(error => {
      if (!DEAD.some(word => hasDbCode(error, word))) throw error
      onDead()
    })
  }
  // Approval comes first: a group that needs it offers to send a request, not to join.
  const way = needsApproval ? join.request : isGroup ? channels.join : channels.subscribe
  function press() {
    if (joined) return open(conversationId)
    // The title for a failure. Asking and joining reuse the label of the button, while subscribing
    // to a channel has a text of its own.
    const title = needsApproval || isGroup ? way : channels.subscribeFailed
    void attempt(tryToEnter, { title, mark: 'join' })
  }
  // Once the request is withdrawn, `requested: false` brings the button back and ends the watch in
  // `JoinScreen`. The tap comes last, so it is felt only if the change went through.
  async function cancel() {
    const request = () => api.cancelJoinRequest(conversationId)
    await change({ request, accept: now => ({ ...now, requested: false }) })
    haptics.tap()
  }

  return (
    <Screen
      narrow
      title={joinLinks.inviteLink}
      tint={SPACE_INK.text}
      backdrop={<SpaceBackdrop decoration={isGroup ? 'teal' : 'velmo'} />}
    >
      <div className={css.content}>
        <Hero preview={preview} />
        {description && (
          <ListGroup tone="space">
            <ListRow title={description} titleLines={0} />
          </ListGroup>
        )}
        {requested && !joined ? (
          <ListGroup tone="space">
            <ListRow
              icon="time"
              tint={TILE_COLOR.orange}
              title={join.requested}
              subtitle={isGroup ? join.requestedCopyGroup : join.requestedCopy}
              subtitleLines={0}
            />
            <ListRow
              danger
              chevron={false}
              title={join.cancel}
              loading={busy === 'cancel'}
              onPress={() => void attempt(cancel, { mark: 'cancel' })}
            />
          </ListGroup>
        ) : (
          <>
            {needsApproval && !joined && (
              <ListGroup tone="space">
                <ListRow
                  icon="person-add"
                  tint={TILE_COLOR.orange}
                  title={joinLinks.approve}
                  subtitle={joinLinks.approveCopy}
                  subtitleLines={0}
                />
              </ListGroup>
            )}
            <PrimaryButton
              label={joined ? channels.openChannel : way}
              loading={busy === 'join'}
              onPress={press}
            />
          </>
        )}
      </div>
    </Screen>
  )
}

function Hero({ preview }: { preview: InvitePreview }) {
  const { join, privacy } = useI18n().text
  const { members, subscribers } = useFormat()
  const { conversationId, kind, title, avatarUrl, adult } = preview
  const isGroup = kind === 'group'
  // `subscribers` carries the count for both kinds; only the wording differs, so 5 is put as
  // members for a group and as subscribers for a channel.
  const count = (isGroup ? members : subscribers)(preview.subscribers)
  return (
    <div className={css.hero}>
      <AvatarDecor
        size={112}
        decoration={isGroup ? 'teal' : 'velmo'}
        label={letterOf(title)}
        color={colorForId(conversationId)}
        url={avatarUrl}
        group={isGroup}
        channel={!isGroup}
      />
      <Txt variant="title" role="heading" aria-level={2} numberOfLines={2}>
        {title}
      </Txt>
      <Txt variant="callout" tone="muted">
        {`${isGroup ? join.group : join.channel} · ${count}`}
      </Txt>
      {adult && <AdultBadge label={privacy.badge} />}
    </div>
  )
}
