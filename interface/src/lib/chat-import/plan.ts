import type { ImportedChat, ImportedMessage, ImportKind, ImportRow } from './records'
import { hashKey } from './text'

export type ImportSummary = {
  count: number
  /** Times of the first and the last message. */
  from: number | null
  to: number | null
  photos: number
  photosMissing: number
  otherMedia: number
}

export type ImportAuthor = { name: string; count: number }

export type ImportStep = { kind: 'text'; rows: ImportRow[] } | { kind: 'photo'; row: ImportRow }

/** What is stored in place of media, in the person's language. */
export type ImportStubTexts = Readonly<Record<Exclude<ImportKind, 'text'> | 'forwarded', string>>

const BODY_MAX = 8000

const PHOTO_TYPES = new Map([
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['png', 'image/png'],
  ['webp', 'image/webp'],
  ['gif', 'image/gif'],
  ['heic', 'image/heic'],
])

const joined = (parts: (string | undefined)[], by: string) => parts.filter(Boolean).join(by)

const writtenAt = ({ clock, at }: ImportedMessage) => clock ?? at

/** One a message. Stored in people's chats for ever: made otherwise, they would import whole histories twice. */
export function keysOf({ source, chatId = '', messages }: ImportedChat, timeOf = writtenAt): string[] {
  const prefix = source === 'telegram' ? 't:' : 'w:'
  const seen = new Map<string, number>()
  return messages.map(message => {
    const { author, kind, fileName = '', text, sourceId } = message
    if (source === 'telegram' && sourceId !== undefined) return prefix + hashKey(`${chatId}|${sourceId}`)
    const base = `${timeOf(message)}|${author}|${kind}|${fileName}|${text}`
    const nth = (seen.get(base) ?? 0) + 1
    seen.set(base, nth)
    return prefix + hashKey(`${base}|${nth}`)
  })
}

/** The type of a picture that can be uploaded. */
export const photoMime = (path: string) =>
  PHOTO_TYPES.get(path.slice(path.lastIndexOf('.') + 1).toLowerCase()) ?? null

const photoOf = ({ kind, file }: ImportedMessage) =>
  kind === 'photo' && file && photoMime(file) ? file : undefined

function durationText(duration = 0): string {
  if (!duration || !Number.isFinite(duration)) return ''
  const total = Math.round(duration)
  const two = (value: number) => String(value).padStart(2, '0')
  const minutes = Math.floor(total / 60)
  const seconds = two(total % 60)
  return minutes < 60
    ? `${minutes}:${seconds}`
    : `${Math.floor(minutes / 60)}:${two(minutes % 60)}:${seconds}`
}

/** `[voice 0:12]` */
export function stubOf(
  { kind, duration, emoji, fileName = '' }: ImportedMessage,
  texts: ImportStubTexts,
): string {
  if (kind === 'text') return ''
  const name = fileName.slice(fileName.lastIndexOf('/') + 1)
  const length = durationText(duration)
  const details: Partial<Record<ImportKind, (string | undefined)[]>> = {
    voice: [length],
    video: [length],
    round: [length],
    audio: [length, name],
    file: [name],
    sticker: [emoji],
  }
  return `[${joined([texts[kind] ?? texts.media, ...(details[kind] ?? [])], ' ')}]`
}

/** Without what a database can't store: one such character would make it refuse the whole batch. */
const storable = (text: string) => text.replaceAll('\0', '').replace(/\p{Surrogate}/gu, '\ufffd')

/** Of other years the text has a sign or no meaning, which a database refuses as well. */
const STORABLE_YEAR = /^(?!0000)\d/

function cut(text: string): string {
  const half = /[\ud800-\udbff]/.test(text.charAt(BODY_MAX - 1))
  return text.slice(0, half ? BODY_MAX - 1 : BODY_MAX)
}

/** `me` is the author that the person marked as their own. */
export function planRows(chat: ImportedChat, me: string | null, texts: ImportStubTexts): ImportRow[] {
  const keys = keysOf(chat)
  // Former versions took the time from the device's zone.
  const formerKeys = chat.messages.some(message => writtenAt(message) !== message.at)
    ? keysOf(chat, ({ at }) => at)
    : keys
  const keyOf = new Map<string | undefined, string>()
  for (const [n, { sourceId }] of chat.messages.entries()) if (sourceId) keyOf.set(sourceId, keys[n]!)
  const rows: ImportRow[] = []
  for (const [n, message] of chat.messages.entries()) {
    const { forwardedFrom, text, author } = message
    const photo = photoOf(message)
    const parts = [
      forwardedFrom && texts.forwarded.replace('{name}', () => forwardedFrom),
      photo ? '' : stubOf(message, texts),
      text.trim() && text,
    ]
    const body = cut(storable(joined(parts, '\n')))
    const at = new Date(message.at).toISOString()
    const replyKey = keyOf.get(message.replyTo)
    if (!STORABLE_YEAR.test(at) || (!body.trim() && !photo)) continue
    const [key, formerKey] = [keys[n]!, formerKeys[n]!]
    const row: ImportRow = { key, at, author: storable(author), mine: author === me, body }
    if (formerKey !== key) row.knownBy = message.at < writtenAt(message) ? [formerKey, key] : [key, formerKey]
    if (replyKey) row.replyKey = replyKey
    if (photo) row.photo = photo
    rows.push(row)
  }
  return rows
}

/** Photos go one by one, whatever stands between them in batches. */
export function stepsOf(rows: ImportRow[], size = 200): ImportStep[] {
  const steps: ImportStep[] = []
  for (const row of rows) {
    const last = steps.at(-1)
    if (row.photo) steps.push({ kind: 'photo', row })
    else if (last?.kind === 'text' && last.rows.length < size) last.rows.push(row)
    else steps.push({ kind: 'text', rows: [row] })
  }
  return steps
}

export function summaryOf({ messages }: ImportedChat): ImportSummary {
  const summary: ImportSummary = {
    count: messages.length,
    from: null,
    to: null,
    photos: 0,
    photosMissing: 0,
    otherMedia: 0,
  }
  for (const message of messages) {
    const { at, kind } = message
    summary.from = Math.min(summary.from ?? at, at)
    summary.to = Math.max(summary.to ?? at, at)
    if (kind === 'photo') summary[photoOf(message) ? 'photos' : 'photosMissing']++
    else if (kind !== 'text') summary.otherMedia++
  }
  return summary
}

/** Who wrote most comes first. */
export function authorsOf({ messages }: ImportedChat): ImportAuthor[] {
  const counts = new Map<string, number>()
  for (const { author } of messages) counts.set(author, (counts.get(author) ?? 0) + 1)
  return [...counts]
    .map(([name, count]) => ({ name, count }))
    .sort((one, other) => other.count - one.count || one.name.localeCompare(other.name))
}

/** Of two people, the one after whom the chat isn't named. */
export function guessMe({ title }: ImportedChat, authors: ImportAuthor[]): string | null {
  const names = authors.map(({ name }) => name).filter(Boolean)
  if (names.length !== 2 || !title || !names.includes(title)) return null
  return names.find(name => name !== title) ?? null
}
