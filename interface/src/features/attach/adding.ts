import { fill } from '@/i18n/fill'
import { notice } from '@/lib/dialogs'
import { errorText } from '@/lib/errors/errors'
import { haptics } from '@/lib/haptics'
import { takeWithCamera } from '@/lib/media/camera'
import type { Shot } from '@/lib/media/camera-asked'
import { pickFiles, pickMedia } from '@/lib/media/pick'
import { ALBUM_MAX } from '@/lib/media-kinds/albums'
import { isVideoMime, MAX_UPLOAD_BYTES } from '@/lib/media-kinds/media-kinds'
import { areaEpoch } from '@/lib/messenger/account-scope'
import type { ChatBody } from '@/ui/chat/chat-body'
import { isSendable, readPicked, typeOf } from './picked'
import { stage, tellLimit, tellOverAlbum } from './staged'

/** Why it is not `isSendable`. */
function tellRefused(body: ChatBody, file: File) {
  const { chat, common } = body.text()
  const isFilm = isVideoMime(typeOf(file))
  if (file.size <= MAX_UPLOAD_BYTES)
    return notice(isFilm ? chat.videoFailed : chat.fileFailed, chat.fileOpenFailed)
  const size = fill(common.bytesMB, { n: Math.round(file.size / 2 ** 20) })
  if (isFilm) notice(chat.videoTooBig, fill(chat.videoTooBigCopy, { size }))
  else notice(chat.fileTooBig, fill(chat.fileTooBigCopy, { size }))
}

function sendFile(
  body: ChatBody,
  file: File,
  after?: Promise<unknown>,
  { replyTo }: { replyTo: string | null } = body.takeReply(),
) {
  haptics.tap()
  body.scrollToNewest()
  const { name, size, type } = file
  const mime = type || 'application/octet-stream'
  const uri = URL.createObjectURL(file)
  return body.now().session.sendFile({ uri, mime, name, size, file }, replyTo, after)
}

/** As it is, also when it is a photo. */
export async function sendAsFile(body: ChatBody, file: File, answers?: { replyTo: string | null }) {
  if (await isSendable(file)) void sendFile(body, file, undefined, answers)
  else tellRefused(body, file)
}

/** What comes in quickly is added one after another, in its order. */
let line: Promise<unknown> = Promise.resolve()

/** Photos and films wait to be looked over; anything else is sent at once. */
function addShots(body: ChatBody, shots: readonly Shot[], most = shots.length) {
  const epoch = areaEpoch()
  async function add() {
    const { items, files, refused } = await readPicked(shots.slice(0, most))
    if (epoch !== areaEpoch()) return
    let before: Promise<unknown> = Promise.resolve()
    for (const file of files) before = Promise.all([before, sendFile(body, file, before)])
    await stage(body, items)
    const [first] = refused
    if (first) tellOverAlbum(() => tellRefused(body, first))
    else if (shots.length > most) tellLimit(body, most)
  }
  line = line.then(add).catch(error => {
    const { common, chat } = body.text()
    if (epoch === areaEpoch()) notice(common.error, errorText(error, chat.photoFailed))
  })
}

export const addFiles = (body: ChatBody, files: readonly File[], most?: number) =>
  addShots(
    body,
    files.map(file => ({ file })),
    most,
  )

/** Nothing as well when the account was left meanwhile: the next one has not picked it. */
async function picked<T>(picking: Promise<T | null>): Promise<T | null> {
  const epoch = areaEpoch()
  const found = await picking
  return epoch === areaEpoch() ? found : null
}

/** The ways of attaching that need no other feature. */
export const ownWays = (body: ChatBody) => ({
  async camera() {
    const shot = await picked(takeWithCamera({ films: true }))
    if (shot) addShots(body, [shot])
  },
  async gallery() {
    const files = await picked(pickMedia())
    // The dialog itself lets anybody pick any number.
    if (files) addFiles(body, files, ALBUM_MAX)
  },
  async file() {
    const [file] = (await picked(pickFiles())) ?? []
    if (file) await sendAsFile(body, file)
  },
  table: () => body.composer.current?.insertTable(),
})
