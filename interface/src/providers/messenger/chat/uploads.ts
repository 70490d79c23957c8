import { keepUnsentMedia, restUnsentMedia } from '@/lib/drafts/unsent-media'
import { fetchGif } from '@/lib/gifs/outgoing'
import { makePreview } from '@/lib/media/shrink'
import { adoptVoice, voiceExt } from '@/lib/media/voices'
import { accountScope, onAccountLeft } from '@/lib/messenger/account-scope'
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
import { attachmentOfVideo } from '@/lib/messenger/sent-media'
import { playSent } from '@/lib/sounds'
import { pause } from '@/lib/timers'
import { sentMedia } from '@/providers/messenger/remote/core/sent-media'
import type { Outbox } from './outbox'
import type { Room } from './room'
import { tellWhy } from './send-errors'
import type { ChatOperations } from './session'
import { heldApi } from './turns'
import { isWithdrawn } from './withdrawals'

type Ask = (api: () => MessengerApi) => Promise<MessageView>

/** One after another: each takes a canvas of its own. */
async function withPreviews(photos: readonly PhotoToSend[]): Promise<PhotoToSend[]> {
  const ready: PhotoToSend[] = []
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

const shown = (...attachments: Attachment[]) => ({ attachment: attachments[0], attachments })

/** Ends early, and fails, when the person takes it back. */
async function unlessStopped(signal: AbortSignal, work: Promise<unknown> | undefined) {
  if (!work) return
  const over = new AbortController()
  const stopped = new Promise(done => signal.addEventListener('abort', done, { signal: over.signal }))
  await Promise.race([work, stopped])
  over.abort()
  signal.throwIfAborted()
}

/** By draft id. The screen that cancels an upload may not be the one that began it. */
const running = new Map<string, AbortController>()
onAccountLeft(() => {
  for (const upload of running.values()) upload.abort()
})

/** Name of a GIF → its last send under way: another one needs no upload of its own. */
const gifsUnderWay = new Map<string, Promise<unknown>>()

/** Media go their own way, several at once: a large file holds up nothing. */
export function createUploads(room: Room, outbox: Outbox) {
  const { chatId } = room

  /** `upload` is kept as it then stands when the send fails. */
  async function deliver(
    draft: MessageView,
    upload: FailedUpload,
    ask: Ask,
    done: (sent: MessageView) => void = () => {},
  ) {
    const stillMine = accountScope(room.around.api)
    const api = heldApi(room)
    if (room.around.api.mode === 'online')
      keepUnsentMedia({ chatKey: outbox.placeOf(draft.id), message: draft, upload })
    try {
      const sent = await ask(api)
      if (!stillMine()) return
      outbox.replace(draft, sent, api())
      done(sent)
    } catch (error) {
      if (!stillMine()) return
      if (running.get(draft.id)?.signal.aborted || isWithdrawn(draft.id)) return outbox.giveUp(draft)
      tellWhy(error, room.around, upload)
      keepFailed(draft.id, upload)
      restUnsentMedia(draft.id)
      outbox.fail(draft, error)
    }
  }

  /** The same with progress, and with a way to stop it. */
  async function deliverLarge(
    draft: MessageView,
    upload: FailedUpload,
    ask: (api: () => MessengerApi, hooks: UploadHooks & { signal: AbortSignal }) => Promise<MessageView>,
  ) {
    const controller = new AbortController()
    running.set(draft.id, controller)
    const hooks = {
      signal: controller.signal,
      onProgress: (uploadProgress: number) => outbox.change(draft.id, { uploadProgress }),
    }
    await deliver(draft, upload, api => ask(api, hooks), playSent)
    running.delete(draft.id)
  }

  const sendPhoto: ChatOperations['sendPhoto'] = (photo, replyToId = null) => {
    const { uri: url, mime, width, height, viewOnce, viewOnceSeconds } = photo
    const draft = outbox.show({
      replyToId,
      ...shown({ kind: 'image', url, mime, width, height }),
      ...(viewOnce && { viewOnce, viewOnceSeconds }),
    })
    return deliver(draft, { photo, replyToId }, async api => {
      const [ready] = await withPreviews([photo])
      return api().sendPhoto(chatId, ready!, replyToId, outbox.topicOf(draft))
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
    const draft = outbox.show({ body: caption, replyToId, effect, ...shown(...picked.map(imageOf)) })
    await deliver(
      draft,
      { album: { picked, caption, prepare, effect }, replyToId },
      async api => {
        if (after) await after
        const photos: PhotoToSend[] = []
        let sent: MessageView | undefined
        try {
          for (const photo of picked) {
            photos.push(await prepare(photo))
            // The page draws in between.
            await pause(0)
          }
          const ready = await withPreviews(photos)
          sent = await api().sendAlbum(
            chatId,
            ready,
            caption,
            replyToId,
            outbox.topicOf(draft),
            undefined,
            effect,
          )
          return sent
        } finally {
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
    return deliver(
      draft,
      { voice, replyToId },
      api => api().sendVoice(chatId, voice, replyToId, outbox.topicOf(draft)),
      ({ id, attachment }) => adoptVoice(id, voiceExt(attachment?.mime ?? mime, attachment?.url), url),
    )
  }

  const sendVideo: ChatOperations['sendVideo'] = (video, caption = '', replyToId = null, poster, after) => {
    const upload = { video, caption: caption.trim(), replyToId }
    const gif = video.gif ? video.reuseKey : undefined
    const same = gif ? gifsUnderWay.get(gif) : undefined
    const draft = outbox.show({
      body: upload.caption,
      replyToId,
      uploadProgress: 0,
      ...shown(attachmentOfVideo(video)),
      ...(video.viewOnce && { viewOnce: true }),
    })
    const sent = deliverLarge(draft, upload, async (api, hooks) => {
      await unlessStopped(hooks.signal, after)
      await unlessStopped(hooks.signal, same)
      if (poster && !video.poster) {
        // The video can do without.
        const found = await poster.catch(() => null)
        const width = video.width || found?.width || 0
        const height = video.height || found?.height || 0
        upload.video = { ...video, poster: found ?? undefined, width, height }
        if (found) outbox.change(draft.id, shown(attachmentOfVideo(upload.video)))
        hooks.signal.throwIfAborted()
      }
      if (video.gif && api().mode !== 'demo' && !sentMedia(room.around.me ?? '', video.reuseKey)) {
        upload.video = await fetchGif(upload.video, hooks.signal)
        hooks.signal.throwIfAborted()
      }
      return api().sendVideo(chatId, upload.video, upload.caption, replyToId, hooks, outbox.topicOf(draft))
    })
    if (gif) {
      gifsUnderWay.set(gif, sent)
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
    return deliverLarge(draft, { file, replyToId }, async (api, hooks) => {
      await unlessStopped(hooks.signal, after)
      return api().sendFile(chatId, file, replyToId, hooks, outbox.topicOf(draft))
    })
  }

  return {
    sendPhoto,
    sendAlbum,
    sendAlbumQuick,
    sendVoice,
    sendVideo,
    sendFile,
    cancelUpload: (draftId: string) => running.get(draftId)?.abort(),
  }
}
