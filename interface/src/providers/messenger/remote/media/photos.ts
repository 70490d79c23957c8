/*
 * Sends photos, albums and recordings through the storage bucket, and replaces or removes photos
 * of a sent message. Files are stored first, then a database function makes the message that names
 * their paths, and each send passes along a way to remove the files should no message come of it.
 * Links are signed while the message is being made, and the local link serves where none was
 * given. Old files are dropped only after the server has let go of them.
 */
import { forgetLink } from '@/lib/backend/signed-links'
import { albumLimit } from '@/lib/media-kinds/albums'
import type { MediaApi } from '@/lib/messenger/areas/media'
import type { Attachment } from '@/lib/messenger/records/message'
import type { PhotoToSend } from '@/lib/messenger/records/outgoing'
import { request } from '@/lib/net/request'
import { answerOf } from '@/providers/messenger/remote/core/answer'
import { flags } from '@/providers/messenger/remote/core/flags'
import {
  createPhotoQueue,
  newPath,
  removeStored,
  storeFile,
} from '@/providers/messenger/remote/core/photo-queue'
import { missingFunction } from '@/providers/messenger/remote/core/refusals'
import type { Remote } from '@/providers/messenger/remote/core/remote'
import { withFiles } from '@/providers/messenger/remote/core/with-files'
import { previewOf } from '@/providers/messenger/remote/message/attachments'
import { askAs, holderOf, makeMessage, sentView, signNew } from './sent'

/**
 * The first match wins, and a type that matches none is stored as "m4a".
 */
const RECORDINGS: [RegExp, string][] = [
  [/webm/, 'webm'],
  [/ogg/, 'ogg'],
  [/3gpp/, '3gp'],
]

