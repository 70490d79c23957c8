/*
 * Turns a parsed export into messages in two steps. `telegramChats` lists the chats and keeps the
 * record of each in `raw`; `parseTelegram` later reads the messages of one entry out of that
 * record. The fields have no known type, so small helpers read them and give a fallback instead of
 * throwing. For a message the kind is settled before the text and the file, since it decides which
 * fields those are taken from.
 */
import type { ImportedChat, ImportedMessage, ImportKind } from './records'

type Json = Record<string, unknown>

export type TelegramChatEntry = {
  /** Empty when the export has none. */
  name: string
  id: string
  /** Messages, without the notes of the messenger itself. */
  count: number
  raw: Json
}

/** The latest and, below zero, the earliest time that a date can hold. */
const LAST_TIME = 8.64e15

const MEDIA_KINDS = new Map<unknown, ImportKind>([
  ['voice_message', 'voice'],
  ['video_message', 'round'],
  ['video_file', 'video'],
  ['animation', 'gif'],
  ['sticker', 'sticker'],
  ['audio_file', 'audio'],
])

const PICTURES = new Set<unknown>(['image/jpeg', 'image/png', 'image/webp'])

/**
 * Lists and null are objects to `typeof` as well, so both are ruled out by hand.
 */
const isRecord = (value: unknown): value is Json =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

const textOr = <T>(value: unknown, other: T) => (typeof value === 'string' ? value : other)

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

/** Ids and coordinates are numbers in one export and texts in another. */
const plain = (value: unknown) => (typeof value === 'number' ? String(value) : textOr(value, '')) || undefined

/**
 * `Number('')` would be 0, but `plain` makes an empty text undefined, so missing and empty values
 * both give NaN and fail the `> 0` checks below.
 */
const numberOf = (value: unknown) => Number(plain(value))

const lines = (...parts: (string | undefined)[]) => parts.filter(Boolean).join('\n')

function entryOf(raw: Json): TelegramChatEntry {
  // Can be more than `parseTelegram` returns, as `messageOf` also drops messages without a usable
  // time or any content.
  const count = listOf(raw.messages).filter(item => isRecord(item) && item.type === 'message').length
  return { name: textOr(raw.name, ''), id: plain(raw.id) ?? '', count, raw }
}

/** The chats of a parsed export: its only one, or all that hold messages. */
export function telegramChats(document: unknown): TelegramChatEntry[] {
  if (!isRecord(document)) return []
  // A lone chat is returned even when it holds no messages; the filter on `count` below is for
  // lists.
  if (Array.isArray(document.messages)) return [entryOf(document)]
  const list = isRecord(document.chats) ? listOf(document.chats.list) : []
  return list
    .filter(isRecord)
    .map(entryOf)
    .filter(({ count }) => count > 0)
}

/** The address of a named link stays, in brackets. */
export function telegramText(value: unknown): string {
  const partText = (part: unknown) => {
    if (!isRecord(part)) return textOr(part, '')
    const text = textOr(part.text, '')
    const href = textOr(part.href, '')
    // A link whose text is its own address is not written twice.
    return href && href !== text ? `${text} (${href})` : text
  }
  return Array.isArray(value) ? value.map(partText).join('') : textOr(value, '')
}

function telegramKind(message: Json): ImportKind {
  // The key alone is enough: its value may be a note in place of a path, which `telegramFile`
  // turns into null.
  if ('photo' in message) return 'photo'
  if (isRecord(message.poll)) return 'poll'
  if (isRecord(message.location_information)) return 'location'
  if (isRecord(message.contact_information)) return 'contact'
  // Asked before `file`, or a voice message that has both fields would become a plain file.
  const kind = MEDIA_KINDS.get(message.media_type)
  if (kind) return kind
  if ('file' in message) return PICTURES.has(message.mime_type) ? 'photo' : 'file'
  return 'text'
}

function telegramTime(message: Json): number {
  const isUsable = (time: number) => Math.abs(time) <= LAST_TIME
  const stamp = numberOf(message.date_unixtime) * 1000
  // Seconds become milliseconds: '1600000000' gives 1600000000000. Zero, negative, missing or too
  // large values fall through to `date`, where a time without an offset is read in the zone of
  // this device. If that fails too, the result is NaN and `messageOf` drops the message.
  if (stamp > 0 && isUsable(stamp)) return stamp
  return new Date(textOr(message.date, '')).getTime()
}

function telegramFile(message: Json, kind: ImportKind): string | null {
  // A picture sent as a file is a photo by kind but has no `photo` field, hence the step on to
  // `file`.
  const path = textOr((kind === 'photo' ? message.photo : null) ?? message.file, '')
  // In place of a file that was left out stands a note in brackets.
  return path && !path.startsWith('(') ? path : null
}

function bodyOf(message: Json, kind: ImportKind): string {
  const text = telegramText(message.text)
  const { poll, location_information: place, contact_information: contact } = message
  if (kind === 'poll' && isRecord(poll)) {
    const answers = listOf(poll.answers).filter(isRecord)
    return lines(telegramText(poll.question), ...answers.map(answer => `• ${telegramText(answer.text)}`))
  }
  if (kind === 'location' && isRecord(place)) {
    const { latitude, longitude } = { latitude: plain(place.latitude), longitude: plain(place.longitude) }
    // The coordinates are texts by now, so a latitude of 0 is '0', which counts as present.
    return lines(text, latitude && longitude && `${latitude}, ${longitude}`)
  }
  if (kind === 'contact' && isRecord(contact)) {
    const { first_name, last_name, phone_number } = contact
    const known = [first_name, last_name, phone_number].map(part => textOr(part, '')).filter(Boolean)
    return lines(text, known.join(' '))
  }
  return text
}

function messageOf(message: unknown): ImportedMessage | null {
  if (!isRecord(message) || message.type !== 'message') return null
  const at = telegramTime(message)
  const kind = telegramKind(message)
  const text = bodyOf(message, kind)
  // Blank text is a reason to drop only a message of kind `text`; a photo or a voice message stays
  // without a caption.
  if (!Number.isFinite(at) || (kind === 'text' && !text.trim())) return null
  const duration = numberOf(message.duration_seconds)
  return {
    at,
    author: textOr(message.from, ''),
    kind,
    text,
    file: telegramFile(message, kind),
    fileName: textOr(message.file_name, undefined),
    duration: duration > 0 && Number.isFinite(duration) ? duration : undefined,
    emoji: textOr(message.sticker_emoji, undefined),
    sourceId: plain(message.id),
    replyTo: plain(message.reply_to_message_id),
    forwardedFrom: textOr(message.forwarded_from, '') || undefined,
  }
}

export function parseTelegram({ name, id, raw }: TelegramChatEntry): ImportedChat {
  const messages = listOf(raw.messages)
    .map(messageOf)
    .filter(message => message !== null)
  return { source: 'telegram', title: name || null, chatId: id, messages }
}
