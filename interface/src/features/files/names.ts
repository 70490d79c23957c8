/*
 * Judges files by their names and makes up names for those that lack one, without reading a byte
 * of them. The ending of a name, in small letters, decides both whether opening is risky and how
 * the app can show the file. New names get their ending from the type, then from the address, then
 * from the kind of attachment.
 */
import { voiceExt } from '@/lib/media/voices'
import { isVideoNote } from '@/lib/media-kinds/media-kinds'
import type { Attachment } from '@/lib/messenger/records/message'

/** In small letters; empty without one. */
export const extOfName = (name: string) => /\.([a-z\d]{1,10})$/i.exec(name.trim())?.[1]?.toLowerCase() ?? ''

const DANGEROUS = new Set(
  (
    'exe msi bat cmd com scr pif vbs vbe jse wsf wsh hta ps1 psm1 reg lnk cpl jar apk xapk apks aab ipa dmg pkg ' +
    'app iso img docm xlsm pptm dll sys run command scpt'
  ).split(' '),
)

/** Whether opening it may start a program. */
export const isDangerous = (name: string) => DANGEROUS.has(extOfName(name))

export type FileViewKind = 'markdown' | 'text' | 'zip' | 'pdf' | 'image'

const VIEWED: Record<FileViewKind, string> = {
  markdown: 'md markdown',
  text:
    'txt log json xml yaml yml ini conf cfg toml env srt vtt tsv js mjs cjs ts tsx jsx py java kt swift c h cpp hpp ' +
    'cs go rs rb php sh bash zsh sql html htm css scss lua dart gradle properties',
  zip: 'zip',
  pdf: 'pdf',
  image: 'jpg jpeg png gif webp heic heif bmp',
}
/**
 * Turned round for the lookup, from ending to kind: "yml" leads to text. An ending listed under
 * two kinds would go to the later one.
 */
const KINDS = new Map(
  Object.entries(VIEWED).flatMap(([kind, all]) => all.split(' ').map(ext => [ext, kind as FileViewKind])),
)

/** How the app itself shows a file; null: it can't. */
export const viewKindOf = (name: string): FileViewKind | null => KINDS.get(extOfName(name)) ?? null

const BY_MIME: Record<string, string> = {
  'image/jpeg': 'jpg',
  'image/jpg': 'jpg',
  'image/png': 'png',
  'image/webp': 'webp',
  'image/gif': 'gif',
  'image/heic': 'heic',
  'image/heif': 'heif',
  'video/mp4': 'mp4',
  'video/quicktime': 'mov',
  'video/webm': 'webm',
}

/** Of the address itself; "bin" says nothing. */
function extOfLink(url: string) {
  // The ending must stand at the end or right before "?" or "#", so "a.webp?token=1.2" gives webp.
  const found = /\.([a-z\d]{2,5})(?=$|[?#])/i.exec(url)?.[1]?.toLowerCase()
  return found === 'bin' ? undefined : found
}

const two = (part: number) => String(part).padStart(2, '0')

/** "Velmo 2025-03-07 09-05-03": sorted by name they are sorted by time. */
export function datedName(time: Date | string = new Date()) {
  // A time that can't be read becomes the present one, so a name never holds "NaN".
  const given = new Date(time)
  const at = Number.isNaN(given.getTime()) ? new Date() : given
  const day = [at.getFullYear(), two(at.getMonth() + 1), two(at.getDate())].join('-')
  return `Velmo ${day} ${[at.getHours(), at.getMinutes(), at.getSeconds()].map(two).join('-')}`
}

function mediaExt({ kind, mime, url }: Attachment) {
  if (kind === 'audio') return voiceExt(mime, url)
  // Parameters are cut off first: "image/png; q=1" is looked up as "image/png".
  const type = mime.split(';', 1)[0]!.trim().toLowerCase()
  return BY_MIME[type] ?? extOfLink(url) ?? (kind === 'video' ? 'mp4' : 'jpg')
}

/** For photos, films and recordings; `place` counts the items of an album from 0. */
export function mediaName(file: Attachment, createdAt: string, place = 0) {
  const name = file.name?.trim() ?? ''
  // A name without an ending is replaced as a whole, not completed.
  if (/\.[a-z\d]{2,5}$/i.test(name) && !isVideoNote(file)) return name
  return `${datedName(createdAt)}${place ? ` (${place + 1})` : ''}.${mediaExt(file)}`
}

/**
 * Unlike in `mediaName`, a given name is kept even without an ending. Otherwise the first eight
 * characters of the message id tell files apart.
 */
export const fileName = ({ name, kind, url }: Attachment, messageId: string) =>
  name?.trim() || `Velmo ${messageId.slice(0, 8)}.${extOfLink(url) ?? (kind === 'video' ? 'mp4' : 'bin')}`
