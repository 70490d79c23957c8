import { isSavedChat } from '@/lib/messenger/chat-title'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import { Avatar } from '@/ui/kit/Avatar'

type Shown = Pick<ConversationRow, 'kind' | 'initials' | 'avatarColor' | 'avatarUrl' | 'selfChat' | 'peerId'>

type Props = { chat: Shown; size: number; online?: boolean }

/** What a chat looks like, wherever it is named. */
export const ChatAvatar = ({ chat, ...rest }: Props) => (
  <Avatar
    {...rest}
    label={chat.initials || '·'}
    color={chat.avatarColor}
    url={chat.avatarUrl}
    group={chat.kind === 'group'}
    channel={chat.kind === 'channel'}
    saved={isSavedChat(chat)}
  />
)
