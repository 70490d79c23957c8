/*
 * Turns what a person does in a secret chat into stored changes first and traffic second. Text is
 * split, sealed and stored before it is posted; a file is sealed and stored, then uploaded, and
 * posted only if the upload succeeded. Changes are worked out inside `held.change` from the chat
 * it hands over, so a chat that was closed in the meantime is noticed there.
 */
import { serverNow } from '@/lib/server-time'
import { splitText } from '@/lib/text/split-text'
import type { createAttachments } from './attachments'
import { sealAside } from './files'
import type { Held } from './held'
import { SecretUnavailable } from './lead'
import { type MessageKind, TEXT_LIMIT } from './payload'
import { newMessageId } from './protocol'
import { AHEAD_MS, countAnew, withDeleted, withUnneeded } from './receiving'
import type { SecretChat, SecretMessage } from './records'
import { type Post, sealMessage, withOne } from './sending'
import { fileReference } from './vault'

/** 20 MiB. */
export const FILE_LIMIT = 20_971_520

export class FileTooLarge extends Error {
  override name = 'FileTooLarge'
  constructor() {
    super('file_too_large')
  }
}

/**
 * `text` goes into the message itself, and what remains besides `bytes` and `kind` into its file
 * record.
 */
export type FileToSend = {
  bytes: Uint8Array<ArrayBuffer>
  kind: Extract<MessageKind, 'photo' | 'voice' | 'file'>
  mime: string
  name?: string
  width?: number
  height?: number
  durationMs?: number
  text?: string
}

/** The other person may have closed it meanwhile, and then nothing of it may be stored any more. */
function open(chat: SecretChat): SecretChat {
  if (chat.state === 'closed') throw new SecretUnavailable()
  return chat
}

/** Where the other person's clock is a little ahead an answer would stand above its question. */
function atEnd({ lastAt = 0 }: SecretChat, message: SecretMessage): SecretMessage {
  // With `lastAt` 1000 and a message at 990 it moves to 1001, provided that 10 is within
  // `AHEAD_MS`; equal times move as well. A larger lead is not followed, and the message keeps its
  // own time.
  const isLate = lastAt >= message.at && lastAt - message.at <= AHEAD_MS
  return isLate ? { ...message, at: lastAt + 1 } : message
}

type Options = { held: Held; post: Post; attachments: ReturnType<typeof createAttachments> }

/** What the person does with the messages of a chat. */
export function createWriting({ held, post, attachments }: Options) {
  function newMessage(chat: string, fields: Pick<SecretMessage, 'kind' | 'text' | 'reply'>): SecretMessage {
    if (!held.chats.has(chat)) throw new SecretUnavailable()
    return { id: newMessageId(), chat, mine: true, at: serverNow(), status: 'sending', ...fields }
  }

  /** All are on the disk before the first one leaves. */
  async function write(...messages: SecretMessage[]) {
    // When one change fails, the second loop never starts, so none of these messages is posted
    // here.
    for (const message of messages)
      await held.change(message.chat, chat => sealMessage(open(chat), atEnd(chat, message)))
    for (const { chat, id } of messages) await post.sendMessage(chat, id)
  }

  async function uploadAndSend(message: SecretMessage) {
    if (await attachments.upload(message)) await post.sendMessage(message.chat, message.id)
    else await post.settle(message.chat, message.id, false)
  }

  return {
    async sendText(chat: string, typed: string, reply?: string) {
      // Blank input leaves no pieces, and then nothing is written or sent.
      const texts = splitText(typed.trim(), TEXT_LIMIT).filter(text => text.trim())
      // Only the first piece carries the reply: index 0 gives `reply`, later ones undefined.
      const answers = (at: number) => (at ? undefined : reply)
      await write(...texts.map((text, at) => newMessage(chat, { kind: 'text', text, reply: answers(at) })))
    },
    sendScreenshotNotice: async (chat: string) => write(newMessage(chat, { kind: 'screenshot' })),

    async sendFile(chatId: string, { bytes, kind, text, ...about }: FileToSend) {
      const message = newMessage(chatId, { kind, text })
      // Checked before the sealing; exactly 20,971,520 bytes still pass.
      if (bytes.length > FILE_LIMIT) throw new FileTooLarge()
      const { id } = message
      const { data, key, nonce } = await sealAside(bytes)
      // The empty `path` marks a file that was not uploaded yet, and `retry` relies on it. `size`
      // counts the plain bytes, not the sealed ones, and `local` points to the entry stored under
      // the same id below.
      message.file = { ...about, path: '', key, nonce, size: bytes.length, local: fileReference(id) }
      await held.change(chatId, chat => {
        const placed = atEnd(open(chat), message)
        // The clock may have moved on during the sealing, or the message may have been placed
        // ahead of it. With the clock at 995 and the message at 1001, `lastAt` becomes 1001.
        return {
          chat: { underway: withOne(chat.underway, id), lastAt: Math.max(serverNow(), placed.at) },
          messages: [placed],
          files: [[id, data]],
        }
      })
      await uploadAndSend(message)
    },

    /** Tries again to send what has failed. */
    async retry(message: SecretMessage) {
      // Set only inside the change below, and decides afterwards whether an upload has to come
      // before the sending.
      let toUpload: SecretMessage | undefined
      await held.changeMessage(message, (now, chat) => {
        if (now.status !== 'failed') return null
        // Text, or a file that already has its path, needs no second upload and is sealed again at
        // once.
        if (!now.file || now.file.path) return sealMessage(chat, now)
        toUpload = { ...now, status: 'sending' }
        return { chat: { underway: withOne(chat.underway, now.id) }, messages: [toUpload] }
      })
      if (toUpload) await uploadAndSend(toUpload)
      else await post.sendMessage(message.chat, message.id)
    },

    async deleteMessages(chatId: string, ids: readonly string[]) {
      await held.change(chatId, async chat => {
        // Read while the messages are still there, since `withUnneeded` works from the records and
        // not just their ids.
        const dropped = (await held.read(chatId)).filter(({ id }) => ids.includes(id))
        const { read = [], deleted = [] } = chat.untold ?? {}
        const counted = await countAnew(held, chatId, { gone: ids })
        const underway = chat.underway?.filter(id => !ids.includes(id))
        // Adds to what is still untold: with `d1` waiting, deleting `d2` gives both, and the read
        // marks stay.
        const untold = { read, deleted: [...deleted, ...ids] }
        const unneeded = withUnneeded(chat, dropped)
        return {
          gone: ids,
          chat: { ...counted, underway, untold, deleted: withDeleted(chat, ids), unneeded },
        }
      })
      // Not awaited, so that clearing does not hold up the marks.
      void attachments.clear(chatId)
      await post.sendMarks(chatId)
    },
  }
}
