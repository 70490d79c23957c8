import type { MessageView } from '@/lib/messenger/records/message'
import type { ShrunkPhoto } from '@/lib/messenger/records/outgoing'

/** `command` without its "/". */
export type BotCommand = { command: string; description: string }

export type MenuApp = { text: string; url: string }

/** One of my own bots. */
export type Bot = {
  id: string
  handle: string
  name: string
  avatarUrl?: string
  /** The token's last characters. */
  tokenHint: string | null
  description: string
  shortDescription: string
  commands: BotCommand[]
  /** In groups it gets only what is meant for it. */
  privacy: boolean
  joinGroups: boolean
  inline: boolean
  inlinePlaceholder: string
  webhookUrl: string | null
  webhookError: string | null
  webhookErrorAt: string | null
  pendingUpdates: number
  disabled: boolean
  createdAt: string
}

export type BotChanges = Partial<
  Pick<
    Bot,
    | 'name'
    | 'description'
    | 'shortDescription'
    | 'commands'
    | 'privacy'
    | 'joinGroups'
    | 'inline'
    | 'inlinePlaceholder'
  >
>

/** What a bot tells about itself. */
export type BotInfo = {
  description: string
  shortDescription: string
  commands: BotCommand[]
  inline: boolean
  inlinePlaceholder: string
  joinGroups: boolean
  menuButton: MenuApp | null
}

export type ChatCommand = BotCommand & { botId: string; handle: string }

export type CallbackAnswer = { text: string | null; showAlert: boolean; url: string | null }

export type InlineResult = {
  id: string
  type: string
  title: string
  description: string
  thumbUrl: string | null
}

export type InlineAnswer = {
  results: InlineResult[]
  nextOffset: string | null
  /** Stands above the results. */
  button: { text: string; url: string | null } | null
}

/** A message that lays a keyboard under its chat. */
export type BotKeyboard = Pick<MessageView, 'id' | 'replyMarkup'>

export interface BotsApi {
  myBots: () => Promise<Bot[]>
  /** The token is shown this once. */
  createBot: (name: string, handle: string) => Promise<{ id: string; token: string }>
  updateMyBot: (botId: string, changes: BotChanges) => Promise<void>
  /** Answers the picture's address. */
  setBotAvatar: (botId: string, photo: ShrunkPhoto) => Promise<string>
  /** Answers the new token. */
  rotateBotToken: (botId: string) => Promise<string>
  deleteMyBot: (botId: string) => Promise<void>
  botInfo: (botId: string) => Promise<BotInfo | null>
  /** Never fails. */
  botCommandsIn: (conversationId: string) => Promise<ChatCommand[]>
  /** The one that stands now, however far back its message lies. `topic` as in `HistoryQuery`. */
  botKeyboardIn: (conversationId: string, topic?: string | null) => Promise<BotKeyboard | null>
  /** Signed data that a mini-app starts with. */
  botWebAppInit: (botId: string, conversationId?: string | null) => Promise<Record<string, string> | null>
  /** Answers an id to ask `botCallbackAnswer` with, until that no longer answers null. */
  pressBotButton: (messageId: string, data: string) => Promise<string>
  botCallbackAnswer: (callbackId: string) => Promise<CallbackAnswer | null>
  /** Answers an id to ask `botInlineResults` with, until that no longer answers null. The first page has offset "". */
  botInlineQuery: (handle: string, query: string, offset: string, conversationId: string) => Promise<string>
  botInlineResults: (queryId: string) => Promise<InlineAnswer | null>
  /** Sends the result; answers the message's id, or "". */
  botInlineChoose: (queryId: string, resultId: string, conversationId: string) => Promise<string>
  addBotAdmin: (conversationId: string, botId: string) => Promise<void>
}
