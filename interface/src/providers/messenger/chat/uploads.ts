/*
 * Sends the photos, albums, voice messages, videos and files of one room. Apart from sendAlbum,
 * the operations first show a draft in the outbox and then pass it to deliver with a callback that
 * prepares the media and makes the request. Deliver runs that callback under whileWanted, so that
 * withdrawing the draft aborts its signal, and then either replaces the draft with the answer or
 * marks it failed. sendAlbum shows nothing before the answer is there, and throws its errors on to
 * the caller. An answer that comes after the account was left is dropped. The map of GIFs under
 * way is shared by all rooms.
 */
import type { Copy } from '@/lib/drafts/media-copies'
import { changeUnsentMedia, keepUnsentMedia, restUnsentMedia } from '@/lib/drafts/unsent-media'
import { fetchGif } from '@/lib/gifs/outgoing'
import { makePreview } from '@/lib/media/shrink'
import { adoptVoice, voiceExt } from '@/lib/media/voices'
import { accountScope } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import { markEffectSeen } from '@/lib/messenger/effects'
import {
  type FailedUpload,
  keepFailed,
  type PickedPhoto,
  releaseDraftMedia,
} from '@/lib/messenger/open-chats'
import type { Attachment, MessageView } from '@/lib/messenger/records/message'
import type { PhotoToSend, UploadHooks } from '@/lib/messenger/records/outgoing'
import { FILES_IN_USE, UNSENT } from '@/lib/messenger/send-queue'
import { attachmentOfVideo } from '@/lib/messenger/sent-media'
import { playSent } from '@/lib/sounds'
import { pause } from '@/lib/timers'
import { sentMedia } from '@/providers/messenger/remote/core/sent-media'
import type { Outbox } from './outbox'
import type { Room } from './room'
import { tellWhy } from './send-errors'
import type { ChatOperations } from './session'
import { heldApi } from './turns'
import { isWithdrawn, whileWanted } from './withdrawals'

/**
 * The messenger comes as a function, so that it is asked for only when the request is made, after
 * any waiting and preparing.
 */
type Ask = (api: () => MessengerApi, hooks: Hooks) => Promise<MessageView>

/** One after another: each takes a canvas of its own. */
async function withPreviews(photos: readonly PhotoToSend[]): Promise<PhotoToSend[]> {
  const ready: PhotoToSend[] = []
  // A preview that came with the photo is kept, and the caller's object stays unchanged, as each
  // photo is copied.
  for (const photo of photos) ready.push({ ...photo, preview: photo.preview ?? (await makePreview(photo)) })
  return ready
}

const imageOf = ({ uri: url, width, height }: PickedPhoto): Attachment => ({
  kind: 'image',
  url,
  mime: 'image/jpeg',
  width,
  height,
})

/**
 * The first attachment stands both alone and in the list. Without any it would be undefined, which
 * is why sendAlbumQuick returns early when nothing was picked.
 */
const shown = (...attachments: Attachment[]) => ({ attachment: attachments[0], attachments })

type Hooks = UploadHooks & { signal: AbortSignal }

/** Ends early, and fails, when the person takes it back. */
async function unlessStopped({ signal }: Hooks, work: Promise<unknown> | undefined) {
  // With nothing to wait for, the signal isn't looked at either.
  if (!work) return
  // Takes the abort listener off again after the wait, as one signal may go through several waits:
  // sendVideo has two.
  const over = new AbortController()
  const stopped = new Promise(done => signal.addEventListener('abort', done, { signal: over.signal }))
  // The work itself isn't cancelled, only no longer waited for. If it fails first, its error fails
  // the send.
  await Promise.race([work, stopped])
  over.abort()
  // The race doesn't tell which side ended it; the signal does.
  signal.throwIfAborted()
}

/** Name of a GIF → its last send under way: another one needs no upload of its own. */
const gifsUnderWay = new Map<string, Promise<unknown>>()

