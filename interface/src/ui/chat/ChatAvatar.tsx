import { isSavedChat } from '@/lib/messenger/chat-title'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import { AvatarDecor } from '@/ui/orbits/AvatarDecor'

type Shown = Pick<ConversationRow, 'kind' | 'initials' | 'avatarColor' | 'avatarUrl' | 'selfChat' | 'peerId'>

type Props = {
  chat: Shown
  size: number
  online?: boolean
  /** Where its orbit is shown. */
  decoration?: string | null
  /** How large it is in that; its place stays as it is. */
  worn?: number
  video?: string | null
}

/** What a chat looks like, wherever it is named. */
export const ChatAvatar = ({ chat, ...rest }: Props) => (
  <AvatarDecor
    {...rest}
    label={chat.initials || '·'}
    color={chat.avatarColor}
    url={chat.avatarUrl}
    group={chat.kind === 'group'}
    channel={chat.kind === 'channel'}
    saved={isSavedChat(chat)}
  />
)
