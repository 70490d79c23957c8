/*
 * Draws a row of round channel avatars with their titles, and nothing at all for an empty list. A
 * press opens the channel's first post, since `onOpen` takes a post and not a channel. Channels
 * that one has not joined stand out by a ring and a plus, which is only a mark and no button of
 * its own.
 */
import type { FeedPost } from '@/lib/messenger/areas/channels'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { TabStop } from '@/ui/kit/TabStop'
import { Txt } from '@/ui/kit/Txt'
import { ChannelAvatar } from '../PostParts'
import type { FeedChannel } from './channels'
import css from './layouts.module.css'

/**
 * Each channel must bring at least one post, because `posts[0]` is passed on unchecked.
 */
type Props = { channels: readonly FeedChannel[]; onOpen: (post: FeedPost) => void }

/** The channels of a feed, in circles. */
export const ChannelStrip = ({ channels, onOpen }: Props) =>
  channels.length > 0 && (
    <TabStop className={css.strip}>
      {channels.map(channel => (
        <Pressable
          key={channel.conversationId}
          className={css.circle}
          accessibilityLabel={channel.title}
          onPress={() => onOpen(channel.posts[0]!)}
        >
          <span className={`${css.ring} ${channel.joined ? '' : css.fresh}`}>
            <ChannelAvatar of={channel} size={48} />
            {!channel.joined && <Icon className={css.plus} name="add" size={12} />}
          </span>
          <Txt className={css.name} variant="caption" numberOfLines={1}>
            {channel.title}
          </Txt>
        </Pressable>
      ))}
    </TabStop>
  )
