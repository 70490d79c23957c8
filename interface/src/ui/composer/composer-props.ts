import type { ReactNode, Ref } from 'react'
import type { BotTail } from '@/lib/messenger/bot-tail'

type RecordingProps = {
  /** In the send button's place while there are no words, and for as long as it records. */
  microphone?: ReactNode
  /** In the text's place while something is recorded. */
  recording?: ReactNode
  onCancelRecording?: () => void
}

type BotProps = {
  /** What the text asks of a bot, whenever that changes. */
  onBotTail?: (tail: BotTail | null) => void
  onBotCommands?: () => void
  botApp?: { label: string; onOpen: () => void }
  botKeyboard?: { open: boolean; onToggle: () => void }
}

type StickerProps = {
  stickersOpen?: boolean
  onStickers?: () => void
}

/** A control is there only when its callback is. */
export type ComposerProps = RecordingProps &
  BotProps &
  StickerProps & {
    /** Under which the text is kept as a draft; another one needs a new composer. */
    chatId: string
    /** A sent message is being edited: the draft stays as it is. */
    editing?: boolean
    /** The last text is still on its way. */
    sending?: boolean
    /** What is free below the row, and beside it. */
    pad: number
    edge: number
    /** Dimmed, and out of reach. */
    frozen?: boolean
    placeholder?: string
    /** What the button to send is called, where it does something else. */
    sendLabel?: string
    /** With the text as it was typed. */
    onSubmit: (text: string) => void
    /** What stands after an "@" at the end of the text, whenever that changes; null: no "@". */
    onMention?: (query: string | null) => void
    onTyping?: () => void
    /** With the whole text, whenever it changes. */
    onText?: (text: string) => void
    onAttach?: () => void
    onInputFocus?: () => void
    onSendMenu?: () => void
    scheduledCount?: number
    onScheduled?: () => void
    ref?: Ref<ComposerHandle>
  }

export type ComposerHandle = {
  getText(): string
  /** Stores no draft. */
  setText(next: string | ((now: string) => string)): void
  /** In place of the "@" at the end of the text and what follows it. */
  insertMention(handle: string): void
  /** At the end of the text. */
  insertEmoji(emoji: string): void
  /** At once, and goes on where it was left. */
  takeCaret(): void
  has(field: EventTarget | null): boolean
  /** These two wait until a sheet that closes has given the focus back. */
  focus(): void
  insertTable(): void
}
