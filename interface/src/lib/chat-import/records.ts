/** The messenger that a chat was exported from. */
export type ImportSource = 'telegram' | 'whatsapp'

/** One message of an export, ready to be stored. */
export type ImportRow = {
  /** Stays the same in every export of the chat, so that nothing is stored twice. */
  key: string
  /** ISO time in UTC with milliseconds. */
  at: string
  author: string
  mine: boolean
  /** Blank only when there is a photo. */
  body: string
  /** Key of the row that this one answers. */
  replyKey?: string
  /** Path of the photo inside the archive. */
  photo?: string
}
