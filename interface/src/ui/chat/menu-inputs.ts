import type { ChatPrivacy } from '@/lib/messenger/areas/privacy'
import type { ConversationView } from '@/lib/messenger/records/conversation'
import type { MessageView } from '@/lib/messenger/records/message'
import type { PopoverItem } from '@/ui/kit/popover-item'

type OnMessage =
  | 'onReply'
  | 'onQuote'
  | 'onCopy'
  | 'onEdit'
  | 'onDelete'
  | 'onForward'
  | 'onShareLink'
  | 'onSelect'
  | 'onSave'
  | 'onSaveGif'
  | 'onSaveMedia'
  | 'onReport'
  | 'onToggleComments'
  | 'onTogglePin'
  | 'onRetractVote'
  | 'onClosePoll'
  | 'onTranslate'
  | 'onEditPhoto'
  | 'onRemovePhoto'

/** From which the menu of a message makes its rows. A row is there only when its handler is. */
export type MessageActionOptions = { [Name in OnMessage]?: (message: MessageView) => void } & {
  message: MessageView | null
  /** The chat is protected, or the message can be seen once. */
  locked?: boolean
  canDelete?: boolean
  /** May edit what others wrote. */
  canEdit?: boolean
  canCompose?: boolean
  pinnedId?: string | null
  /** What the row about its translation offers. */
  translation?: 'translate' | 'original' | 'translation' | null
}

type OnChat =
  | 'createTopic'
  | 'autoDelete'
  | 'protection'
  | 'translate'
  | 'postQueue'
  | 'suggest'
  | 'rename'
  | 'note'
  | 'importHistory'
  | 'report'
  | 'block'
  | 'leave'

/** From which the menu of a chat's header makes its rows. */
export type ChatMenuInput = Pick<ConversationView, 'canPost' | 'suggestionsOn' | 'myRole'> & {
  kind: ConversationView['kind'] | null
  /** The chat with oneself. */
  saved: boolean
  /** The other person of a direct chat. */
  peerId: string | null
  /** With a bot that I run: it is neither blocked nor reported. */
  ownBot?: boolean
  hasNote: boolean
  mayInfo: boolean
  privacy: ChatPrivacy | null
  /** As it is shown. */
  autoDeleteValue: string
  translate: { can: boolean; on: boolean }
  canCreateTopic: boolean
  /** Of the open topic. */
  topicItems: readonly PopoverItem[]
  on: { [Name in OnChat]?: () => void }
}

type Way =
  | 'camera'
  | 'gallery'
  | 'file'
  | 'mediaFile'
  | 'spreadsheet'
  | 'note'
  | 'poll'
  | 'location'
  | 'games'
  | 'table'

/** What can be attached to a message, and how it is begun. */
export type AttachWays = { [Name in Way]?: () => void }
