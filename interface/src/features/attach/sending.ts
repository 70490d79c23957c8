/*
 * Sends what is staged in a chat's album draft: at once, as a single view-once photo, or at a set
 * time. Each way begins with takeStaged, which empties the draft and takes the pending reply. The
 * view-once and the timed way stage unsent items again after a failure, but only while the account
 * scope taken at their start still holds. Where several messages come of it, the caption and the
 * reply go to the first alone.
 */
import { playEffect } from '@/features/effects/entry'
import { notice } from '@/lib/dialogs'
import { holdPhotos, writeAlbumDraft } from '@/lib/drafts/album-photos'
import { readAlbumDraft } from '@/lib/drafts/albums'
import { writeDraft } from '@/lib/drafts/texts'
import { errorText } from '@/lib/errors/errors'
import { haptics } from '@/lib/haptics'
import { photoToSend, shrinkPhoto } from '@/lib/media/shrink'
import { type AlbumItem, splitAlbum } from '@/lib/media-kinds/albums'
import { accountScope } from '@/lib/messenger/account-scope'
import type { PhotoToSend } from '@/lib/messenger/records/outgoing'
import { later } from '@/lib/timers'
import type { ChatBody } from '@/ui/chat/chat-body'
import { emptyComposer } from '@/ui/chat/writing'
import { tellScheduled } from '@/ui/composer/useScheduledSummary'
import { release, stageAgain } from './staged'

export type AlbumSendOptions = {
  viewOnce: boolean
  /** 0: gone when the viewer closes it. */
  viewOnceSeconds?: number
  /** Of photos alone. */
  effect?: string
}

/** By then the photos are on the screen. */
const EFFECT_AFTER_MS = 350

const photosIn = (items: readonly AlbumItem[]) => items.filter(({ video }) => !video)

/** Takes out what waits, with the reply that it belongs to. */
function takeStaged(body: ChatBody) {
  const items = readAlbumDraft(body.chatKey)
  const { reply, quote } = body.now()
  const { replyTo } = body.takeReply()
  writeAlbumDraft(body.chatKey, [])
  const giveBack = (rest = items) => {
    stageAgain(body, rest)
    // A reply chosen in the meantime is kept; the old one returns only where there is none.
    if (!body.now().reply) body.set({ reply, quote })
  }
  return { items, replyTo, giveBack }
}

async function sendOnce(body: ChatBody, options: AlbumSendOptions) {
  const { items, replyTo, giveBack } = takeStaged(body)
  const stillMine = accountScope(body.api())
  const { session } = body.now()
  try {
    // The caller has checked that the draft is not empty, so there is a first item; it is the only
    // one sent.
    const photo = await shrinkPhoto(items[0]!)
    release(items)
    await session.sendPhoto({ ...photo, ...options }, replyTo)
  } catch (error) {
    if (!stillMine()) return
    giveBack()
    const { common } = body.text()
    notice(common.error, errorText(error, common.retry))
  }
}

/** All of it shows at once and in its order; each upload waits for the one before. */
export function sendStaged(body: ChatBody, caption: string, options: AlbumSendOptions) {
  if (!readAlbumDraft(body.chatKey).length) return
  haptics.tap()
  body.scrollToNewest()
  if (options.viewOnce) return void sendOnce(body, options)

  const { items, replyTo } = takeStaged(body)
  const { session } = body.now()
  // The first message has the caption and answers.
  let words = caption
  let answered = replyTo
  let before: Promise<unknown> = Promise.resolve()
  function next(send: (words: string, replyTo: string | null, after: Promise<unknown>) => Promise<void>) {
    // The arguments are read before the assignment, so send gets the promise of the earlier
    // messages, and the new promise resolves only once both have. All calls are made in one pass;
    // the waiting is left to what send does with it.
    before = Promise.all([before, send(words, answered, before)])
    words = ''
    answered = null
  }
  const sendFilms = () => {
    for (const { video } of items)
      if (video) next((...[text, reply, after]) => session.sendVideo(video, text, reply, undefined, after))
  }
  let effect = options.effect ?? null
  const sendPhotos = () => {
    // The caption is looked at when this runs: if a film went first, words is already '' and the
    // albums are split as without a caption.
    for (const album of splitAlbum(photosIn(items), words !== '')) {
      const own = effect
      next((text, reply, after) => session.sendAlbumQuick(album, text, reply, shrinkPhoto, own, after))
      effect = null
    }
  }
  if (effect) later(EFFECT_AFTER_MS, () => playEffect(body, options.effect!))
  // The first item decides which kind leads: photo, video, photo goes out as the photos, then the
  // video.
  const order = items[0]!.video ? [sendFilms, sendPhotos] : [sendPhotos, sendFilms]
  for (const send of order) send()
}

/** More photos than one message holds become several, a second apart. The answer tells whether all went well. */
export async function scheduleStaged(body: ChatBody, caption: string, sendAt: string): Promise<boolean> {
  const { items, replyTo, giveBack } = takeStaged(body)
  const api = body.api()
  const stillMine = accountScope(api)
  const albums = splitAlbum(photosIn(items), caption !== '')
  const keepWaiting = holdPhotos(body.chatKey, items)
  // Found once by the reply, since the later messages are sent without one but belong to the same
  // topic.
  const topicId = body.now().session.topicFor(replyTo)
  let done = 0
  try {
    for (const album of albums) {
      const photos: PhotoToSend[] = []
      for (const photo of album) photos.push(await photoToSend(photo))
      // Preparing photos takes time, in which the account may have changed; then nothing more is
      // scheduled.
      if (!stillMine()) return false
      // The count of messages already accepted is also the offset in seconds: for 10:00:00 three
      // albums get 10:00:00, 10:00:01 and 10:00:02.
      await api.scheduleMessage(body.id, {
        body: done ? '' : caption,
        photos,
        sendAt: new Date(Date.parse(sendAt) + 1000 * done).toISOString(),
        replyToId: done ? null : replyTo,
        topicId,
      })
      done += 1
      keepWaiting(albums.slice(done).flat())
      // Not before the message is accepted, as a failed album is staged again.
      release(album)
      // Text that was changed since then differs from the caption and stays.
      if (done === 1 && body.composer.current?.getText().trim() === caption) emptyComposer(body)
    }
  } catch (error) {
    if (!stillMine()) return false
    // If the second of three albums fails, the last two are staged again. The reply is not
    // restored, for the first message has used it.
    if (done) stageAgain(body, albums.slice(done).flat())
    else giveBack()
    keepWaiting([])
    const { scheduled, common } = body.text()
    notice(scheduled.failed, errorText(error, common.retry))
  }
  if (done) tellScheduled()
  return done === albums.length
}

/** What is written over the photos is the chat's draft: however the sheet ends, no word is lost. */
export function keepCaption(body: ChatBody, caption: string) {
  if (!body.now().editing) writeDraft(body.chatKey, caption.trim())
}
