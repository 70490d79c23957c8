/*
 * Lists the conversations from the chat list provider under a title, one row for each, and a press
 * pushes that chat's route. Only the subtitle is worked out here, from the row's preview fields;
 * the rest goes to the kit components as it stands. With no conversations just the header is
 * drawn.
 */
import { useI18n } from '@/i18n/i18n'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import { useConversations } from '@/providers/messenger/chat-list/chat-list'
import { router } from '@/router/router'
import { Avatar } from '@/ui/kit/Avatar'
import { Badge } from '@/ui/kit/Badge'
import { ListAvatar, ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { avatarInset, avatarSlot } from '@/ui/kit/list-metrics'
import { ScreenHeader } from '@/ui/kit/ScreenHeader'
import css from './PlainChats.module.css'

const AVATAR = 48

/** All chats with their last words and how many are unread. */
export function PlainChats() {
  const { text } = useI18n()
  const { items } = useConversations()
  const media: Record<string, string> = {
    sticker: text.chats.previewSticker,
    image: text.chats.previewPhoto,
    video: text.chats.previewVideo,
    audio: text.chats.previewVoice,
    file: text.chats.previewFile,
  }
  const previewOf = ({ preview, previewType = 'text', previewAuthor, previewMine }: ConversationRow) => {
    // A sticker shows its label even when the row carries a preview text. Other types prefer their
    // text, so an image with the preview "Sunset" reads "Sunset" and one without falls back to the
    // photo label. The type 'text' has no entry in `media`, so an empty preview leaves nothing.
    const words = (previewType !== 'sticker' && preview) || media[previewType]
    if (!words) return text.chats.noMessages
    // For the person's own message `previewAuthor` is not looked at. Without an author the words
    // stand alone, with no colon.
    const author = previewMine ? text.chats.you : previewAuthor
    return author ? `${author}: ${words}` : words
  }
  return (
    <main className={css.screen}>
      <ScreenHeader title={text.chats.title} />
      {items.length > 0 && (
        <ListGroup inset={avatarInset(avatarSlot(AVATAR))}>
          {items.map(row => (
            <ListRow
              key={row.id}
              left={
                <ListAvatar size={AVATAR}>
                  <Avatar
                    size={AVATAR}
                    label={row.initials}
                    color={row.avatarColor}
                    url={row.avatarUrl}
                    group={row.kind === 'group'}
                    channel={row.kind === 'channel'}
                  />
                </ListAvatar>
              }
              title={row.title}
              subtitle={previewOf(row)}
              accessory={<Badge count={row.unread} />}
              onPress={() => router.push({ pathname: '/chat/[id]', params: { id: row.id } })}
            />
          ))}
        </ListGroup>
      )}
    </main>
  )
}
