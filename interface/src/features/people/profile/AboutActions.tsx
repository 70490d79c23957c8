/*
 * Builds the row of tiles under the name of a group or channel, and the sheet behind the "more"
 * tile. What is offered follows from the conversation's kind, one's role in it, the presence of a
 * link and what the messenger can do. The rule for leaving is a hook of its own, so that the sheet
 * here and the rows further down the page agree on it.
 */
import { useState } from 'react'
import { startCall } from '@/features/call/entry'
import { useI18n } from '@/i18n/i18n'
import { shortLink } from '@/lib/links/invite'
import { canDo } from '@/lib/messenger/not-ready'
import type { ConversationView } from '@/lib/messenger/records/conversation'
import { useMessenger } from '@/providers/messenger/context'
import type { ConversationActions } from '@/ui/conversation/useConversationActions'
import { ActionSheet, type SheetAction } from '@/ui/kit/ActionSheet'
import { HeroAction, HeroActions } from './HeroAction'

type Props = {
  conversation: ConversationView
  actions: ConversationActions
  /** Stands over the sky of an orbit. */
  space: boolean
}

/** How one gets out of a group or a channel, if one may. */
export function useWayOut({ kind, myRole }: ConversationView, { on }: ConversationActions) {
  const api = useMessenger()
  const { about, channels } = useI18n().text
  const isChannel = kind === 'channel'
  // Channels and groups are left through different messenger methods, so the one that fits the
  // kind is checked.
  const canLeave = canDo(api, isChannel ? 'unsubscribeChannel' : 'leaveGroup')
  // An owner gets no way out and is offered deletion in the sheet instead; somebody without a role
  // has nothing to leave. Callers must expect null.
  if (!on || !myRole || myRole === 'owner' || !canLeave) return null
  return isChannel
    ? { label: channels.unsubscribe, onPress: on.unsubscribe }
    : { label: about.leaveGroup, onPress: on.leaveGroup }
}

/**
 * Collects the entries of the sheet. Leaving and deleting never appear together, since the first
 * is refused to an owner and the second needs one.
 */
function useMore({ conversation, actions }: Props): SheetAction[] {
  const { invite, about, channels } = useI18n().text
  const { kind, myRole } = conversation
  const wayOut = useWayOut(conversation, actions)
  const deleteLabel = kind === 'channel' ? channels.deleteChannel : about.deleteGroup
  // Each entry is either an action or the falsy value its condition stopped at, and the filter
  // takes those out. The owner of a group with a link gets copy and remove; an ordinary member who
  // may leave gets copy and leave.
  return [
    actions.link && {
      key: 'copy',
      icon: 'copy-outline' as const,
      label: invite.copy,
      onPress: actions.copyLink,
    },
    wayOut && { ...wayOut, key: 'leave', icon: 'exit-outline' as const, danger: true },
    myRole === 'owner' && {
      key: 'remove',
      icon: 'trash-outline' as const,
      label: deleteLabel,
      danger: true,
      onPress: actions.on?.remove,
    },
  ].filter(action => action !== null && action !== false && action !== '')
}

export function AboutActions(props: Props) {
  const { conversation, actions, space } = props
  const { text } = useI18n()
  const { id, kind, title } = conversation
  // The sound tile is a switch that is on when not muted, hence checked is the opposite of this.
  // Its spoken label stays the same in both states, so that only the switch state changes.
  const { muted } = actions
  // Also decides whether the "more" tile is drawn, so an empty sheet can't be opened.
  const more = useMore(props)
  const [isOpen, open] = useState(false)
  return (
    <>
      <HeroActions>
        <HeroAction
          icon={muted ? 'notifications-off' : 'notifications'}
          label={muted ? text.about.soundOff : text.about.sound}
          accessibilityLabel={text.about.sound}
          checked={!muted}
          space={space}
          onPress={() => void actions.on?.toggleMute()}
        />
        {kind === 'group' && (
          <HeroAction
            icon="call"
            label={text.calls.titleFallback}
            space={space}
            onPress={() => startCall(id, false)}
          />
        )}
        {actions.link && (
          <HeroAction icon="share-outline" label={text.invite.share} space={space} onPress={actions.share} />
        )}
        {more.length > 0 && (
          <HeroAction
            icon="ellipsis-horizontal"
            label={text.chat.more}
            space={space}
            onPress={() => open(true)}
          />
        )}
      </HeroActions>
      <ActionSheet
        visible={isOpen}
        title={title || text.chat.fallbackTitle}
        copy={shortLink(actions.link)}
        actions={more}
        onClose={() => open(false)}
      />
    </>
  )
}