/** Photos and recordings: what lies in the bucket. */
export function photos(remote: Remote) {
  const { db } = remote
  const queue = createPhotoQueue(db)

  const shown = (photo: PhotoToSend, path: string, links: Map<string, string>): Attachment => {
    const { uri, mime, width, height } = photo
    return { kind: 'image', url: links.get(path) ?? uri, path, mime, width, height }
  }

  // A server without the function switches the flag off, which spares later albums the same call.
  // The effect counts as set only if the server answers exactly `true`.
  async function setEffect(p_message: string, p_effect: string): Promise<boolean> {
    const { data, error } = await db.rpc('set_message_effect', { p_message, p_effect })
    if (missingFunction(error)) flags.colorEffects = false
    return !error && data === true
  }

  /** A photo is gone from its message, and nobody waits for its files to go. */
  function drop(path: string) {
    // The preview has a path derived from the photo's, so it has to be forgotten and removed along
    // with it.
    const paths = [path, previewOf(path)]
    paths.forEach(forgetLink)
    void removeStored(db, paths).catch(() => {})
  }

  return {
    async sendPhoto(conversationId, photo, replyToId = null, topicId = null, hooks = {}) {
      const { items, placed } = await queue.upload(`${conversationId}/`, [photo], hooks)
      const { path, mime, size, width, height } = items[0]!
      // Started without waiting, so that signing and sending overlap; the result is awaited when
      // the view is built.
      const signing = signNew(remote, [path])
      const { viewOnce, viewOnceSeconds } = photo
      const args = {
        p_conversation: conversationId,
        p_path: path,
        p_mime: mime,
        p_size: size,
        p_width: width,
        p_height: height,
        p_reply_to: replyToId,
      }
      const seconds = viewOnceSeconds !== undefined && { p_seconds: viewOnceSeconds }
      // A view-once photo goes through a function of its own, without a topic. On failure `placed`
      // covers the preview as well as the photo.
      const id = await makeMessage(remote, {
        file: path,
        ...(viewOnce
          ? { name: 'send_attachment_once', args: { ...args, ...seconds } }
          : { name: 'send_attachment', args: { ...args, p_type: 'image', p_duration_ms: null }, topicId }),
        remove: () => removeStored(db, placed),
        hooks,
      })
      const once = viewOnce ? { viewOnce, viewOnceSeconds } : { topicId }
      return sentView(remote, id, [shown(photo, path, await signing)], { replyToId, ...once })
    },

    async sendVoice(
      conversationId,
      { uri, mime: given, durationMs },
      replyToId = null,
      topicId = null,
      hooks = {},
    ) {
      const recorded = await (await request(uri)).blob()
      // The recording's own type goes first, without its parameters: "audio/webm;codecs=opus"
      // becomes "audio/webm" and so the extension "webm". The given type is used when the
      // recording has none.
      const mime = recorded.type.split(';')[0] || given
      const extension = RECORDINGS.find(([type]) => type.test(mime))?.[1] ?? 'm4a'
      const path = newPath(`${conversationId}/`, extension)
      const remove = () => removeStored(db, [path])
      // Stored under the shortened type, the same one the message names. If storing fails,
      // whatever arrived is removed, and the first error is thrown even when that removal fails
      // too.
      await storeFile(db, path, new Blob([recorded], { type: mime })).catch(async error => {
        await remove().catch(() => {})
        throw error
      })
      const signing = signNew(remote, [path])
      const id = await makeMessage(remote, {
        file: path,
        name: 'send_attachment',
        args: {
          p_conversation: conversationId,
          p_path: path,
          p_mime: mime,
          p_size: recorded.size,
          p_type: 'audio',
          p_width: null,
          p_height: null,
          p_duration_ms: durationMs,
          p_reply_to: replyToId,
        },
        topicId,
        remove,
        hooks,
      })
      const url = (await signing).get(path) ?? uri
      return sentView(remote, id, [{ kind: 'audio', url, path, mime, durationMs }], { replyToId, topicId })
    },

    async sendAlbum(
      conversationId,
      album,
      caption,
      replyToId = null,
      topicId = null,
      onUploaded,
      effect = null,
      hooks = {},
    ) {
      // Trimmed before the limit is chosen, because a caption of spaces must not lower the number
      // of photos allowed. Both checks come before the upload, so a refused album leaves nothing
      // to remove.
      const body = caption.trim()
      if (!album.length) throw new Error('no_photos')
      if (album.length > albumLimit(body !== '')) throw new Error('too_many_photos')
      const { items, placed } = await queue.upload(`${conversationId}/`, album, hooks, onUploaded)
      const paths = items.map(({ path }) => path)
      const signing = signNew(remote, paths)
      // The first path stands for the whole album when its message is looked up.
      const id = await makeMessage(remote, {
        file: paths[0]!,
        name: 'send_album',
        args: { p_conversation: conversationId, p_body: body, p_items: items, p_reply_to: replyToId },
        topicId,
        remove: () => removeStored(db, placed),
        hooks,
      })
      // The effect needs the message's id, so it is set afterwards. If it is refused, the album
      // stays sent and its view shows no effect.
      const given = effect !== null && flags.colorEffects && (await setEffect(id, effect)) ? effect : null
      const links = await signing
      const attachments = album.map((photo, at) => shown(photo, paths[at]!, links))
      return sentView(remote, id, attachments, { body, replyToId, topicId, effect: given })
    },

    async replaceMessagePhoto(messageId, oldPath, photo) {
      // Only a bucket path such as "chat/a.jpg" can be edited. One under "srv/", a full link or a
      // path without a folder is refused. The new photo goes into the old one's folder.
      const [folder = '', name] = oldPath.split('/', 2)
      if (!folder || !name || folder === 'srv' || oldPath.includes('://')) throw new Error('not_editable')
      const { items, placed } = await queue.upload(`${folder}/`, [photo])
      const { path, mime, size, width, height } = items[0]!
      const signing = signNew(remote, [path])
      await withFiles<unknown>({
        use: () =>
          askAs(remote, 'replace_message_photo', {
            p_message: messageId,
            p_old_path: oldPath,
            p_path: path,
            p_mime: mime,
            p_size: size,
            p_width: width,
            p_height: height,
          }),
        find: () => holderOf(remote, path),
        remove: () => removeStored(db, placed),
      })
      // Reached only after the replacement went through; dropping the old photo earlier could
      // leave the message with neither.
      drop(oldPath)
      return shown(photo, path, await signing)
    },

    async removeMessagePhoto(messageId, path) {
      // If the server refuses, this throws and the files stay, as the message still shows them.
      await answerOf(db.rpc('remove_message_photo', { p_message: messageId, p_path: path }))
      drop(path)
    },
  } satisfies Partial<MediaApi>
}
