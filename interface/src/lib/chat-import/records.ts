/** The messenger that a chat was exported from. */
export type ImportOrigin = 'telegram' | 'whatsapp'

/** "media": the export says that something was attached, not what. */
export type ImportKind =
  | 'text'
  | 'photo'
  | 'voice'
  | 'round'
  | 'video'
  | 'gif'
  | 'sticker'
  | 'audio'
  | 'file'
  | 'poll'
  | 'location'
  | 'contact'
  | 'media'

export type ImportedMessage = {
  /** Milliseconds since 1970. */
  at: number
  /** The same as the export writes it, in UTC, where that names no zone: `at` then depends on the device's. */
  clock?: number
  /** As the export writes it; empty when it names nobody. */
  author: string
  kind: ImportKind
  text: string
  /** As the opened export reads it. Null: named, but not in the archive. */
  file?: string | null
  fileName?: string
  /** Seconds, above 0. */
  duration?: number
  /** Of a sticker. */
  emoji?: string
  sourceId?: string
  /** `sourceId` of the message that this one answers. */
  replyTo?: string
  forwardedFrom?: string
}

export type ImportedChat = {
  source: ImportOrigin
  title: string | null
  /** Part of the keys of Telegram's messages. */
  chatId?: string
  /** In the export's order. */
  messages: ImportedMessage[]
}

/** One message of an export, ready to be stored. */
export type ImportRow = {
  /** Stays the same in every export of the chat, so that nothing is stored twice. */
  key: string
  /** Where the message may also lie under a key of former versions: both, that with the earlier time first. */
  knownBy?: [string, string]
  /** ISO time in UTC with milliseconds. */
  at: string
  author: string
  mine: boolean
  /** At most 8000 characters; blank only when there is a photo. */
  body: string
  /** Key of the row that this one answers. */
  replyKey?: string
  /** Path of the photo inside the archive. */
  photo?: string
}

export type ImportProgress = {
  done: number
  total: number
  inserted: number
  existed: number
  photos: number
  /** Left out because there is no more room for photos. */
  photosLeft: number
  /** Not the person's own quota ran out. */
  serverFull?: boolean
  /** Set when the run has ended. */
  cancelled?: boolean
}

/** A picked file, read a slice at a time. */
export type ImportSource = {
  size: number
  /** Fewer bytes than asked for when the file ends earlier. */
  read: (offset: number, length: number) => Promise<Uint8Array<ArrayBuffer>>
}
