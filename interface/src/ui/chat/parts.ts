import type { ComponentType, ReactNode } from 'react'
import type { MessageRow } from '@/lib/messenger/history-rows'
import type { MessageView } from '@/lib/messenger/records/message'
import type { ComposerProps } from '@/ui/composer/composer-props'
import type { BubbleProps } from '@/ui/message/bubble-props'
import { type Kinds, kinds } from '@/ui/message/kinds'
import type { ChatActions } from './chat-actions'
import type { ChatBody, ChatNow } from './chat-body'
import type { AttachWays, ChatMenuInput, MessageActionOptions } from './menu-inputs'

/** Views in fixed places, by their names there; without `when` always. Each asks `useBody` for its chat. */
export type Slots<Name extends string> = {
  [Each in Name]?: { when?: (now: ChatNow) => boolean; View: ComponentType }
}

export type SendMenuProps = {
  /** Sends what is written, with an effect, and closes the menu. False when there was nothing to send. */
  send: (effect: string) => boolean
}

/**
 * What a feature adds to every open chat: the export `part` of its `chat-part.tsx`. What belongs to one chat is kept
 * by `perChat`.
 */
export type ChatPart = {
  /** What can be done with a message; made once a chat. */
  actions?: (body: ChatBody) => ChatActions
  /** When a bubble gets an action at all: whoever names it must agree. */
  allowed?: { [Name in keyof ChatActions]?: (row: MessageRow, now: ChatNow) => boolean }
  /** What else a bubble shows. */
  useBubble?: (row: MessageRow, body: ChatBody) => Partial<BubbleProps>
  /** The composer's further controls; `before`: what it has without them. */
  useComposer?: (body: ChatBody, before: ComposerProps) => Partial<ComposerProps>
  /** On top of the menu of the send button. */
  SendMenu?: ComponentType<SendMenuProps>
  /** Views of whole kinds of messages, also outside of chats. */
  kinds?: Kinds

  // What the menus of a message, of the chat and of the attach button offer, asked when one opens.
  /** `photo`: the one of the message that the menu was asked for. */
  messageRows?: (message: MessageView, body: ChatBody, photo: number | null) => Partial<MessageActionOptions>
  chatRows?: (body: ChatBody) => Partial<ChatMenuInput>
  attachRows?: (body: ChatBody) => AttachWays

  /** In the header; the field takes the place of the name and the buttons. */
  Head?: Slots<'field' | 'search' | 'calls' | 'menu'>
  /** Under the header. */
  Strip?: Slots<'playback' | 'tabs' | 'pinned'>
  /** In place of the messages, in the view of that name. */
  Middle?: Slots<'topics' | 'bot'>
  /** In place of the composer: the first that applies. */
  Foot?: Slots<'search' | 'selection' | 'suggest' | 'readOnly'>
  /** Over the composer: the first four above what is being answered, the others below. */
  Bar?: Slots<'queue' | 'sayHi' | 'album' | 'clipboard' | 'bots' | 'stickers'>
  /** Under the composer. */
  Panel?: Slots<'stickers'>
  /** Around each message, whatever state it is in: one that comes later would draw the message anew. */
  Row?: ComponentType<{ row: MessageRow; children: ReactNode }>
  /** Around all of them. */
  Around?: ComponentType<{ children: ReactNode }>
  /** Sheets, viewers and effects. */
  Over?: ComponentType
}

type KeysOf<T> = T extends unknown ? keyof T : never
/** A row that no menu knows would never show. */
type Only<Known, Rows> = { [Name in Exclude<KeysOf<Rows>, keyof Known>]?: never } & Partial<Known>
type On<Rows> = Rows extends { on?: infer Handlers } ? Handlers : never

type Rows<OfMessage, OfChat, OfAttach> = {
  messageRows?: (
    ...about: Parameters<NonNullable<ChatPart['messageRows']>>
  ) => OfMessage & Only<MessageActionOptions, OfMessage>
  chatRows?: (
    body: ChatBody,
  ) => OfChat & Only<ChatMenuInput, OfChat> & { on?: Only<ChatMenuInput['on'], On<OfChat>> }
  attachRows?: (body: ChatBody) => OfAttach & Only<AttachWays, OfAttach>
}

export const chatPart = <OfMessage, OfChat, OfAttach>(
  part: Omit<ChatPart, keyof Rows<0, 0, 0>> & Rows<OfMessage, OfChat, OfAttach>,
) => part as ChatPart

let parts: readonly ChatPart[] = []

/** For all chats that open from now on. */
export function plugIn(found: readonly ChatPart[]) {
  parts = found
  for (const part of found) Object.assign(kinds, part.kinds)
}

export const chatParts = () => parts

/** What a feature keeps of each open chat; two can be open at once. */
export function perChat<T>(create: (body: ChatBody) => T): (body: ChatBody) => T {
  const kept = new WeakMap<ChatBody, { value: T }>()
  return body => {
    const known = kept.get(body) ?? { value: create(body) }
    kept.set(body, known)
    return known.value
  }
}

const join = <T extends object>(all: readonly (T | undefined)[]): T => Object.assign({}, ...all)

export const messageRowsOf = (
  message: MessageView,
  body: ChatBody,
  photo: number | null,
): Partial<MessageActionOptions> => join(body.parts.map(part => part.messageRows?.(message, body, photo)))

export function chatRowsOf(body: ChatBody): Partial<ChatMenuInput> {
  const all = body.parts.map(part => part.chatRows?.(body))
  return { ...join(all), on: join(all.map(rows => rows?.on)) }
}

export const attachRowsOf = (body: ChatBody): AttachWays =>
  join(body.parts.map(part => part.attachRows?.(body)))
