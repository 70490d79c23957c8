/*
 * Lists the rows that lead on to other administration screens, each with a short summary of what
 * is set there. Rows depend on the viewer's rights and on whether the channel is closed, except
 * the one for admins, which is always there. Nothing is changed here: a press pushes a route with
 * the conversation's id.
 */
import { useI18n } from '@/i18n/i18n'
import { isClosedChannel } from '@/lib/messenger/closed-channel'
import type { ConversationView } from '@/lib/messenger/records/conversation'
import { may } from '@/lib/messenger/rights'
import { router } from '@/router/router'
import type { ConversationActions } from '@/ui/conversation/useConversationActions'
import { useInvites } from '@/ui/conversation/useInvites'
import { useRequestsRow } from '@/ui/conversation/useRequestsRow'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { TILE_COLOR } from '@/ui/kit/list-metrics'

type Props = { conversation: ConversationView; actions: ConversationActions }

/** To the screens where the rest is done. */
export function Ways({ conversation, actions }: Props) {
  // The texts for `handle` are renamed to `address` because the conversation's own `handle` takes
  // that name below.
  const { about, channelType, handle: address, members, joinLinks } = useI18n().text
  const { id, kind, handle, adminsCount } = conversation
  const info = may(conversation, 'info')
  const isClosed = isClosedChannel(conversation)
  const invites = may(conversation, 'invite')
  // Revoked links don't count: three links with one revoked give 2. The count is undefined until
  // the list has a value, and the row turns 0 into undefined as well, so no zero is shown.
  const links = useInvites(id, invites).value?.filter(({ revokedAt }) => !revokedAt).length
  // Comes from a hook, so it is made up here on each render and merely placed among the rows
  // below.
  const requests = useRequestsRow(conversation, actions.primary?.needsApproval)
  const title = handle ? `@${handle}` : address.set
  return (
    <ListGroup>
      {info && kind === 'channel' && (
        <ListRow
          icon={isClosed ? 'lock-closed' : 'globe'}
          tint={TILE_COLOR.blue}
          title={channelType.title}
          value={isClosed ? channelType.private : channelType.public}
          onPress={() => router.push({ pathname: '/channel-type/[id]', params: { id } })}
        />
      )}
      {info && !isClosed && (
        <ListRow
          icon="at"
          tint={TILE_COLOR.teal}
          title={title}
          subtitle={about.publicAddress}
          accessibilityLabel={`${about.publicAddress}: ${title}`}
          onPress={() => router.push({ pathname: '/handle/[id]', params: { id, current: handle ?? '' } })}
        />
      )}
      {invites && (
        <ListRow
          icon="link"
          tint={TILE_COLOR.indigo}
          title={joinLinks.title}
          value={links || undefined}
          onPress={() => router.push({ pathname: '/invites/[id]', params: { id } })}
        />
      )}
      {requests}
      <ListRow
        icon="shield-checkmark"
        tint={TILE_COLOR.green}
        title={about.admins}
        value={adminsCount}
        onPress={() => router.push({ pathname: '/members/[id]', params: { id, filter: 'admins' } })}
      />
      {may(conversation, 'members') && (
        <ListRow
          icon="hand-left"
          tint={TILE_COLOR.red}
          title={members.bans}
          onPress={() => router.push({ pathname: '/bans/[id]', params: { id } })}
        />
      )}
    </ListGroup>
  )
}
