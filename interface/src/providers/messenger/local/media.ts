/*
 * Sends photos, albums, voice, videos and files for the local messenger, forwards messages, and
 * changes the photos of sent ones. A sending method first passes services.topicGate, then builds
 * its attachment, and ends in send, which keeps the media and adds the message to the shared
 * store. Videos and files also go through a pretended upload in between. Changes to an album are
 * made on a copy by changePhotos, then stored and announced by keepPhotos, so a refused change
 * leaves the message as it was.
 */
import { firstAuthor } from '@/lib/media-kinds/origin'
import type { MediaApi } from '@/lib/messenger/areas/media'
import { uniqueNow } from '@/lib/messenger/clock'
import type { Attachment } from '@/lib/messenger/records/message'
import type { PhotoToSend, UploadHooks, VideoToSend } from '@/lib/messenger/records/outgoing'
import { attachmentOfVideo } from '@/lib/messenger/sent-media'
import { pause } from '@/lib/timers'
import { keepMedia, withLiveAddresses } from './core/kept-media'
import type { DemoMessage, StoredMessage } from './core/records'
import { type DemoServices, isoOf, myMessage } from './core/services'

const MOST_PHOTOS = 10
const UPLOAD_STEPS = 10

export const imageOf = ({ uri, mime, width, height }: PhotoToSend): Attachment => ({
  kind: 'image',
  url: uri,
  mime,
  width,
  height,
})

/**
 * A photo is named by its stored path or, without one, by the live address that keepPhotos also
 * sends to watchers, so that the key a viewer holds matches here.
 */
const keyOf = (photo: Attachment) => photo.path ?? withLiveAddresses(photo).url

/**
 * A message with a missing or empty list falls back to its single attachment, so it can be handled
 * as an album of one.
 */
const photosOf = ({ attachment, attachments }: StoredMessage) =>
  attachments?.length ? attachments : attachment ? [attachment] : []

