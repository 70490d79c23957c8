import type { MessageView } from '@/lib/messenger/records/message'
import { isPlain } from '@/lib/messenger/untrusted'
import { storage, storedChars } from '@/lib/storage/storage'
import { writeSoon } from './write-queue'

const KEY = 'velmo.cache.translations'
const LIMIT = 2000

let table: Map<string, string> | null = null

function readTable(): Map<string, string> {
  if (table) return table
  const stored = storage.getJson<unknown>(KEY, null)
  const texts = Object.entries(isPlain(stored) ? stored : {})
  table = new Map(texts.filter((entry): entry is [string, string] => typeof entry[1] === 'string'))
  return table
}

/** An edit makes a new key, and so asks for a new translation. */
export const translationKey = (language: string, { id, editedAt }: Pick<MessageView, 'id' | 'editedAt'>) =>
  `${language}:${id}:${editedAt ?? ''}`

/** Those of the translations that are stored. */
export function readTranslations(keys: readonly string[]): Record<string, string> {
  const known = readTable()
  return Object.fromEntries(keys.filter(key => known.has(key)).map(key => [key, known.get(key)!]))
}

export function writeTranslations(texts: Record<string, string>) {
  const known = readTable()
  for (const [key, text] of Object.entries(texts)) known.set(key, text)
  dropOldest(known.size - LIMIT)
  storeSoon()
}

const storeSoon = () => writeSoon(KEY, () => void storage.setJson(KEY, Object.fromEntries(readTable())))

export function dropTranslations(messageIds: readonly string[]) {
  const known = readTable()
  const gone = [...known.keys()].filter(key => messageIds.includes(key.split(':')[1]!))
  for (const key of gone) known.delete(key)
  if (gone.length) storeSoon()
}

function dropOldest(count: number) {
  const known = readTable()
  for (const key of [...known.keys()].slice(0, Math.max(0, count))) known.delete(key)
}

/**
 * Gives up the older half, which frees the storage; the rest is stored again with the next translation. The answer is
 * how many characters that were.
 */
export function dropHalfOfTranslations(): number {
  const { size } = readTable()
  if (size < 2) return 0
  dropOldest(Math.ceil(size / 2))
  const chars = storedChars(KEY)
  storage.remove(KEY)
  return chars || 1
}

export function forgetTranslations() {
  table = new Map()
  storage.remove(KEY)
}
