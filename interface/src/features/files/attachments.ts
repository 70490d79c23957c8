/*
 * Opens and saves the files of a message. Opening picks between a sheet, the app's own view and
 * handing the file to `openFile`; saving goes through `save`, which also reports the result. Each
 * way takes the chat's single slot in `fetchingIn` first, so a second tap does nothing while one
 * is at work. Links can go stale, so they are renewed before use, and most ways try once more with
 * a fresh one when the first fails.
 */
import { isSpreadsheet, openChatSheet } from '@/features/space/entry'
import { fill } from '@/i18n/fill'
import { attempt } from '@/lib/attempt'
import { liveFileUrl, objectFileUrl, refreshFileUrl } from '@/lib/backend/files'
import { notice } from '@/lib/dialogs'
import { isPlayableVideoFile } from '@/lib/media-kinds/media-kinds'
import { attachmentsOf } from '@/lib/media-kinds/photos'
import { saveKindOf } from '@/lib/media-kinds/save-kind'
import { areaEpoch } from '@/lib/messenger/account-scope'
import type { Attachment, MessageView } from '@/lib/messenger/records/message'
import { openPaneFile, paneHostReady } from '@/lib/pane-host'
import { createStore } from '@/lib/store'
import { later } from '@/lib/timers'
import { showToast } from '@/lib/toast'
import { noteHere, router } from '@/router/router'
import type { ChatBody } from '@/ui/chat/chat-body'
import { perChat } from '@/ui/chat/parts'
import { handFile } from './handed'
import { fileName, mediaName, viewKindOf } from './names'
import { checkLink, openFile, saveFile } from './saving'
import { unlessDangerous } from './warning'

/** The message whose file is being opened or saved: one at a time. */
export const fetchingIn = perChat(() => createStore<string | null>(null))

/** Alone until it ends; what is asked for meanwhile is ignored. */
async function alone(body: ChatBody, id: string, work: () => Promise<unknown>) {
  const fetching = fetchingIn(body)
  if (fetching.get()) return
  // Nothing is awaited between the look and this, so two quick taps can't both get in. The slot is
  // given back only after `work`, which therefore has to deal with its own failures.
  fetching.set(id)
  await work()
  fetching.set(null)
}

/** With the link it has, and once more with a new one. */
async function withLink<T>(
  { url, objectId }: Attachment,
  link: Promise<string | null>,
  use: (url: string) => Promise<T>,
): Promise<T> {
  // A link that can't be renewed, by error or by null, falls back to the one in the attachment.
  const first = (await link.catch(() => null)) ?? url
  try {
    return await use(first)
  } catch (error) {
    const next = objectId && (await objectFileUrl(objectId).catch(() => null))
    // Without an object id, or when the new link is the old one, a second try would gain nothing,
    // and the first error goes on.
    if (!next || next === first) throw error
    // `use` may thus run twice, and an error of this second run reaches the caller.
    return use(next)
  }
}

const addressOf = ({ url, downloadUrl }: Attachment) => downloadUrl ?? url

/** What was sent from here is on the disk, unless its original is gone. */
async function linkOf(file: Attachment): Promise<string | null> {
  const address = addressOf(file)
  const isHere =
    address.startsWith('blob:') &&
    (await checkLink(address).then(
      () => true,
      () => false,
    ))
  return isHere ? address : refreshFileUrl(address)
}

const fileOf = (message: MessageView) =>
  attachmentsOf(message).find(({ kind }) => kind === 'file' || kind === 'video')

const SOON_MS = 700

/** Says so when it takes a while; answers whether it did. */
async function sayingSo(toast: { id: string; text: string }, work: () => Promise<unknown>): Promise<boolean> {
  let waited = false
  // Work of 500 ms shows nothing and answers false. Work of 900 ms shows the toast at 700 and
  // answers true; being sticky, it is then the caller's to replace or take down.
  const stop = later(SOON_MS, () => {
    waited = true
    showToast({ ...toast, sticky: true })
  })
  await work()
  stop()
  return waited
}

/** As a sheet of the person's own. */
async function openSheet(body: ChatBody, id: string, file: Attachment) {
  const { space } = body.text()
  const link = linkOf(file)
  const open = (url: string) =>
    openChatSheet({ message: id, chat: body.id, url, name: file.name || 'table.xlsx' })
  const work = () =>
    attempt(() => withLink(file, link, open), { title: space.openFailed, otherwise: space.openFailedCopy })
  await alone(body, id, async () => {
    // Taken down only if it was shown, so that a toast of something else stays.
    if (await sayingSo({ id: `open:${id}`, text: space.opening }, work)) showToast(null)
  })
}

