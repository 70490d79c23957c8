import { toHex } from '@/lib/crypto/bytes'
import { secureRandomBytes } from '@/lib/crypto/random'
import { onAccountLeft } from '@/lib/messenger/account-scope'
import { cutText } from '@/lib/text/cut'

/** What somebody shares into the app, on its way to the chat that they pick. */
export type SharedItem =
  { kind: 'text'; text: string } | { kind: 'image' | 'video' | 'file'; path: string; name?: string }

/** The server refuses a longer one. */
export const LONGEST_MESSAGE = 8000
const LONGEST_NAME = 200

let kept: readonly SharedItem[] = []
let armed = ''

/** A token for the address of the chat that is opened for what is kept; an earlier one is worth nothing any more. */
export function armShare(): string {
  armed = Date.now().toString(36) + toHex(secureRandomBytes(16))
  return armed
}

export const shareArmed = (token?: string) => Boolean(token) && token === armed

export function disarmShare() {
  armed = ''
}

/** Another list than the one that is kept needs a token of its own. */
export function keepShared(items: readonly SharedItem[]) {
  if (items !== kept) disarmShare()
  kept = items
}

/** Once, for the chat that has the token. */
export function takeShared(token?: string): readonly SharedItem[] {
  if (!shareArmed(token)) return []
  const taken = kept
  disarmShare()
  kept = []
  return taken
}

// What one account hands over is nothing to the next.
onAccountLeft(() => keepShared([]))

export const peekShared = () => kept
export const sharedCount = () => kept.length

function tryTo<T>(read: () => T): T | undefined {
  try {
    return read()
  } catch {
    return undefined
  }
}

type Entry = { kind?: unknown; text?: unknown; name?: unknown }

/** The payload may be encoded for an address, with "~" where one would take "%" away. */
function entriesOf(payload: string | null | undefined): Entry[] {
  if (!payload) return []
  const readings = [
    () => payload,
    () => decodeURIComponent(payload.replaceAll('~', '%')),
    () => decodeURIComponent(payload),
  ]
  for (const read of readings) {
    const found = tryTo(() => ({ value: JSON.parse(read()) as unknown }))
    if (!found) continue
    const entries: unknown[] = Array.isArray(found.value) ? found.value : []
    return entries.filter((entry): entry is Entry => typeof entry === 'object' && entry !== null)
  }
  return []
}

const isText = ({ kind }: Entry) => String(kind) === 'text'
const textOf = ({ text }: Entry) => (text === undefined || text === null ? '' : String(text))

/** What arrives from outside. Its files can't be read from here: only texts come through. */
export const parseShared = (payload?: string | null): SharedItem[] =>
  entriesOf(payload).flatMap(entry => {
    const text = isText(entry) ? textOf(entry) : ''
    return text.trim() && localFileName(text) === null ? { kind: 'text', text } : []
  })

/** The names of files that came only as the words of their local address. */
export const lostSharedFiles = (payload?: string | null): string[] =>
  entriesOf(payload).flatMap(entry => {
    const file = isText(entry) ? localFileName(textOf(entry)) : null
    return file === null ? [] : cleanName(entry.name) || file
  })

function cleanName(name: unknown): string {
  if (typeof name !== 'string') return ''
  const safe = name.replace(/[\p{Cc}/\\]/gu, '')
  return cutText(safe.trim(), 0, LONGEST_NAME)
}

/** Of a local file's address that was written as a text; null for any other text. */
export function localFileName(text: string): string | null {
  const address = text.trim()
  if (/[\r\n]/.test(address) || !/^(file:\/\/\/|\/private\/var\/|\/var\/mobile\/)/i.test(address)) return null
  const last = address.split(/[?#]/)[0]!.split('/').at(-1)!
  return (tryTo(() => decodeURIComponent(last)) ?? last) || 'file'
}
