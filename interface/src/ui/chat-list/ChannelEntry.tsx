/*
 * Draws one row for a channel or group: avatar, title, badges, handle with its member count, and a
 * checkmark if the user has joined. The search text is passed to both title and handle so that
 * matches can be marked, and a press is left to the caller.
 */
import { useFormat } from '@/i18n/format'
import { useStartI18n } from '@/i18n/start'
import type { ChannelCard } from '@/lib/messenger/areas/channels'
import { colorForId } from '@/theme/tokens'
import { VerifiedBadge } from '@/ui/badges/VerifiedBadge'
import { Avatar } from '@/ui/kit/Avatar'
import { AdultBadge } from '@/ui/kit/Badge'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt } from '@/ui/kit/Txt'
import { Searched } from '@/ui/text/Found'
import css from './entries.module.css'
import { AVATAR } from './metrics'

type Props = { channel: ChannelCard; query?: string; onPress: () => void }

/** A public channel or group, found or offered. */
export function ChannelEntry({ channel, query = '', onPress }: Props) {
  const { privacy, channels } = useStartI18n().text
  const format = useFormat()
  // The avatar's letter comes from `[...title]`, which splits by code point, so an emoji is not
  // cut into half a surrogate pair. An empty title gives "?".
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