/** Beside the list of chats where there is room, else as a screen. Whoever has gone on meanwhile stays there. */
async function view(body: ChatBody, message: MessageView, file: Attachment) {
  // Noted before the waiting starts, to be compared after it.
  const stillHere = noteHere()
  const address = addressOf(file)
  await alone(body, message.id, async () => {
    const url = (await linkOf(file).catch(() => null)) ?? address
    if (!stillHere() || body.now().covered) return
    const from = { body, message }
    // Both ways of showing get only this key, not the file.
    const key = handFile({ url, name: file.name || 'file', mime: file.mime, from })
    if (paneHostReady()) openPaneFile(key)
    else router.push({ pathname: '/file-view', params: { key } })
  })
}

export function openAttachment(body: ChatBody, message: MessageView) {
  const file = fileOf(message)
  if (!file) return
  const { chat, common, vanish } = body.text()
  const name = file.name ?? ''
  const isProtected = body.now().guarded
  // The order matters: a protected spreadsheet skips this and may still be viewed below, but never
  // becomes a sheet of one's own.
  if (isSpreadsheet(name, file.mime) && !isProtected) return void openSheet(body, message.id, file)
  if (file.kind === 'file' && viewKindOf(name)) return void view(body, message, file)
  // Whatever else opens a file first puts it on the disk, or among the person's own sheets.
  if (isProtected) return notice(vanish.protectedBadge, vanish.fileStays)
  const open = () =>
    withLink(file, linkOf(file), async url => {
      // A dead link has to fail here, before the file is handed over, for `withLink` to try a new
      // one.
      await checkLink(url)
      openFile(url, name)
    })
  const failure = { title: chat.fileOpenFailed, otherwise: common.retry }
  // The slot is taken only when the callback runs, so an open warning doesn't block other files.
  unlessDangerous(name, body.text(), () => void alone(body, message.id, () => attempt(open, failure)))
}

/** Says what `work` answers, if anything. */
async function save(body: ChatBody, id: string, work: () => Promise<string>) {
  const { chat, common } = body.text()
  const toast = { id: `save:${id}` }
  await alone(body, id, async () => {
    const epoch = areaEpoch()
    let text = ''
    const keep = async () => {
      text = await work()
    }
    const waited = await sayingSo({ ...toast, text: chat.downloadingStart }, () =>
      attempt(keep, { title: chat.saveMediaFailed, otherwise: common.retry }),
    )
    // The text is still empty if `work` failed or had nothing to say; then only a waiting toast
    // has to go. After a change of epoch the result isn't announced either.
    if (text && epoch === areaEpoch()) showToast({ ...toast, text })
    else if (waited) showToast(null)
  })
}

export function saveAttachment(body: ChatBody, message: MessageView) {
  const file = fileOf(message)
  if (!file) return
  const name = fileName(file, message.id)
  // A video sent as a plain file is saved like a video too.
  const isFilm = file.kind === 'video' || isPlayableVideoFile(name, file.mime)
  void save(body, message.id, async () => {
    const isSaved = await withLink(file, linkOf(file), async url => {
      if (isFilm) return saveFile({ url, name })
      const isThere = await checkLink(url)
      openFile(url, name)
      return isThere
    })
    return isSaved ? body.text().chat.savedDone : ''
  })
}

/** Photos, albums, recordings and video notes. */
export function saveMedia(body: ChatBody, message: MessageView) {
  const kind = saveKindOf(message)?.kind
  if (!kind) return
  const all = attachmentsOf(message)
  // An album gives all its pictures and videos, any other kind just its first attachment.
  const files =
    kind === 'album' ? all.filter(each => ['image', 'video'].includes(each.kind)) : all.slice(0, 1)
  void save(body, message.id, async () => {
    let done = 0
    let failure: unknown
    for (const [place, file] of files.entries()) {
      const name = mediaName(file, message.createdAt, place)
      try {
        if (await withLink(file, liveFileUrl(file.url), url => saveFile({ url, name }))) done += 1
      } catch (error) {
        // One failure doesn't stop the rest. Of three files with one lost, two are saved and the
        // text says 2 of 3; the error is thrown only when none was saved.
        failure = error
      }
    }
    if (!done && failure) throw failure
    const { savedPart, savedDone } = body.text().chat
    const count = files.length
    // A voice recording is saved without a word.
    if (kind === 'voice' || !done) return ''
    return done < count ? fill(savedPart, { done, count }) : savedDone
  })
}
