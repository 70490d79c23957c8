/*
 * Forwards messages to other chats, each copy with files of its own, so that deleting the original
 * does not take them away. A message without files needs a single database call. Otherwise its
 * attachment rows are read from the server, and the first row decides the way: files of the
 * service are copied there and passed on by receipt, files of the bucket are copied under new
 * paths. The message is made after the copying, and its view is put together from the rows and the
 * copies.
 */
import { forwardObject, serviceObject } from '@/lib/backend/files'
import { firstAuthor } from '@/lib/media-kinds/origin'
import type { MediaApi } from '@/lib/messenger/areas/media'
import type { Attachment, MessageView } from '@/lib/messenger/records/message'
import { answerOf, where } from '@/providers/messenger/remote/core/answer'
import { knownAuthorName } from '@/providers/messenger/remote/core/authors'
import type { Row } from '@/providers/messenger/remote/core/live'
import { newPath, removeStored } from '@/providers/messenger/remote/core/photo-queue'
import { missingFunction, type Refusal } from '@/providers/messenger/remote/core/refusals'
import type { Remote } from '@/providers/messenger/remote/core/remote'
import { withFiles } from '@/providers/messenger/remote/core/with-files'
import { ATTACHMENTS, attachmentRowsOf, previewOf } from '@/providers/messenger/remote/message/attachments'
import { holderOf, sendIn, sentView, signNew } from './sent'

const isImage = ({ mime_type }: Row) => String(mime_type).startsWith('image/')
const isAudio = ({ mime_type }: Row) => String(mime_type).startsWith('audio/')
/**
 * Takes what follows the last dot, so "a/b.webm" gives "webm"; a path without an extension counts
 * as "jpg".
 */
const extensionOf = (path: string) => /\.(\w+)$/.exec(path)?.[1] ?? 'jpg'

const measuresOf = ({ mime_type, width, height, duration_ms }: Row) => ({
  mime: mime_type as string,
  width: width ?? undefined,
  height: height ?? undefined,
  durationMs: duration_ms ?? undefined,
})

/**
 * The name is chosen in order: the one known for an imported author, the given one, the earlier
 * forwarded name, the sender. An empty or blank name stops that search, so the return falls back
 * once more to the forwarded name or the sender.
 */
function authorOf(message: MessageView, given: string | null | undefined, hidden?: boolean) {
  if (hidden) return { forwardedFrom: null }
  const { forwardedName, senderName, imported } = message
  // An export may call them otherwise.
  const known = imported?.as ? knownAuthorName(imported.as) : undefined
  const name = (known ?? given ?? forwardedName ?? senderName ?? '').trim()
  return { forwardedFrom: firstAuthor(message), forwardedName: name || (forwardedName ?? senderName) }
}