export function media(services: DemoServices) {
  const { messages, timers } = services

  // Ten pauses of 60 ms make 600 ms, with progress from 0.1 to 1. The signal is read before a
  // pause, so an abort at 100 ms still lets step 2 report 0.2 at 120 ms, and step 3 then throws.
  async function simulateUpload({ signal, onProgress }: UploadHooks = {}) {
    for (let step = 1; step <= UPLOAD_STEPS; step++) {
      if (signal?.aborted) throw new Error('aborted')
      await pause(60)
      // What is sent through an object that was replaced would be lost.
      if (timers.ended()) throw new Error('aborted')
      onProgress?.(step / UPLOAD_STEPS)
    }
  }

  type Sent = Omit<DemoMessage, 'id' | 'senderId' | 'createdAt' | 'read' | 'body'> & { body?: string }
  async function send({ body = '', ...message }: Sent) {
    // The wait comes before add, so a message enters the store only once this has finished, and
    // the timers must be looked at again after it.
    await keepMedia(message)
    if (timers.ended()) throw new Error('aborted')
    return services.add(myMessage({ body, ...message }))
  }

  /** Only a direct chat keeps media to a single view. */
  function once(conversationId: string, { viewOnce, viewOnceSeconds }: PhotoToSend | VideoToSend) {
    // In a group or channel, or for an unknown conversation, the result is empty and both fields
    // stay off the message.
    const sealed = viewOnce && services.conversationOf(conversationId)?.kind === 'dm'
    return sealed ? { viewOnce, viewOnceSeconds } : {}
  }

  // The callback edits a copy in place, and nothing is stored here. An unknown message counts as
  // one without photos, so it ends in no_subject just like an unknown key.
  function changePhotos(messageId: string, key: string, change: (photos: Attachment[], at: number) => void) {
    const photos = [...photosOf(messages.find(messageId) ?? ({} as StoredMessage))]
    const at = photos.findIndex(photo => keyOf(photo) === key)
    if (at < 0) throw new Error('no_subject')
    change(photos, at)
    return photos
  }

  // The single attachment must stay equal to the first of the list, since both are stored. The
  // message is sure to exist: callers come straight from changePhotos, which found a photo in it,
  // with no wait in between.
  function keepPhotos(messageId: string, attachments: Attachment[], editedAt?: string) {
    const message = messages.edit(messageId, {
      attachment: attachments[0],
      attachments,
      ...(editedAt && { editedAt }),
    })!
    services.persist()
    // Not awaited: the change is already stored, and watchers hear of it without waiting for the
    // media.
    void keepMedia(message)
    services.messageChanged.emit({
      id: messageId,
      body: message.body,
      editedAt: message.editedAt ?? null,
      deleted: false,
      attachments: attachments.map(withLiveAddresses),
    })
  }

  return {
    async sendAlbum(
      conversationId,
      photos,
      caption,
      replyToId = null,
      topicId = null,
      _onUploaded,
      effect = null,
    ) {
      services.topicGate(conversationId, topicId)
      const body = caption.trim()
      // A caption takes the place of one photo. Of twelve photos, nine are sent with "Summer" but
      // ten with " ", because the caption is trimmed before it is counted.
      const attachments = photos.slice(0, body ? MOST_PHOTOS - 1 : MOST_PHOTOS).map(imageOf)
      const view = await send({
        conversationId,
        body,
        replyToId,
        topicId,
        effect,
        attachment: attachments[0],
        attachments,
      })
      // Albums are announced here and not in send. The test expects one call of a watcher for each
      // album, so a second emit would show it twice.
      services.messageAdded.emit(view)
      services.listChanged.emit()
      return view
    },
    async replaceMessagePhoto(messageId, key, photo) {
      const fresh = imageOf(photo)
      const photos = changePhotos(messageId, key, (all, at) => void all.splice(at, 1, fresh))
      // A replaced photo marks the message as edited, while a removed one leaves editedAt
      // untouched.
      keepPhotos(messageId, photos, isoOf(uniqueNow()))
      return fresh
    },
    async removeMessagePhoto(messageId, key) {
      const photos = changePhotos(messageId, key, (all, at) => void all.splice(at, 1))
      // The photo is gone only from the copy at this point, so throwing keeps the album whole.
      if (!photos.length) throw new Error('last_photo')
      keepPhotos(messageId, photos)
    },
    async sendPhoto(conversationId, photo, replyToId = null, topicId = null) {
      services.topicGate(conversationId, topicId)
      return send({
        conversationId,
        replyToId,
        topicId,
        attachment: imageOf(photo),
        ...once(conversationId, photo),
      })
    },
    setForwardLink: async () => {},
    stageForwardComment: async () => false,
    forwardLink: async () => null,
    async forwardMessage(message, conversationId, authorName = null, topicId = null, hideAuthor = false) {
      services.topicGate(conversationId, topicId)
      const conversation = services.conversationOf(conversationId)
      if (conversation?.kind === 'channel') services.adminConversation(conversationId)
      const { body, attachment, attachments, sticker, stickerEmoji = null, imported } = message
      const author = firstAuthor(message)
      // An export may call its people otherwise.
      const known = services.personOf(imported?.as)?.displayName
      // The name we know an imported writer by wins, then the name given by the caller, then the
      // one an earlier forward carried, and last the sender's.
      const name = known ?? authorName ?? message.forwardedName ?? message.senderName ?? null
      // With hideAuthor neither id nor name goes along. An imported message with a known author
      // carries only the id, and any other one carries the name as well.
      return send({
        conversationId,
        body,
        topicId,
        attachment,
        attachments,
        sticker,
        stickerEmoji,
        forwardedFrom: hideAuthor ? null : author,
        forwardedName: hideAuthor || (imported && author) ? null : name,
      })
    },
    async sendVoice(conversationId, { uri, mime, durationMs }, replyToId = null, topicId = null) {
      services.topicGate(conversationId, topicId)
      return send({
        conversationId,
        replyToId,
        topicId,
        attachment: { kind: 'audio', url: uri, mime, durationMs },
      })
    },
    async sendVideo(conversationId, video, caption, replyToId = null, hooks = {}, topicId = null) {
      services.topicGate(conversationId, topicId)
      // The topic is checked before the upload, so a refusal comes at once and not after 600 ms.
      await simulateUpload(hooks)
      return send({
        conversationId,
        body: caption.trim(),
        replyToId,
        topicId,
        attachment: attachmentOfVideo(video),
        ...once(conversationId, video),
      })
    },
    messageWithFile: async () => null,
    async sendFile(conversationId, { uri, mime, name, size }, replyToId = null, hooks = {}, topicId = null) {
      services.topicGate(conversationId, topicId)
      await simulateUpload(hooks)
      return send({
        conversationId,
        replyToId,
        topicId,
        attachment: { kind: 'file', url: uri, mime, name, size },
      })
    },
  } satisfies MediaApi
}
