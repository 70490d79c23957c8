import type { ImportOrigin } from '@/lib/chat-import/records'

type AttachmentKind = 'image' | 'audio' | 'video' | 'file'

export type Attachment = {
  kind: AttachmentKind
  /** Empty while view-once media is sealed. */
  url: string
  mime: string
  width?: number
  height?: number
  durationMs?: number
  size?: number
  name?: string
  posterUrl?: string
  /** Where the photo or recording is stored. Only from the backend, as all that follow. */
  path?: string
  previewUrl?: string
  previewPath?: string
  posterId?: string
  objectId?: string
  downloadUrl?: string
}

export type Reaction = {
  emoji: string
  /** Id of the sticker that stands for the emoji. */
  sticker: string | null
  count: number
  mine: boolean
}

export type Poll = {
  /** The message's id. */
  id: string
  question: string
  options: string[]
  anonymous: boolean
  multiple: boolean
  quiz: boolean
  /** Null also while the answer is still hidden. */
  correct: number | null
  closed: boolean
  /** Votes for each option. */
  counts: number[]
  voters: number
  /** Null: one has not voted. */
  mine: number[] | null
  authorId: string | null
  /** By language code. Only from the backend. */
  translations?: Record<string, { question: string; options: string[] }>
}

export type InlineButton = {
  text: string
  callback_data?: string
  url?: string
  switch_inline_query?: string
  switch_inline_query_current_chat?: string
  copy_text?: { text: string }
  web_app?: { url: string }
  login_url?: { url: string }
}

export type KeyboardKey = string | { text: string }

/** What a bot asks for with a message. The names are those that bots send. */
export type ReplyMarkup = {
  inline_keyboard?: InlineButton[][]
  keyboard?: KeyboardKey[][]
  one_time_keyboard?: true
  resize_keyboard?: true
  is_persistent?: true
  remove_keyboard?: true
  force_reply?: true
  input_field_placeholder?: string
}

/** Says that a message came from another messenger's export. */
export type ImportedMark = {
  source: ImportOrigin
  author: string | null
  /** The account of whoever wrote it, if they have one here. */
  as: string | null
  /** The signed-in person did the import. */
  byMe: boolean
}

export type MessageView = {
  id: string
  body: string
  senderId: string
  senderName?: string
  senderColor?: string
  /** Index of a name colour, 0 to 8. */
  senderNameColor?: number | null
  /** Only from the backend. */
  senderAvatarUrl?: string
  createdAt: string
  mine: boolean
  /** One's own messages only. The page sets "pending" and "failed" on what it is still sending. */
  status?: 'sent' | 'read' | 'pending' | 'failed'
  /** From 0 to 1, while the page uploads. */
  uploadProgress?: number
  system?: boolean
  /** The body is the sticker's id. */
  sticker?: boolean
  stickerEmoji?: string | null
  /** File name of the sound. */
  stickerSound?: string | null
  /** Ids of the stickers inside the text. */
  stickers?: string[]
  effect?: string | null
  replyToId?: string | null
  replyQuote?: string | null
  /** Null: the message belongs to no topic. */
  topicId?: string | null
  editedAt?: string | null
  /** Who wrote the message that was forwarded. */
  forwardedFrom?: string | null
  forwardedName?: string | null
  forwardedNameColor?: number | null
  /** Only from the backend. */
  forwardComment?: string
  /** The reader who suggested the post. */
  suggestedName?: string | null
  replyMarkup?: ReplyMarkup
  /** Handle of the bot it was sent through. */
  viaBot?: string
  /** From then on the message is gone. */
  expiresAt?: string | null
  viewOnce?: boolean
  /** 0: gone when the viewer is closed. In a history only from the demo. */
  viewOnceSeconds?: number
  /** The first of `attachments`. */
  attachment?: Attachment
  attachments?: Attachment[]
  /** The media could not be reached and may come later. Only from the backend. */
  mediaMissing?: boolean
  reactions?: Reaction[]
  /** Null: its answers are not read yet. Absent: the message is no poll. */
  poll?: Poll | null
  imported?: ImportedMark
  /** Only from the backend, as the next two: posts of a channel. */
  commentsCount?: number
  commentsOff?: boolean
  views?: number
}
