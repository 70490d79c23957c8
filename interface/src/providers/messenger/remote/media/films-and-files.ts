/*
 * Sends films and files whose bytes are kept by the file service. Bytes are uploaded first, or an
 * earlier upload is copied, and the receipt that comes back is then passed to a database function
 * that makes the message. The result is a view that still shows the sender's local links. Films
 * sent before are remembered per account under their `reuseKey`, which lets a repeated send skip
 * the upload.
 */
import { uploadToService } from '@/lib/backend/file-upload'
import { FilesError, forwardObject, rememberOriginal } from '@/lib/backend/files'
import { fetchGif } from '@/lib/gifs/outgoing'
import { withoutPlace } from '@/lib/media/without-place'
import { GIF_NAME, VIDEO_NOTE_NAME } from '@/lib/media-kinds/media-kinds'
import type { MediaApi } from '@/lib/messenger/areas/media'
import type { UploadHooks, VideoToSend } from '@/lib/messenger/records/outgoing'
import type { Remote } from '@/providers/messenger/remote/core/remote'
import { forgetSentMedia, rememberSentMedia, sentMedia } from '@/providers/messenger/remote/core/sent-media'
import { makeMessage, sentView } from './sent'

/**
 * A video note wins over a GIF if both are set; an ordinary film gets no name.
 */
const nameOf = ({ note, gif }: VideoToSend) =>
  note ? `${VIDEO_NOTE_NAME}.mp4` : gif ? `${GIF_NAME}.mp4` : undefined

/** What lies at the file service. */
export function filmsAndFiles(remote: Remote) {
  const { db, me } = remote

  /** Of the same film's earlier upload, if there was one. */
  async function copySent(conversation: string, { viewOnce, reuseKey }: VideoToSend) {
    // A film that can be seen once is never taken from an earlier upload, just as `uploadFilm`
    // never remembers one.
    const sent = viewOnce ? null : sentMedia(me.id, reuseKey)
    if (!sent) return null
    // Both copies are settled separately, since a lost poster should cost only the poster. If the
    // film itself cannot be copied, the result is null and the caller uploads it anew.
    const [film, poster] = await Promise.allSettled([
      forwardObject(sent.object, conversation, db),
      sent.poster ? forwardObject(sent.poster, conversation, db) : null,
    ])
    if (film.status === 'fulfilled')
      return { film: film.value, poster: poster.status === 'fulfilled' ? poster.value : null }
    const { reason } = film
    // Statuses 403 and 404 mean the remembered object is of no more use, so it is forgotten. After
    // any other failure it stays and is tried again next time.
    if (reason instanceof FilesError && [403, 404].includes(reason.status)) forgetSentMedia(me.id, reuseKey)
    return null
  }

  /** The film can do without. */
  async function uploadPoster(conversation: string, { poster }: VideoToSend, signal?: AbortSignal) {
    // A poster of unknown or zero size is skipped, and one that fails to upload becomes null;
    // neither holds up the film.
    const size = poster?.size || poster?.file?.size
    if (!size) return null
    const upload = { conversation, kind: 'poster', size, blob: poster.file, hooks: { signal } } as const
    return uploadToService(upload, db).catch(() => null)
  }

  async function uploadFilm(conversation: string, given: VideoToSend, hooks: UploadHooks) {
    // A GIF is fetched first, so size, file and key below are those of the fetched film.
    const video = given.gif ? await fetchGif(given, hooks.signal) : given
    const { size, file, reuseKey, viewOnce } = video
    // Of one that is gone from the disk the upload tells.
    const blob = file && (await withoutPlace(file).catch(() => file))
    const upload = { conversation, kind: 'video', size, blob, name: nameOf(video), hooks } as const
    const [poster, film] = await Promise.all([
      uploadPoster(conversation, video, hooks.signal),
      uploadToService(upload, db),
    ])
    // Remembered only once the upload has succeeded, so a later send never looks for an object
    // that was not finished.
    if (!viewOnce) rememberSentMedia(me.id, reuseKey, { object: film.object, poster: poster?.object ?? null })
    return { film, poster }
  }

  return {
    async sendVideo(conversationId, video, caption, replyToId = null, hooks = {}, topicId = null) {
      const copied = await copySent(conversationId, video)
      // A copy has no upload steps to report, so progress jumps straight to its end.
      if (copied) hooks.onProgress?.(1)
      const { film, poster } = copied ?? (await uploadFilm(conversationId, video, hooks))
      const { viewOnce, viewOnceSeconds, mime, durationMs } = video
      const body = viewOnce ? '' : caption.trim()
      // The measures the service reports go before those given by the caller.
      const width = film.width ?? video.width
      const height = film.height ?? video.height
      // The duration is rounded to whole milliseconds: 1500.4 becomes 1500, while 0 or NaN becomes
      // null.
      const args = {
        p_conversation: conversationId,
        p_receipt: film.receipt,
        p_width: width,
        p_height: height,
        p_duration_ms: Math.round(durationMs) || null,
        p_reply_to: replyToId,
        p_poster_receipt: poster?.receipt ?? null,
      }
      // Spreading `false` adds nothing, so without a limit the `p_seconds` argument is left out
      // altogether.
      const seconds = viewOnceSeconds !== undefined && { p_seconds: viewOnceSeconds }
      // The `srv/` prefix marks a file of the service, as against a path in the bucket. The
      // view-once call gets neither a caption nor a topic.
      const id = await makeMessage(remote, {
        file: `srv/${film.object}`,
        ...(viewOnce
          ? { name: 'send_file_once', args: { ...args, ...seconds } }
          : { name: 'send_file', args: { ...args, p_body: body }, topicId }),
        hooks,
      })
      rememberOriginal(video.uri, film.object)
      const attachment = {
        kind: 'video',
        url: video.uri,
        mime,
        width,
        height,
        durationMs,
        size: film.size,
        name: film.name ?? undefined,
        objectId: film.object,
        posterUrl: video.poster?.uri,
        posterId: poster?.object,
      } as const
      const once = viewOnce ? { viewOnce, viewOnceSeconds } : { topicId }
      return sentView(remote, id, [attachment], { body, replyToId, ...once })
    },

    async sendFile(conversationId, file, replyToId = null, hooks = {}, topicId = null) {
      const { uri, mime, name, size, file: blob } = file
      const upload = { conversation: conversationId, kind: 'file', size, blob, name, hooks } as const
      const { receipt, object, ...stored } = await uploadToService(upload, db)
      // A file goes without caption, and an empty type is sent as null.
      const id = await makeMessage(remote, {
        file: `srv/${object}`,
        name: 'send_file',
        args: {
          p_conversation: conversationId,
          p_receipt: receipt,
          p_body: '',
          p_mime: mime || null,
          p_reply_to: replyToId,
        },
        topicId,
        hooks,
      })
      rememberOriginal(uri, object)
      const attachment = {
        kind: 'file',
        url: uri,
        mime,
        size: stored.size,
        name: stored.name || name,
        objectId: object,
      } as const
      return sentView(remote, id, [attachment], { replyToId, topicId })
    },
  } satisfies Partial<MediaApi>
}
