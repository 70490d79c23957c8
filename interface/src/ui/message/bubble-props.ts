import type { MessageView } from '@/lib/messenger/records/message'
import { sameValue } from '@/lib/same-value'
import type { Rect } from '@/ui/kit/measure'

/**
 * The bubble goes on calling the callbacks of its last drawing, so that a chat may be drawn again without its
 * bubbles: a callback may keep its message's id and nothing else.
 */
export type BubbleProps = {
  message: MessageView
  conversationId: string
  /** The message that this one answers, the same object until it changes. */
  parent?: MessageView
  /** It is still being looked for. */
  parentPending?: boolean
  /** Begins a series: the sender's name stands above it. */
  headed?: boolean
  /** Ends a series: it has the tail and the avatar. */
  tailed?: boolean
  /** A channel's post: it has no side of its own and takes the whole lane. */
  feed?: boolean
  /** The avatar is the sender's and not the chat's. */
  perAuthor?: boolean
  /** The chat's avatar. */
  peerLabel?: string
  peerColor?: string
  peerUrl?: string | null
  /** It came while the chat was open. */
  fresh?: boolean
  /** Somebody jumped to it. */
  flash?: boolean
  /** Searched words to mark. */
  searchHighlight?: string
  showViews?: boolean
  /** In place of the message's own count. */
  views?: number
  translated?: string
  /** In place of the translation. */
  showOriginal?: boolean
  /** The emoji of a double tap; absent while double taps are off. */
  quickReaction?: string
  /** The part of its file that has been downloaded. */
  downloading?: number
  /** The bot's button that waits for an answer: "row:column". */
  botBusy?: string | null
  /** Its menu is open. It rises by `--menu-lift` of what is around it, so that it isn't drawn for that. */
  picking?: boolean
  /** Another one's menu is open. */
  dimmed?: boolean

  onReact(emoji: string, sticker: string | null): void
  onLink(url: string): void

  // There while the action is allowed: the bubble is drawn again when one comes or goes.
  onJump?(): void
  onOpenAuthor?(): void
  onOpenForward?(): void
  onSwipeReply?(): void
  onOpenStickerPack?(): void
  onSaveFile?(): void
  onOpenStickers?(): void
  onOpenViewOnce?(): void
  onComments?(): void
  onToggleOriginal?(): void
  /** Where on the page it was pressed. */
  onReplayEffect?(at: { x: number; y: number }): void
  onVotePoll?(choices: number[]): Promise<void>
  onBotButton?(row: number, column: number): void

  // There or not for the whole life of a row.
  onTag?(tag: string): void
  onMention?(id: string): void
  onPlayLink?(embed: string, url: string): void
  /** The upper edge of the pressed bubble; none for a tall one. */
  onActions?(top?: number): void
  onMore?(): void
  onFailed?(): void
  /** True while a swipe has the finger: nothing else may follow it. */
  onSwipeHold?(held: boolean): void
  /** Where the picked bubble and its row of reactions have come to stand, without the lift. */
  onPlaced?(bubble: Rect | null, reactions: Rect | null): void
  onPickReaction?(emoji: string, sticker?: string): void
  onMoreReactions?(): void
  onDismissPicker?(): void
  onOpenPhoto?(): void
  onOpenAlbum?(index: number): void
  /** Comes before `onActions`: the menu then acts on this photo. */
  onHoldPhoto?(index: number): void
  onOpenFile?(): void
  onShowInChat?(): void
  onCancelUpload?(): void
  /** Plays its voice, song or video note, or pauses it. */
  onPlay?(): void
}

/** Whether two views of a message look the same. Every answer of the messenger brings new objects. */
export const sameMessage = (a: MessageView, b: MessageView): boolean => sameValue(a, b)
