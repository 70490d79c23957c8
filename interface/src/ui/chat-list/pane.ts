import type { MessageView } from '@/lib/messenger/records/message'
import type { ChatPlace } from '@/ui/chat/chat-props'

export type OpenChat = ChatPlace & { id: string }
export type Identity = { kind: 'about' | 'person'; id: string }

/** What stands beside the list, and what lies over it. */
export type Pane = {
  chat: OpenChat | null
  /** Where the person has got to in it. */
  place: ChatPlace
  /** Grows whenever a chat is wanted anew, also at the same place. */
  fresh: number
  /** The handle of a channel seen before joining it. */
  preview: string | null
  /** The post whose comments are open. */
  comments: MessageView | null
  identity: Identity | null
}

export const emptyPane: Pane = {
  chat: null,
  place: {},
  fresh: 0,
  preview: null,
  comments: null,
  identity: null,
}

const show = (pane: Pane, chat: OpenChat, fresh: number): Pane => ({
  ...emptyPane,
  chat,
  place: { topic: chat.topic, focus: chat.focus },
  fresh,
  identity: chat.id === pane.chat?.id ? pane.identity : null,
})

/** From its row: the chat that is open stays as it is. */
export function openRow(pane: Pane, id: string): Pane {
  const { chat } = pane
  if (chat?.id === id && !chat.topic && !chat.focus) return { ...pane, comments: null }
  return show(pane, { id }, pane.fresh)
}

/** At a place in it, always as a new view: the person wants to see just that. */
export const openAt = (pane: Pane, chat: OpenChat): Pane => show(pane, chat, pane.fresh + 1)

/** Where something plays. Already there, the view stays. */
export function openTrack(pane: Pane, id: string, topic?: string): Pane {
  const { chat } = pane
  if (chat?.id === id && chat.topic === topic && !chat.focus) return { ...pane, comments: null }
  return openAt(pane, { id, topic })
}

export const closeChat = ({ fresh }: Pane): Pane => ({ ...emptyPane, fresh })

export const openPreview = (pane: Pane, handle: string): Pane => ({ ...closeChat(pane), preview: handle })

/** For the address: where the person is now, which may be another place than the one the chat was opened at. */
export const placeIn = ({ chat, place }: Pane): OpenChat | null => chat && { id: chat.id, ...place }

/** A view with another key is another view. */
export const chatKeyOf = ({ chat, fresh }: Pane) =>
  [chat?.id, chat?.topic ?? '-', chat?.focus ?? '-', fresh].join('|')