/** Media go their own way, several at once: a large file holds up nothing. `copy`: of the same, which was sent before. */
export function createUploads(room: Room, outbox: Outbox, copy?: Copy) {
  const { chatId } = room

  /** `upload` is kept as it then stands when the send fails. */
  async function deliver(
    draft: MessageView,
    upload: FailedUpload,
    ask: Ask,
    done: (sent: MessageView) => void = () => {},
  ) {
    // Taken before the first wait, so that it stands for the account that began the send.
    const stillMine = accountScope(room.around.api)
    const api = heldApi(room)
    if (room.around.api.mode === 'online')
      keepUnsentMedia({ chatKey: outbox.placeOf(draft.id), message: draft, upload }, copy)
    const onMaking = (file: string) => {
      // A late report about a draft that has left UNSENT must not write anything for it again.
      if (!UNSENT.has(draft.id)) return
      FILES_IN_USE.set(draft.id, file)
      changeUnsentMedia(draft.id, { file })
    }
    const onProgress = (uploadProgress: number) => outbox.change(draft.id, { uploadProgress })
    try {
      const sent = await whileWanted(draft.id, signal => ask(api, { signal, onMaking, onProgress }))
      // Another account is in front by now, so neither the outbox nor the callback may hear of
      // this answer.
      if (!stillMine()) return
      // The request may have got through although the draft was withdrawn. The outbox still gets
      // the answer, but what follows a wanted send, such as the sound, is left out.
      const isWanted = !isWithdrawn(draft.id)
      outbox.replace(draft, sent, api())
      if (isWanted) done(sent)
    } catch (error) {
      // A withdrawn send lands here too, through its aborted signal. A draft that is no longer in
      // UNSENT isn't shown as failed. Errors of the request aren't thrown on, so the promise also
      // resolves after a failure.
      if (!stillMine() || !UNSENT.has(draft.id)) return
      tellWhy(error, room.around, upload)
      keepFailed(draft.id, upload)
      restUnsentMedia(draft.id)
      outbox.fail(draft, error)
    }
  }

  const sendPhoto: ChatOperations['sendPhoto'] = (photo, replyToId = null) => {
    const { uri: url, mime, width, height, viewOnce, viewOnceSeconds } = photo
    const draft = outbox.show({
      replyToId,
      ...shown({ kind: 'image', url, mime, width, height }),
      ...(viewOnce && { viewOnce, viewOnceSeconds }),
    })
    // What is kept for a failure is the photo as given, without the preview made below.
    return deliver(draft, { photo, replyToId }, async (api, hooks) => {
      const [ready] = await withPreviews([photo])
      // Making the preview takes no signal, so a withdrawal during it is noticed only here, before
      // the upload begins.
      hooks.signal.throwIfAborted()
      return api().sendPhoto(chatId, ready!, replyToId, outbox.topicOf(draft), hooks)
    })
  }

  const sendAlbum: ChatOperations['sendAlbum'] = async (photos, caption, replyToId = null, onUploaded) => {
    const { api } = room.around
    const stillMine = accountScope(api)
    try {
      const ready = await withPreviews(photos)
      if (!stillMine()) return
      const sent = await api.sendAlbum(
        chatId,
        ready,
        caption,
        replyToId,
        room.topicFor(replyToId),
        onUploaded,
      )
      if (!stillMine()) return
      outbox.showSent(sent)
      playSent()
    } catch (error) {
      // Only an object can carry the mark: Object.assign would put it on a wrapper of a thrown
      // string, and the caller would never see it.
      if (stillMine() && tellWhy(error, room.around) && error instanceof Object)
        Object.assign(error, { explained: true })
      throw error
    }
  }

  const sendAlbumQuick: ChatOperations['sendAlbumQuick'] = async (
    picked,
    caption,
    replyToId = null,
    prepare,
    effect = null,
    after,
  ) => {
    if (!picked.length) return
    // The draft shows the picked files at once; the prepared ones come into being later, inside
    // the callback.
    const draft = outbox.show({ body: caption, replyToId, effect, ...shown(...picked.map(imageOf)) })
    await deliver(
      draft,
      { album: { picked, caption, prepare, effect }, replyToId },
      async (api, hooks) => {
        if (after) await unlessStopped(hooks, after)
        const photos: PhotoToSend[] = []
        let sent: MessageView | undefined
        try {
          // One after another, with a look at the signal after each. If ten are picked and the
          // draft is withdrawn while the third is prepared, the loop ends there with three in the
          // list.
          for (const photo of picked) {
            photos.push(await prepare(photo))
            // The page draws in between.
            await pause(0)
            hooks.signal.throwIfAborted()
          }
          const ready = await withPreviews(photos)
          hooks.signal.throwIfAborted()
          sent = await api().sendAlbum(
            chatId,
            ready,
            caption,
            replyToId,
            outbox.topicOf(draft),
            undefined,
            effect,
            hooks,
          )
          return sent
        } finally {
          // Runs after success, failure and withdrawal alike, with just the photos prepared so
          // far. The message stays undefined unless the answer came.
          releaseDraftMedia({ attachments: photos.map(imageOf) }, sent)
        }
      },
      sent => {
        if (effect) markEffectSeen([sent.id])
        playSent()
      },
    )
  }

  const sendVoice: ChatOperations['sendVoice'] = (voice, replyToId = null) => {
    const { uri: url, mime, durationMs } = voice
    const draft = outbox.show({ replyToId, ...shown({ kind: 'audio', url, mime, durationMs }) })
    // The extension follows the type in the answer, and that of the recording only where the
    // answer has none.
    return deliver(
      draft,
      { voice, replyToId },
      (api, hooks) => api().sendVoice(chatId, voice, replyToId, outbox.topicOf(draft), hooks),
      ({ id, attachment }) => adoptVoice(id, voiceExt(attachment?.mime ?? mime, attachment?.url), url),
    )
  }

  const sendVideo: ChatOperations['sendVideo'] = (video, caption = '', replyToId = null, poster, after) => {
    // Deliver holds this same object. The callback below puts the poster and the fetched GIF into
    // it, so a failure keeps them as well.
    const upload = { video, caption: caption.trim(), replyToId }
    const gif = video.gif ? video.reuseKey : undefined
    // Read before this send enters itself below, or it would wait for itself.
    const same = gif ? gifsUnderWay.get(gif) : undefined
    const draft = outbox.show({
      body: upload.caption,
      replyToId,
      uploadProgress: 0,
      ...shown(attachmentOfVideo(video)),
      ...(video.viewOnce && { viewOnce: true }),
    })
    const ask: Ask = async (api, hooks) => {
      await unlessStopped(hooks, after)
      // This goes on even if the earlier send failed, as deliver resolves then too.
      await unlessStopped(hooks, same)
      if (poster && !video.poster) {
        // The video can do without.
        const found = await poster.catch(() => null)
        // Zero counts as unknown: a video of width 0 with a poster 640 wide gets 640, and without
        // a poster it stays 0.
        const width = video.width || found?.width || 0
        const height = video.height || found?.height || 0
        upload.video = { ...video, poster: found ?? undefined, width, height }
        if (found) outbox.change(draft.id, shown(attachmentOfVideo(upload.video)))
        hooks.signal.throwIfAborted()
      }
      // Asked only after the wait above, when the earlier send of the same GIF may already have
      // left its media to use again.
      if (video.gif && api().mode !== 'demo' && !sentMedia(room.around.me ?? '', video.reuseKey)) {
        upload.video = await fetchGif(upload.video, hooks.signal)
        hooks.signal.throwIfAborted()
      }
      return api().sendVideo(chatId, upload.video, upload.caption, replyToId, hooks, outbox.topicOf(draft))
    }
    const sent = deliver(draft, upload, ask, playSent)
    if (gif) {
      gifsUnderWay.set(gif, sent)
      // A later send of the same GIF may have taken the entry. If A ends while B is under way, the
      // map holds B's promise and A leaves it there.
      void sent.then(() => gifsUnderWay.get(gif) === sent && gifsUnderWay.delete(gif))
    }
    return sent
  }

  const sendFile: ChatOperations['sendFile'] = (file, replyToId = null, after) => {
    const { uri: url, mime, name, size } = file
    const draft = outbox.show({
      replyToId,
      uploadProgress: 0,
      ...shown({ kind: 'file', url, mime, name, size }),
    })
    // The draft is already on the screen while this waits for what must go before it.
    const ask: Ask = async (api, hooks) => {
      await unlessStopped(hooks, after)
      return api().sendFile(chatId, file, replyToId, hooks, outbox.topicOf(draft))
    }
    return deliver(draft, { file, replyToId }, ask, playSent)
  }

  return { sendPhoto, sendAlbum, sendAlbumQuick, sendVoice, sendVideo, sendFile }
}
