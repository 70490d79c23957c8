/*
 * Finds a conversation by the route's id or by the id of a pane, and shows a group's or channel's
 * page in a common frame. A direct chat is handed over to the person's view: inside the pane when
 * there is one, by a change of route otherwise. Until the conversation has loaded, its row in the
 * chat list supplies the title and orbit. The loaded conversation, its reload function and the
 * actions made from both are then shared by the head, the tiles and the rows.
 */
import { useEffect } from 'react'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import type { ConversationView } from '@/lib/messenger/records/conversation'
import { may } from '@/lib/messenger/rights'
import { orbitForConversation } from '@/lib/orbits/orbits'
import { useListedChat } from '@/providers/messenger/chat-list/chat-list'
import { textOf } from '@/router/params'
import { router, useParams } from '@/router/router'
import { StatusBadge, useBadgeOf } from '@/ui/badges/StatusBadge'
import { VerifiedBadge } from '@/ui/badges/VerifiedBadge'
import { useConversation } from '@/ui/conversation/useConversation'
import { useConversationActions } from '@/ui/conversation/useConversationActions'
import { AdultBadge } from '@/ui/kit/Badge'
import { EmptyState } from '@/ui/kit/EmptyState'
import { Failed, Loading } from '@/ui/kit/states'
import { Txt } from '@/ui/kit/Txt'
import { AboutActions } from './AboutActions'
import { AboutRows } from './AboutRows'
import { PersonView } from './PersonView'
import { ProfileAvatar } from './ProfileAvatar'
import { ProfileFrame, ProfileHead } from './ProfileFrame'

/**
 * With paneId the view is shown in a pane and leaves the route alone; without it, the id comes
 * from the route.
 */
type Props = { paneId?: string; onClose?: () => void }

/** What a group or a channel is, and what one may do with it. A direct chat shows the person. */
export function AboutView({ paneId, onClose }: Props) {
  const routeId = textOf(useParams().id)
  const id = paneId ?? routeId
  const { about, channels } = useI18n().text
  const { conversation, missing, error, reload } = useConversation(id)
  const row = useListedChat(chat => chat.id === id)
  // The loaded record wins over the list's row, which only bridges the wait. Either may be absent.
  const known = conversation ?? row
  const peerId = conversation?.kind === 'dm' ? conversation.peerId : undefined

  // Replacing the route, not pushing one, keeps this page out of the way back; otherwise going
  // back would land here and be sent on again.
  useEffect(() => {
    if (peerId && !paneId) router.replace({ pathname: '/person/[id]', params: { id: peerId } })
  }, [peerId, paneId])
  // Stands after the hooks, so their order holds when a conversation turns out to be a direct
  // chat. On a route nothing is drawn while the effect above moves on.
  if (peerId) return paneId ? <PersonView paneId={peerId} onClose={onClose} /> : null

  // A direct chat that gets this far has no peerId, so there is no person to show and it counts as
  // missing.
  const gone = missing || conversation?.kind === 'dm'
  // An error matters only while nothing is loaded; when a later reload fails, the conversation
  // already shown stays.
  const lost = !conversation && error !== null
  // An unknown kind falls back to "dm" and so to no title, instead of calling a channel a group
  // before its kind is known.
  const title = { dm: '', group: channels.groupAction, channel: channels.newAction }[known?.kind ?? 'dm']
  return (
    <ProfileFrame title={title} orbit={gone || lost ? null : orbitForConversation(known)} onClose={onClose}>
      {gone ? (
        <EmptyState icon="chatbubbles-outline" title={about.missing} copy={about.missingCopy} />
      ) : conversation ? (
        <About key={id} conversation={conversation} reload={reload} />
      ) : lost ? (
        <Failed error={error} onRetry={reload} />
      ) : (
        <Loading />
      )}
    </ProfileFrame>
  )
}

type AboutProps = { conversation: ConversationView; reload: () => Promise<unknown> }

function About({ conversation, reload }: AboutProps) {
  const { text } = useI18n()
  const format = useFormat()
  const { id, kind, title, membersCount, adult } = conversation
  // Gets reload too, so that actions can refresh the same record that the avatar refreshes after a
  // change of picture.
  const actions = useConversationActions(conversation, reload)
  // Only a channel's id is looked up; a group passes null, as the hook itself can't be left out.
  const badge = useBadgeOf(kind === 'channel' ? id : null)
  const orbit = orbitForConversation(conversation)
  const space = orbit !== null
  const count = kind === 'channel' ? format.subscribers : format.members
  return (
    <>
      <ProfileHead
        enters
        avatar={
          <ProfileAvatar
            of={{ conversation: id }}
            size={112}
            label={conversation.initials}
            color={conversation.avatarColor}
            url={conversation.avatarUrl}
            decoration={orbit}
            group={kind === 'group'}
            channel={kind === 'channel'}
            editTarget={may(conversation, 'info') ? id : undefined}
            onChanged={reload}
          />
        }
        name={title || text.chat.fallbackTitle}
        marks={
          <>
            <VerifiedBadge conversationId={id} size={20} explain />
            {adult && <AdultBadge label={text.privacy.badge} />}
          </>
        }
      >
        {badge && <StatusBadge code={badge} />}
        <Txt tone="muted">{count(membersCount)}</Txt>
        <AboutActions conversation={conversation} actions={actions} space={space} />
      </ProfileHead>
      <AboutRows conversation={conversation} actions={actions} space={space} />
    </>
  )
}