export function forwarding(remote: Remote) {
  const { db } = remote
  const bucket = () => db.storage.from(ATTACHMENTS)

  /** Copies of all files for another chat, or of none. */
  async function copyFiles(rows: Row[], to: string) {
    const placed: string[] = []
    async function copy({ storage_path, ...row }: Row): Promise<string> {
      const path = newPath(`${to}/`, extensionOf(storage_path))
      // Noted before the copying starts, so that cleaning up also covers a copy that failed
      // halfway or whose answer was lost.
      placed.push(path)
      const { error } = await bucket().copy(storage_path, path)
      if (error) throw error
      // A preview is a bonus: its failure is ignored, and the photo is forwarded without it.
      if (isImage(row)) {
        placed.push(previewOf(path))
        await bucket()
          .copy(previewOf(storage_path), previewOf(path))
          .catch(() => {})
      }
      return path
    }
    // Waits for all copies to end, even after one has failed. Removing earlier could miss a file
    // that lands a moment later.
    const copies = await Promise.allSettled(rows.map(copy))
    const failed = copies.find(({ status }) => status === 'rejected') as PromiseRejectedResult | undefined
    // Settled results keep the order of the rows, so `paths[at]` belongs to `rows[at]`; the
    // callers below rely on it.
    if (!failed) return { placed, paths: copies.map(each => (each as PromiseFulfilledResult<string>).value) }
    // A failed clean-up is swallowed so that the caller learns the real reason, the copy that
    // failed.
    await removeStored(db, placed).catch(() => {})
    throw failed.reason
  }

  return {
    async forwardMessage(message, to, authorName, topicId = null, hideAuthor = false) {
      // The argument for hiding the author is sent only when it is asked for, so an ordinary
      // forward also works with a server that does not know it.
      const ask = (name: string, more: object = {}) => {
        const hiding = hideAuthor && { p_hide_author: true }
        return sendIn(remote, topicId, name, { p_message: message.id, p_to: to, ...more, ...hiding })
      }
      // Without the matching function on the server a hidden forward cannot be made, and it gets
      // an error of its own instead of one that would reveal the author.
      const explain = (refusal: Refusal): never => {
        throw hideAuthor && missingFunction(refusal) ? new Error('forward_hide_unsupported') : refusal
      }
      const viewOf = (id: string, attachments: Attachment[], body: string, more: Partial<MessageView> = {}) =>
        sentView(remote, id, attachments, {
          body,
          topicId,
          ...authorOf(message, authorName, hideAuthor),
          ...more,
        })

      const { body = '', attachment, attachments, sticker, stickerEmoji } = message
      // They may be there without a link.
      if (!attachment && !message.mediaMissing) {
        const id: string = await answerOf(ask('forward_text')).catch(explain)
        return viewOf(id, [], body, { sticker, stickerEmoji })
      }

      // Read from the server and not from the view, whose attachments may be missing or lack a
      // link.
      const rows = await attachmentRowsOf(remote, message.id)
      const [first] = rows
      if (!first) throw new Error('attachment_gone')
      const object = serviceObject(first.storage_path)
      if (object) {
        const poster = serviceObject(first.poster_path)
        // A failed film copy ends the forward, while a failed poster copy only leaves the film
        // without a poster.
        const [copy, posterCopy] = await Promise.all([
          forwardObject(object.id, to, db),
          poster ? forwardObject(poster.id, to, db).catch(() => null) : null,
        ])
        const isFilm = copy.kind === 'video'
        // The copy's object belongs to the new message alone, so `find` can tell by it whether the
        // message was made when no answer came. The type is sent only for files, the poster only
        // for films.
        const id = await withFiles<string>({
          use: () =>
            ask('forward_file', {
              p_receipt: copy.receipt,
              p_mime: isFilm ? null : first.mime_type,
              p_width: first.width,
              p_height: first.height,
              p_duration_ms: first.duration_ms,
              p_poster_receipt: (isFilm && posterCopy?.receipt) || null,
            }),
          find: () => holderOf(remote, `srv/${copy.object}`),
        }).catch(explain)
        // The links are still those of the original message, while `objectId` and `posterId` below
        // name the copies.
        const { url = '', posterUrl, downloadUrl } = attachment ?? {}
        const shown: Attachment = {
          kind: isFilm ? 'video' : 'file',
          url,
          posterUrl,
          downloadUrl,
          ...measuresOf(first),
          name: copy.name ?? first.file_name ?? undefined,
          size: copy.size,
          objectId: copy.object,
          posterId: posterCopy?.object,
        }
        return viewOf(id, [shown], body)
      }

      const { placed, paths } = await copyFiles(rows, to)
      // One audio row alone is a voice message; everything else goes as an album, even a single
      // photo.
      const isVoice = rows.length === 1 && isAudio(first)
      const items = rows.map(({ mime_type, size_bytes, width, height }, at) => ({
        path: paths[at]!,
        mime: mime_type,
        size: size_bytes ?? null,
        width,
        height,
      }))
      // The first path is enough for `find` to recognise the message. All that was placed,
      // previews included, is handed over for removal.
      const id = await withFiles<string>({
        use: () =>
          isVoice
            ? ask('forward_voice', {
                p_path: paths[0],
                p_mime: first.mime_type,
                p_size: first.size_bytes ?? null,
                p_duration_ms: first.duration_ms,
              })
            : ask('forward_album', { p_items: items }),
        find: () => holderOf(remote, paths[0]!),
        remove: () => removeStored(db, placed),
      }).catch(explain)
      const links = await signNew(remote, paths)
      // Each link falls back from the new path to the original's photo at the same position, then
      // to its single attachment, then to an empty link.
      const shown = rows.map(
        (row, at): Attachment => ({
          kind: isAudio(row) ? 'audio' : 'image',
          url: links.get(paths[at]!) ?? attachments?.[at]?.url ?? attachment?.url ?? '',
          path: paths[at]!,
          ...measuresOf(row),
        }),
      )
      return viewOf(id, shown, isVoice ? '' : body)
    },

    // Gives false where the server lacks the function, so the caller can tell that the comment was
    // not kept.
    stageForwardComment: (to, comment) =>
      answerOf(db.rpc('stage_forward_comment', { p_to: to, p_comment: comment })).then(
        () => true,
        where(missingFunction, false),
      ),

    async setForwardLink(copyId, sourceId) {
      const asked = answerOf(db.rpc('set_forward_link', { p_message: copyId, p_source: sourceId }))
      await asked.catch(where(missingFunction, null))
    },

    async forwardLink(messageId) {
      const rows: Row[] | null = await answerOf(db.rpc('forward_link', { p_message: messageId })).catch(
        where(missingFunction, null),
      )
      // No rows, a null answer and an empty handle all end as null; a handle without a post keeps
      // `post` as null.
      const { handle, post = null } = rows?.[0] ?? {}
      return handle ? { handle, post } : null
    },
  } satisfies Partial<MediaApi>
}
