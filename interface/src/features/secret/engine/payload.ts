import { base64ToBytes } from '@/lib/crypto/bytes'
import { cutText } from '@/lib/text/cut'
import { stripBidi } from '@/lib/text/safety'

// What one sealed body carries. It was written by the other person's device, whatever program that runs, so nothing of
// it is stored or used but what `readPayload` lets through.

const MESSAGE_KINDS = ['text', 'photo', 'voice', 'file', 'screenshot'] as const
export type MessageKind = (typeof MESSAGE_KINDS)[number]

export type SecretFileMeta = {
  /** Where the sealed file lies: the chat's id, a slash and 32 hex digits. */
  path: string
  key: string
  nonce: string
  size: number
  mime: string
  name?: string
  width?: number
  height?: number
  durationMs?: number
}

export type MessagePayload = {
  id: string
  kind: MessageKind
  text?: string
  at: number
  reply?: string
  file?: SecretFileMeta
}

/** `read`: seen by now. `delete`: to be deleted on both sides. */
export type MarkPayload = { id: string; kind: 'read' | 'delete'; refs: string[]; at: number }

export type SecretPayload = MessagePayload | MarkPayload

export const TEXT_LIMIT = 20_000
const NAME_LIMIT = 255
const MIME_LIMIT = 100
const LARGEST = 1e6

export const isMark = (payload: SecretPayload): payload is MarkPayload =>
  payload.kind === 'read' || payload.kind === 'delete'

const isId = (value: unknown): value is string => typeof value === 'string' && /^[0-9a-f]{32}$/.test(value)
const text = (value: unknown, most: number) => (typeof value === 'string' ? cutText(value, 0, most) : '')
const amount = (value: unknown) =>
  typeof value === 'number' && value > 0 && Number.isFinite(value) ? value : undefined
const length = (value: unknown) => {
  const given = amount(value)
  return given && given <= LARGEST ? given : undefined
}

export const bytesOf = (value: unknown, count: number): Uint8Array<ArrayBuffer> | null => {
  const bytes = typeof value === 'string' && value.length < 100 ? base64ToBytes(value) : null
  return bytes?.length === count ? bytes : null
}

/** Any other address would have this device, signed in, ask the server for whatever the peer likes. */
export const liesIn = (chat: string, path: string) =>
  path.startsWith(`${chat}/`) && /^[0-9a-f]{32}$/.test(path.slice(chat.length + 1))

/** Without an empty `path` nothing could be downloaded later: it stands for a file that has failed for good. */
function readFile(given: unknown, chat: string): SecretFileMeta | undefined {
  if (typeof given !== 'object' || given === null) return undefined
  const file = given as Record<string, unknown>
  const path = text(file.path, 200)
  const sound = liesIn(chat, path) && bytesOf(file.key, 32) && bytesOf(file.nonce, 16)
  return withoutAbsent({
    path: sound ? path : '',
    key: sound ? (file.key as string) : '',
    nonce: sound ? (file.nonce as string) : '',
    size: Math.round(amount(file.size) ?? 0),
    mime: text(file.mime, MIME_LIMIT),
    name: stripBidi(text(file.name, NAME_LIMIT)) || undefined,
    width: length(file.width),
    height: length(file.height),
    durationMs: amount(file.durationMs),
  })
}

export function withoutAbsent<T extends object>(record: T): T {
  return Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined)) as T
}

function kindOf(given: unknown, hasFile: boolean): MessageKind {
  const known = MESSAGE_KINDS.find(kind => kind === given)
  // A later version may know more kinds: what can be shown of them is.
  if (!known) return hasFile ? 'file' : 'text'
  return known === 'photo' || known === 'voice' || known === 'file' ? (hasFile ? known : 'text') : known
}

/** Null: nothing in it can be used. */
export function readPayload(given: unknown, chat: string): SecretPayload | null {
  if (typeof given !== 'object' || given === null) return null
  const { id, kind, at, ...rest } = given as Record<string, unknown>
  if (!isId(id)) return null
  const time = typeof at === 'number' && at > 0 && at < 8.64e15 ? Math.trunc(at) : 0
  if (kind === 'read' || kind === 'delete') {
    const refs = Array.isArray(rest.refs) ? rest.refs.filter(isId) : []
    return { id, kind, refs, at: time }
  }
  const file = readFile(rest.file, chat)
  const words = text(rest.text, TEXT_LIMIT)
  const shown = kindOf(kind, Boolean(file))
  if (shown === 'screenshot') return { id, kind: shown, at: time }
  if (shown === 'text' && !words.trim()) return null
  return withoutAbsent({
    id,
    kind: shown,
    text: words || undefined,
    at: time,
    reply: isId(rest.reply) ? rest.reply : undefined,
    file: shown === 'text' ? undefined : file,
  })
}
