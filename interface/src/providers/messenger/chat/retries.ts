import { isUnsentMediaGone, passOnCopy } from '@/lib/drafts/unsent-media'
import { isDraft } from '@/lib/messenger/ids'
import { FAILED_UPLOADS, releaseDraftMedia } from '@/lib/messenger/open-chats'
import type { MessageView } from '@/lib/messenger/records/message'
import { DRAFT_SEND_IDS, draftOfSent, FILES_IN_USE, REFUSALS, UNSENT } from '@/lib/messenger/send-queue'
import type { Outbox } from './outbox'
import type { Room } from './room'
import type { ChatOperations } from './session'
import { createUploads } from './uploads'
import { takeBack, withdraw } from './withdrawals'

const canRetry = ({ id, attachment, body }: MessageView) =>
  FAILED_UPLOADS.has(id) || (!attachment && body !== '')

/** What becomes of a message that could not be sent. */
export function createRetries(room: Room, outbox: Outbox, send: ChatOperations['send']) {
  const find = (messageId: string) =>
    room.now().messages.find(({ id, status }) => id === messageId && status === 'failed')

  /** Takes it out of the list and of all books. */
  function takeOut({ id }: MessageView) {
    const found = { upload: FAILED_UPLOADS.get(id), clientId: DRAFT_SEND_IDS.get(id) }
    outbox.drop(id)
    FAILED_UPLOADS.delete(id)
    DRAFT_SEND_IDS.delete(id)
    return found
  }

  /** What an earlier page had sent may stand there twice for a moment, as sent and as not sent. */
  const hasArrived = (draftId: string) =>
    room.now().messages.some(message => !isDraft(message.id) && draftOfSent(message) === draftId)

  /** The chat may not have loaded yet, so the server is asked for media that an earlier page may have sent. */
  async function isThere(draftId: string): Promise<boolean> {
    if (hasArrived(draftId) || (await isUnsentMediaGone(draftId))) return true
    const { api } = room.around
    const file = FILES_IN_USE.get(draftId)
    const sentId = file && (await api.messageWithFile(file))
    if (!sentId) return false
    const [sent] = await api.messagesByIds(room.chatId, [sentId])
    const unsent = UNSENT.get(draftId)
    // Whoever only saw it go would send it once more.
    if (sent && unsent) outbox.replace(unsent.message, sent, api)
    return true
  }

  async function retry(messageId: string) {
    const message = find(messageId)
    if (!message || !canRetry(message)) return
    // A second press finds nothing to send.
    outbox.change(messageId, { status: 'pending' })
    let isGone: boolean
    try {
      isGone = await isThere(messageId)
    } catch (error) {
      if (UNSENT.has(messageId)) outbox.fail(message, error)
      return
    }
    if (!UNSENT.has(messageId)) return
    if (isGone) return void takeOut(message)
    const copy = passOnCopy(messageId)
    const { upload, clientId } = takeOut(message)
    const wanted = upload ? upload.replyToId : message.replyToId
    // What it answered was never sent itself.
    const replyToId = wanted && !isDraft(wanted) ? wanted : null

    if (!upload) {
      const { body, replyQuote, effect, stickers } = message
      return send(body, replyToId, replyToId && replyQuote, effect, clientId, stickers)
    }
    const sends = createUploads(room, outbox, copy)
    if ('photo' in upload) return sends.sendPhoto(upload.photo, replyToId)
    if ('voice' in upload) return sends.sendVoice(upload.voice, replyToId)
    if ('video' in upload) return sends.sendVideo(upload.video, upload.caption, replyToId)
    if ('file' in upload) return sends.sendFile(upload.file, replyToId)
    const { picked, caption, prepare, effect } = upload.album
    return sends.sendAlbumQuick(picked, caption, replyToId, prepare, effect)
  }

  function discard(draftId: string) {
    const message = room.now().messages.find(({ id }) => id === draftId && isDraft(id))
    if (!message) return
    if (hasArrived(draftId)) return void takeOut(message)
    const chatKey = outbox.placeOf(draftId)
    const isRefused = REFUSALS.has(draftId)
    const file = FILES_IN_USE.get(draftId)
    withdraw(draftId)
    const { clientId } = takeOut(message)
    releaseDraftMedia(message)
    const known = file ? { file } : clientId && !isRefused && { messageId: clientId }
    // The server may still tell of it before it is deleted there.
    if (clientId) room.gone.add(clientId)
    if (known) void takeBack({ draftId, chatKey, at: Date.now(), ...known }, room.around.api)
  }

  return { canRetry, retry, discard, cancelUpload: discard }
}
