import { SharedMediaSection } from '@/features/shared-media/entry'
import { useI18n } from '@/i18n/i18n'
import { describeLink } from '@/lib/links/links'
import { copyLink } from '@/lib/share-sheet'
import { openProfileLink } from '@/router/open-link'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { RowSign } from './ProfileScreen'
import type { Shown } from './usePerson'

export function PersonRows({ person, chat, space }: Shown & { isMe: boolean }) {
  const { invite, person: texts, profile } = useI18n().text
  const { velmoId, bio, links = [] } = person
  const handle = `@${velmoId}`
  const tone = space ? 'space' : 'default'
  return (
    <>
      <ListGroup tone={tone}>
        <ListRow
          title={handle}
          subtitle={profile.idLabel}
          accessory={<RowSign name="copy-outline" />}
          accessibilityLabel={`${invite.copyId}: ${handle}`}
          onPress={() => void copyLink(handle, invite.copiedId)}
        />
        {bio && <ListRow title={bio} titleLines={0} subtitle={texts.bio} />}
      </ListGroup>
      {links.length > 0 && (
        <ListGroup tone={tone}>
          {links.map((link, n) => (
            <ListRow
              key={n}
              title={describeLink(link).label}
              accessory={<RowSign name="open-outline" />}
              onPress={() => openProfileLink(link)}
            />
          ))}
        </ListGroup>
      )}
      {chat && <SharedMediaSection conversationId={chat.id} tone={tone} />}
    </>
  )
}
