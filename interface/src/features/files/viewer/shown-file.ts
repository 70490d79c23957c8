/*
 * Turns a file, or an entry of an archive, into something the viewer can show: an address for
 * images and PDFs, decoded text, or the list of a zip. `loadFile` picks the way by the name and
 * downloads where bytes are needed. For entries, `closedBy` has to be asked before `openEntry`,
 * which doesn't check kind or size itself. Blob addresses made here hold memory until `freeShown`
 * gets the result.
 */
import type { Readable } from '@/lib/store'
import { cutText } from '@/lib/text/cut'
import type { HandedFile } from '../handed'
import { extOfName, type FileViewKind, viewKindOf } from '../names'
import { download } from './downloads'
import { readZipEntry, readZipIndex, type ZipIndexEntry } from './zip-entries'

export const TEXT_MAX_BYTES = 3 * 1024 * 1024
export const DOC_MAX_BYTES = 100 * 1024 * 1024
export const ENTRY_TEXT_MAX_BYTES = 5 * 1024 * 1024
export const ENTRY_IMAGE_MAX_BYTES = 40 * 1024 * 1024
export const TEXT_SHOWN_MAX = 300_000

export type ShownText = {
  kind: 'text' | 'markdown'
  text: string
  /** It goes on. */
  cut: boolean
}
/**
 * `data` is the whole archive, kept because `openEntry` reads the entries out of it later.
 */
export type ShownArchive = { kind: 'zip'; entries: ZipIndexEntry[]; data: Uint8Array }
/** `free` gives back what the page holds behind the address. */
type ShownAddress = { kind: 'image' | 'pdf'; uri: string; free?: () => void }
export type ShownFile = ShownAddress | ShownArchive | ShownText

export function textShown(bytes: Uint8Array, kind: ShownText['kind']): ShownText {
  const text = new TextDecoder().decode(bytes)
  // Counted in UTF-16 units, not bytes: a plain ASCII file of 1 MiB has 1,048,576 and is cut to
  // 300,000.
  const cut = text.length > TEXT_SHOWN_MAX
  return { kind, text: cut ? cutText(text, 0, TEXT_SHOWN_MAX) : text, cut }
}

function addressed(kind: ShownAddress['kind'], bytes: Uint8Array<ArrayBuffer>, type: string): ShownAddress {
  const uri = URL.createObjectURL(new Blob([bytes], { type }))
  return { kind, uri, free: () => URL.revokeObjectURL(uri) }
}

function read(bytes: Uint8Array<ArrayBuffer>, kind: Exclude<FileViewKind, 'image'>): ShownFile {
  if (kind === 'pdf') return addressed(kind, bytes, 'application/pdf')
  if (kind === 'zip') return { kind, data: bytes, entries: readZipIndex(bytes).filter(({ dir }) => !dir) }
  return textShown(bytes, kind)
}

export type Loading = { shown: Promise<ShownFile>; percent?: Readable<number> }

/** Give `freeShown` what it answers. */
export function loadFile({ url, name }: HandedFile): Loading {
  const kind = viewKindOf(name)
  if (!kind) return { shown: Promise.reject(new Error('no_view')) }
  // Shown straight from its own address, without a download. There is no `free`, as no blob was
  // made.
  if (kind === 'image') return { shown: Promise.resolve({ kind, uri: url }) }
  // Its frame would save the file in place of showing it.
  if (kind === 'pdf' && navigator.pdfViewerEnabled === false)
    return { shown: Promise.reject(new Error('no_pdf')) }
  const isText = kind === 'text' || kind === 'markdown'
  const { bytes, percent } = download(url, isText ? TEXT_MAX_BYTES : DOC_MAX_BYTES)
  return { shown: bytes.then(whole => read(whole, kind)), percent }
}

const ENTRY_IMAGE_MIME: Record<string, string> = {
  png: 'image/png',
  gif: 'image/gif',
  webp: 'image/webp',
  bmp: 'image/bmp',
  heic: 'image/heic',
}

/** Why it stays closed, by the name of the text about that. */
export function closedBy({ encrypted, name, size }: ZipIndexEntry) {
  if (encrypted) return 'encrypted'
  const kind = viewKindOf(name)
  // `openEntry` would decode the bytes of these as text.
  if (!kind || kind === 'zip' || kind === 'pdf') return 'cantPreview'
  // An entry of exactly the limit still opens. Text gets 5 MiB here, against 3 MiB for a file on
  // its own.
  return size > (kind === 'image' ? ENTRY_IMAGE_MAX_BYTES : ENTRY_TEXT_MAX_BYTES) ? 'tooBig' : null
}

/** Give `freeShown` what it answers. */
export function openEntry(data: Uint8Array, { name, size }: ZipIndexEntry): ShownAddress | ShownText {
  const bytes = readZipEntry(data, name, size)
  if (!bytes) throw new Error('not_found')
  const kind = viewKindOf(name)
  if (kind !== 'image') return textShown(bytes, kind === 'markdown' ? kind : 'text')
  // `jpg` and `jpeg` aren't in the table and get their type from this fallback.
  return addressed('image', bytes, ENTRY_IMAGE_MIME[extOfName(name)] ?? 'image/jpeg')
}

/**
 * Does nothing for text, archives and images shown from their own address.
 */
export const freeShown = (shown: ShownFile) => 'free' in shown && shown.free?.()
