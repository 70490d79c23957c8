import type { UiDictionary } from '@/i18n/dictionary'
import { FilesError } from '@/lib/backend/files'
import { notice } from '@/lib/dialogs'
import { hasDbCode } from '@/lib/errors/errors'
import { hasOwnGifs } from '@/lib/gifs/host'
import { GifDownloadError, isFoundGif } from '@/lib/gifs/outgoing'
import type { FileToSend, VideoToSend } from '@/lib/messenger/records/outgoing'
import { passedSince } from '@/lib/timers'
import type { Room } from './room'

const QUIET_MS = 10_000

let toldAt = Number.NEGATIVE_INFINITY

/** Whether the server wants fewer messages; the person reads it once for a whole burst. */
export function tellTooMany(error: unknown, { text }: Room['around']): boolean {
  if (!hasDbCode(error, 'VE030')) return false
  if (passedSince(toldAt) >= QUIET_MS) {
    toldAt = Date.now()
    notice(text.dbErrors.VE030)
  }
  return true
}

type Sent = { replyToId?: string | null; video?: VideoToSend; file?: FileToSend }
type Words = [title: string, copy?: string]

const tooOften = ({ chat }: UiDictionary): Words => [chat.tooManyUploads, chat.tooManyUploadsCopy]
const noRoom = ({ chat }: UiDictionary): Words => [chat.storageFull, chat.storageFullCopy]
const serverFull = ({ chat }: UiDictionary): Words => [chat.serverFull, chat.serverFullCopy]
const badAlbum = ({ album }: UiDictionary): Words => [album.failed, album.hint]

const infected = ({ fileView }: UiDictionary): Words => [fileView.infectedTitle, fileView.infectedCopy]

/** Codes of the database, which the buckets have in their message, and words of the file service. */
const byCode: Record<string, (text: UiDictionary) => Words> = {
  rate: tooOften,
  quota: noRoom,
  storage_full: serverFull,
  infected,
  VE001: tooOften,
  VE002: noRoom,
  VE003: badAlbum,
  VE004: badAlbum,
  // Its copy says that photos still go through.
  VE007: ({ chat }) => [chat.serverFull],
}

function tooLarge({ text, format }: Room['around'], { video, file }: Sent): Words {
  const size = (video ?? file)?.size
  const { chat } = text
  const copy = video ? chat.videoTooBigCopy : chat.fileTooBigCopy
  return [video ? chat.videoTooBig : chat.fileTooBig, size ? copy.replace('{size}', format.bytes(size)) : '']
}

function wordsFor(error: unknown, around: Room['around'], sent: Sent): Words | undefined {
  const { text } = around
  const { db } = error instanceof FilesError ? error : {}
  const known = Object.keys(byCode).find(code => hasDbCode(error, code) || db === code)
  if (known) return byCode[known]!(text)
  if (error instanceof FilesError) {
    const { code } = error
    if (code === 'too_large') return tooLarge(around, sent)
    if (code === 'file_gone')
      return [sent.video ? text.chat.videoFailed : text.chat.fileFailed, text.chat.fileOpenFailed]
  }
  if (error instanceof GifDownloadError) {
    const isFromOutside = !hasOwnGifs() && isFoundGif(sent.video)
    return [isFromOutside ? text.gifs.sendFailed : text.myGifs.download]
  }
}

/** Says why media could not be sent, where there is more to say than that. The answer tells whether it did. */
export function tellWhy(error: unknown, around: Room['around'], sent: Sent = {}): boolean {
  if (tellTooMany(error, around)) return true
  const words = wordsFor(error, around, sent)
  if (words) notice(...words)
  return words !== undefined
}
