/*
 * Lists what stands below the head of a group or channel: link and description, people and
 * management, shared media, and the way out. The outer component decides which sections appear,
 * and each section then picks its own rows from the same conversation and actions. Rights come
 * from two sources: canManage governs the management rows, and the "info" right governs the offer
 * to add a description. The space flag gives the groups their tone over an orbit.
 */
import { SharedMediaSection } from '@/features/shared-media/entry'
import { useI18n } from '@/i18n/i18n'
import { shortLink } from '@/lib/links/invite'
import { describeLink } from '@/lib/links/links'
import type { ConversationView } from '@/lib/messenger/records/conversation'
import { may } from '@/lib/messenger/rights'
import { openProfileLink } from '@/router/open-link'
import { router } from '@/router/router'
import type { ConversationActions } from '@/ui/conversation/useConversationActions'
import { useRequestsRow } from '@/ui/conversation/useRequestsRow'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { ROW_PAD, TILE_COLOR } from '@/ui/kit/list-metrics'
import { useWayOut } from './AboutActions'
import { splitDescription } from './description'
import { RowSign } from './ProfileFrame'

type Props = { conversation: ConversationView; actions: ConversationActions; space: boolean }

export function AboutRows(props: Props) {
  const { conversation, actions, space } = props
  // The same rule as in the sheet of tiles, so leaving is offered in both places or in neither.
  const wayOut = useWayOut(conversation, actions)
  // Only an explicit false takes management away; an undefined canManage counts as allowed.
  const manages = conversation.canManage !== false
  // Keeps the description section for those who may write one even when there is neither link nor
  // text yet; otherwise it would be an empty group.
  const describes = may(conversation, 'info')
  const tone = space ? 'space' : 'default'
  return (
    <>
      {(actions.link || conversation.description || describes) && <Description {...props} />}
      {(conversation.kind === 'group' || manages) && <People {...props} />}
      <SharedMediaSection conversationId={conversation.id} tone={tone} />
      {wayOut && (
        <ListGroup tone={tone}>
          <ListRow title={wayOut.label} danger chevron={false} onPress={wayOut.onPress} />
        </ListGroup>
      )}
    </>
  )
}

/** Where it is found, and what it says of itself. */
function Description({ conversation, actions, space }: Props) {
  const { about, channels, invite, joinLinks } = useI18n().text
  const { id, description = '' } = conversation
  // Text and links come apart here, so that each link gets a row of its own that can be pressed.
  // The offer to add a description looks at the undivided string, so a description made up only of
  // links does not bring it up.
  const { text, links } = splitDescription(description)
  // Serves as the title only. Copying and sharing go through actions, which do not take this
  // shortened form.
  const link = shortLink(actions.link)
  return (
    <ListGroup inset={ROW_PAD} tone={space ? 'space' : 'default'}>
      {link && (
        <ListRow
          title={link}
          titleLines={actions.isInvite ? 2 : 1}
          subtitle={actions.isInvite ? joinLinks.inviteLink : about.link}
          accessory={<RowSign name="copy-outline" label={invite.copy} />}
          onPress={actions.copyLink}
          onLongPress={actions.share}
        />
      )}
      {text && <ListRow title={text} titleLines={0} subtitle={channels.aboutLabel} />}
      {links.map((each, n) => (
        <ListRow
          key={n}
          title={describeLink(each).label}
          accessory={<RowSign name="open-outline" />}
          onPress={() => openProfileLink(each)}
        />
      ))}
      {!description && may(conversation, 'info') && (
        <ListRow
          title={about.addDescription}
          onPress={() => router.push({ pathname: '/manage/[id]', params: { id } })}
        />
      )}
    </ListGroup>
  )
}

/** Who is in it and who runs it. */
function People({ conversation, actions, space }: Props) {
  const { about, members } = useI18n().text
  const { id, kind, adminsCount, membersCount } = conversation
  const isChannel = kind === 'channel'
  // Must match the test in AboutRows. A group's members are shown even to those who don't manage
  // it, while a channel without management never gets this section, so its subscribers row is for
  // managers only.
  const manages = conversation.canManage !== false
  // Called for groups and channels alike, since a hook can't depend on the kind. Whatever it
  // returns is placed after the members row.
  const requests = useRequestsRow(conversation, actions.primary?.needsApproval)
  return (
    <ListGroup tone={space ? 'space' : 'default'}>
      {manages && (
        <ListRow
          icon="shield-checkmark"
          tint={TILE_COLOR.green}
          title={about.admins}
          value={adminsCount}
          onPress={() => router.push({ pathname: '/members/[id]', params: { id, filter: 'admins' } })}
        />
      )}
      <ListRow
        icon="people"
        tint={TILE_COLOR.blue}
        title={isChannel ? about.subscribers : members.title}
        value={membersCount}
        onPress={() => router.push({ pathname: '/members/[id]', params: { id } })}
      />
      {requests}
      {isChannel && manages && (
        <ListRow
          icon="stats-chart"
          tint={TILE_COLOR.purple}
          title={about.stats}
          onPress={() => router.push({ pathname: '/stats/[id]', params: { id } })}
        />
      )}
      {manages && (
        <ListRow
          icon="settings"
          tint={TILE_COLOR.gray}
          title={isChannel ? about.channelSettings : about.groupSettings}
          onPress={() => router.push({ pathname: '/manage/[id]', params: { id } })}
        />
      )}
    </ListGroup>
  )
}
