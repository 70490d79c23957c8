/*
 * Tells what kind of attachment a label or a file name stands for, and finds that name in the
 * first line of a message. Both tables are searched from the top, so narrow rows must stay above
 * the broad ones.
 */
import type { ImportKind } from './records'

/**
 * With one of these extensions a name is believed even if the file is not there.
 */
const KNOWN = new Set(
  (
    'jpg jpeg png webp heic gif opus ogg m4a aac mp3 wav amr mp4 mov 3gp webm ' +
    'pdf doc docx xls xlsx ppt pptx zip rar txt vcf apk'
  ).split(' '),
)

/** The first hit decides. */
const LABELS: [RegExp, ImportKind][] = [
  [/image|photo|изображ|фото|сурет/, 'photo'],
  [/sticker|стикер|наклей/, 'sticker'],
  [/gif/, 'gif'],
  [/video|видео|бейне/, 'video'],
  [/audio|аудио|голос/, 'voice'],
  [/contact|контакт/, 'contact'],
  [/media|медиа/, 'media'],
  [/document|документ|файл|құжат/, 'file'],
]

/**
 * Matches whatever it is given, for rows that look at the extension alone.
 */
const ANY = /^/

/** By name and extension; the first hit decides. */
const FILES: [RegExp, RegExp, ImportKind][] = [
  [/sticker|^stk-/i, ANY, 'sticker'],
  [/GIF/, /^mp4$/, 'gif'],
  [ANY, /^gif$/, 'gif'],
  [ANY, /^(jpe?g|png|webp|heic)$/, 'photo'],
  [/ptt|audio/i, /^(opus|ogg|m4a|aac|mp3|amr)$/, 'voice'],
  [ANY, /^(opus|ogg)$/, 'voice'],
  [ANY, /^(m4a|aac|mp3|wav|amr|flac)$/, 'audio'],
  [ANY, /^(mp4|mov|3gp|webm|mkv)$/, 'video'],
  [ANY, /^vcf$/, 'contact'],
]

/**
 * Without the sign `lastIndexOf` gives -1, so the whole text comes back: a name with no dot is its
 * own extension and ends as 'file'.
 */
const lastPart = (path: string, sign: string) => path.slice(path.lastIndexOf(sign) + 1)

/**
 * The patterns are in lower case and have no `i` flag, hence `toLowerCase`.
 */
export const kindOfLabel = (label: string): ImportKind =>
  LABELS.find(([pieces]) => pieces.test(label.toLowerCase()))?.[1] ?? 'media'

export function kindOfFile(path: string): ImportKind {
  const name = lastPart(path, '/')
  const extension = lastPart(name, '.').toLowerCase()
  return FILES.find(([names, extensions]) => names.test(name) && extensions.test(extension))?.[2] ?? 'file'
}

/** The file that a message's first line stands for: `<attached: pic.jpg>` or `pic.jpg (file attached)`. */
export function attachmentName(line: string, exists: (name: string) => boolean): string | null {
  const match =
    /^<[^:<>]{2,40}:([^<>]+)>$/.exec(line) ?? /^(.+\.[a-z0-9]{2,5})\s+\([^()]{3,40}\)$/i.exec(line)
  const name = match?.[1]?.trim()
  // 'plan.dwg' is no known extension, so it counts only if `exists` finds it; otherwise the line
  // remains ordinary text.
  return name && (KNOWN.has(lastPart(name, '.').toLowerCase()) || exists(name)) ? name : null
}
