import { useFormat } from '@/i18n/format'
import { useStartI18n } from '@/i18n/start'
import type { ChannelCard } from '@/lib/messenger/areas/channels'
import { colorForId } from '@/theme/tokens'
import { VerifiedBadge } from '@/ui/badges/VerifiedBadge'
import { Avatar } from '@/ui/kit/Avatar'
import { AdultBadge, Badge } from '@/ui/kit/Badge'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt } from '@/ui/kit/Txt'
import { Searched } from '@/ui/text/Found'
import css from './entries.module.css'
import { AVATAR } from './metrics'

type ArchiveProps = { count: number; unread: number; onPress: () => void }

/** Leads into the archive. */
export function ArchiveEntry({ count, unread, onPress }: ArchiveProps) {
  const { chats } = useStartI18n().text
  const many = useFormat().chats(count)
  return (
    <Pressable
      className={css.entry}
      accessibilityLabel={`${chats.archiveTitle}, ${many}`}
      onPress={() => onPress()}
    >
      <span className={css.icon}>
        <Icon name="archive" size={24} />
      </span>
      <span className={css.texts}>
        <Txt variant="bodyStrong">{chats.archiveTitle}</Txt>
        <Txt variant="callout" tone="muted">
          {many}
        </Txt>
      </span>
      <Badge count={unread} tone="muted" />
    </Pressable>
  )
}

/** Leads out of it. */
export function ArchiveBack({ onPress }: { onPress: () => void }) {
  const { chats } = useStartI18n().text
  return (
    <Pressable className={css.back} onPress={() => onPress()}>
      <Icon name="chevron-back" size={22} />
      <Txt className={css.backLabel}>{chats.archiveBack}</Txt>
      <Txt className={css.caption} variant="caption" tone="faint">
        {chats.archiveTitle}
      </Txt>
    </Pressable>
  )
}

/** A public channel or group, found or offered. */
type ChannelProps = { channel: ChannelCard; query?: string; onPress: () => void }

export function ChannelEntry({ channel, query = '', onPress }: ChannelProps) {
  const { privacy, channels } = useStartI18n().text
  const format = useFormat()
  const { id, title, kind, handle, subscribers } = channel
  const many = kind === 'group' ? format.members(subscribers) : format.subscribers(subscribers)
  return (
    <Pressable className={css.entry} onPress={() => onPress()}>
      <Avatar
        size={AVATAR}
        label={[...title][0]?.toUpperCase() ?? '?'}
        color={colorForId(id)}
        url={channel.avatarUrl}
        group={kind === 'group'}
        channel={kind === 'channel'}
      />
      <span className={css.texts}>
        <span className={css.named}>
          <Txt variant="bodyStrong" numberOfLines={1}>
            <Searched text={title} query={query} />
          </Txt>
          <VerifiedBadge conversationId={id} size={15} />
          {channel.adult && <AdultBadge label={privacy.badge} />}
        </span>
        <Txt variant="callout" tone="muted" numberOfLines={1}>
          @<Searched text={handle} query={query.replace(/^@/, '')} /> · {many}
        </Txt>
      </span>
      {channel.joined && (
        <Icon className={css.joined} name="checkmark" size={20} accessibilityLabel={channels.joinedLabel} />
      )}
    </Pressable>
  )
}
