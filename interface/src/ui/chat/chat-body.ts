import { createContext, type RefObject, useContext } from 'react'
import type { UiDictionary } from '@/i18n/dictionary'
import type { MessengerApi } from '@/lib/messenger/api'
import type { ChatPrivacy } from '@/lib/messenger/areas/privacy'
import type { Topic } from '@/lib/messenger/areas/topics'
import type { HistoryRow } from '@/lib/messenger/history-rows'
import type { ConversationView } from '@/lib/messenger/records/conversation'
import type { MessageView } from '@/lib/messenger/records/message'
import type { Profile } from '@/lib/messenger/records/person'
import type { Readable } from '@/lib/store'
import type { ChatSession } from '@/providers/messenger/chat/session'
import type { ComposerHandle } from '@/ui/composer/composer-props'
import type { ChatActions } from './chat-actions'
import type { ChatPlace, PaneWays } from './chat-props'
import type { MessageListHandle } from './MessageList'
import type { ChatPart } from './parts'

/** Open panels, menus and viewers. */
export type Layer =
  | 'recording'
  | 'viewOnce'
  | 'photos'
  | 'album'
  | 'actions'
  | 'menu'
  | 'mentions'
  | 'bots'
  | 'search'
  | 'stickers'
  | 'attach'
  | 'noteRecorder'
  | 'reactions'
  | 'notSent'
  | 'forward'
  | 'headerMenu'
  | 'effect'

/** What handlers may change. */
export type Held = {
  reply: MessageView | null
  /** Counts only while it belongs to the reply. */
  quote: { id: string; text: string } | null
  editing: MessageView | null
  /** Ids of the stickers that go out with the next text. */
  pinned: readonly string[]
  /** The messages that are selected, by id; null: nothing is being selected. */
  selection: ReadonlyMap<string, MessageView> | null
  /** The message whose menu is open. */
  picked: string | null
  /** The message that somebody has jumped to. */
  flash: string | null
}

export type ChatNow = Held & {
  session: ChatSession
  conversation: ConversationView | null
  view: 'missing' | 'topics' | 'loading' | 'failed' | 'join' | 'bot' | 'empty' | 'messages'
  /** The topic on the screen, once it is known; never the general one. */
  shownTopic?: Topic
  /** The message that the history stands around. */
  focus: string | null
  share?: string
  openComments?: string
  covered: boolean
  /** Null while nobody knows, and where there is no such choice. */
  privacy: ChatPrivacy | null
  /** Nothing may be copied, saved, forwarded or photographed. */
  guarded: boolean
  canCompose: boolean
  /** Newest first. */
  rows: readonly HistoryRow[]
  layers: ReadonlySet<Layer>
  /** What lies over the ends of the list, and the header's lower edge in the window. */
  space: { top: number; bottom: number; ceiling: number }
}

/** One open chat: the same object for as long as it is on the screen. */
export type ChatBody = {
  readonly id: string
  readonly chatKey: string
  readonly embedded: boolean
  readonly topic?: string
  /** As `useChat` takes it. */
  readonly topicId?: string | null
  /** What the features add to it. */
  readonly parts: readonly ChatPart[]
  /** For handlers, when they run. */
  now(): ChatNow
  text(): UiDictionary
  api(): MessengerApi
  me(): Profile | null
  /** For views: they draw again when what they pick has changed. A record of picked values counts by its fields. */
  use<T>(pick: (now: ChatNow) => T): T
  set(change: Partial<Held>): void
  /**
   * `close` runs when Escape or another panel wants the layer gone; the answer tells that it is. A view that the layer
   * itself takes away can't hold it open: begin such a one where the button is pressed.
   */
  open(layer: Layer, close: () => void): () => void
  /** False when it isn't open. */
  close(layer: Layer): boolean
  /** What the pane around it opens and closes; a screen of its own has none of it. */
  pane(): PaneWays
  move(to: ChatPlace, how?: 'push' | 'replace'): void
  /** Acts once. */
  leaveTopic(): void
  /** Loads the history around a message, without leaving the screen; null: the newest. */
  focusLocally(id: string | null): void
  /** False when it isn't among the rows. */
  reveal(id: string): boolean
  /** Reveals it, or loads the history around it. */
  showMessage(id: string): void
  scrollToNewest(): void
  /** And clears both. */
  takeReply(): { replyTo: string | null; quote: string | null }
  readonly composer: RefObject<ComposerHandle | null>
  readonly list: RefObject<MessageListHandle | null>
  /** What can be read now, oldest first. It changes when scrolling rests. */
  readonly inView: Readable<readonly HistoryRow[]>
  readonly actions: ChatActions
}

export const BodyContext = createContext<ChatBody | null>(null)

export function useBody(): ChatBody {
  const body = useContext(BodyContext)
  if (!body) throw new Error('useBody works inside a chat alone')
  return body
}
