import { onAccountLeft, refuseAnswers } from '@/lib/messenger/account-scope'
import type { ConversationView } from '@/lib/messenger/records/conversation'
import type { MessageView } from '@/lib/messenger/records/message'
import { isPlain } from '@/lib/messenger/untrusted'
import { onMakeRoom, pageKeys, storage } from '@/lib/storage/storage'
import { dropCopy, FEED_KEY, forgetLists, isCopy, LIST_KEY } from './lists'
import { dropHalfOfTranslations, forgetTranslations } from './translations'
import { dropWrites, writeNext, writeSoon } from './write-queue'

const INDEX_KEY = 'velmo.cache.index'
const NEWEST_KEY = 'velmo.cache.newest'
/** How each chat is protected. */
export const PRIVACY_KEY = 'velmo.cache.privacy'
const keyOf = (chatId: string) => `velmo.cache.chat.${chatId}`

const CHATS = 12
const MESSAGES = 40
const ALL_CHARS = 1_500_000
const MORE_TRIES = 5

/** What is kept of one chat. */
export type ChatEntry = {
  messages: readonly MessageView[]
  conversation: ConversationView | null
  /** Up to then nothing is missing between the messages. */
  complete?: string | null
  /** Edits and deletions up to then have been taken in; by this device's clock, in milliseconds. */
  changedUpTo?: number | null
}

let waiting = new Map<string, ChatEntry>()
/** How long each stored entry is. */
let sizes: Map<string, number> | null = null
/** Never gives way to itself. */
let beingWritten: string | null = null
let evictions = 0

/** Ids of the stored chats, the one written longest ago first. */
function readIndex(): string[] {
  const stored = storage.getJson<unknown>(INDEX_KEY, null)
  return Array.isArray(stored) ? stored.filter(id => typeof id === 'string') : []
}

export const cachedChatIds = () => new Set(readIndex())

/** Chat id → time of the newest message stored of it. */
export function savedNewest(): Record<string, string> {
  const stored = storage.getJson<unknown>(NEWEST_KEY, null)
  return isPlain(stored) ? (stored as Record<string, string>) : {}
}

export function readChat(chatId: string): ChatEntry | null {
  const stored = storage.getJson<unknown>(keyOf(chatId), null)
  return isPlain(stored) && Array.isArray(stored.messages) ? (stored as ChatEntry) : null
}

/** Keeps a chat's last messages for the next start. What is still being sent lives in memory alone. */
export function writeChat(chatId: string, { messages, ...rest }: ChatEntry) {
  const sent = messages.filter(({ status }) => status !== 'pending' && status !== 'failed')
  waiting.delete(chatId)
  waiting.set(chatId, { messages: sent.slice(-MESSAGES), ...rest })
  writeSoon(INDEX_KEY, storeWaiting)
}

function readSizes() {
  sizes ??= new Map(readIndex().map(id => [id, storage.get(keyOf(id))?.length ?? 0]))
  return sizes
}

/** Their index entry has to go as well. */
function removeEntries(chatIds: string[]) {
  if (!chatIds.length) return
  const newest = savedNewest()
  for (const id of chatIds) {
    storage.remove(keyOf(id))
    readSizes().delete(id)
    delete newest[id]
  }
  storage.setJson(NEWEST_KEY, newest)
}

/** The answer is how many characters become free. */
function evictOldest(): number {
  const index = readIndex()
  const oldest = index.find(id => id !== beingWritten)
  if (oldest === undefined) return 0
  evictions += 1
  const chars = readSizes().get(oldest) || 1
  removeEntries([oldest])
  storage.setJson(
    INDEX_KEY,
    index.filter(id => id !== oldest),
  )
  return chars
}

function keepUnderLimit(chatId: string, length: number) {
  const known = readSizes()
  const others = () => [...known].reduce((sum, [id, size]) => (id === chatId ? sum : sum + size), 0)
  while (others() + length > ALL_CHARS) {
    const before = known.size
    if (!evictOldest() || known.size === before) return
  }
}

function storeEntry(chatId: string, entry: ChatEntry): boolean {
  const text = JSON.stringify(entry)
  beingWritten = chatId
  try {
    keepUnderLimit(chatId, text.length)
    let written = storage.set(keyOf(chatId), text)
    for (let tries = 0; !written && tries < MORE_TRIES && evictOldest(); tries++)
      written = storage.set(keyOf(chatId), text)
    if (written) readSizes().set(chatId, text.length)
    return written
  } finally {
    beingWritten = null
  }
}

function storeWaiting() {
  const chats = waiting
  waiting = new Map()
  const index = [...readIndex().filter(id => !chats.has(id)), ...chats.keys()]
  removeEntries(index.splice(0, Math.max(0, index.length - CHATS)))
  storage.setJson(INDEX_KEY, index)

  const before = evictions
  const evicted = (chatId: string) => evictions !== before && !readIndex().includes(chatId)
  const times = new Map<string, string | undefined>()
  const writes = index.flatMap(id => {
    const entry = chats.get(id)
    if (!entry) return []
    return () => {
      if (!evicted(id) && storeEntry(id, entry)) times.set(id, entry.messages.at(-1)?.createdAt)
    }
  })
  writeNext(...writes, () => {
    const newest = savedNewest()
    for (const [id, time] of times) {
      if (time && !evicted(id)) newest[id] = time
      else delete newest[id]
    }
    storage.setJson(NEWEST_KEY, newest)
  })
}

type Left = (messages: readonly MessageView[]) => readonly MessageView[]

/** `sign`: stands in the text of each chat that has some to take out. */
const takeOut = (chatId: string, sign: string, left: Left) => () => {
  if (waiting.has(chatId) || !storage.get(keyOf(chatId))?.includes(sign)) return
  const entry = readChat(chatId)
  if (!entry) return
  const messages = left(entry.messages)
  if (messages !== entry.messages) storeEntry(chatId, { ...entry, messages })
}

/** Takes messages out of the storage whose time is over, also of chats that nobody opens again. */
export function dropExpired(withoutExpired: Left) {
  writeNext(...readIndex().map(chatId => takeOut(chatId, '"expiresAt":"', withoutExpired)))
}

/** Takes a message out of what is stored of its chat, and out of what is about to be. */
export function dropMessage(chatId: string, messageId: string) {
  const left: Left = messages => messages.filter(({ id }) => id !== messageId)
  const next = waiting.get(chatId)
  if (next) waiting.set(chatId, { ...next, messages: left(next.messages) })
  else writeNext(takeOut(chatId, messageId, left))
}

/** Of these nothing is stored any more. */
export function dropChats(chatIds: string[]) {
  for (const id of chatIds) waiting.delete(id)
  writeNext(() => {
    removeEntries(chatIds)
    storage.setJson(
      INDEX_KEY,
      readIndex().filter(id => !chatIds.includes(id)),
    )
  })
}

onMakeRoom((chars, key) => {
  let freed = 0
  while (freed < chars) {
    // One copy doesn't take the room of what matters more.
    const more = evictOldest() || dropHalfOfTranslations() || (isCopy(key) ? 0 : dropCopy())
    if (!more) break
    freed += more
  }
  return freed > 0
})

/** Keys of the signed-in account: `light` ones are put by while another one is here, `heavy` ones removed. */
export const chatAreaKeys = () => ({
  light: [LIST_KEY, FEED_KEY],
  // Two tabs that write at once may leave a chat out of the index.
  heavy: [INDEX_KEY, NEWEST_KEY, PRIVACY_KEY, ...(pageKeys() ?? []).filter(key => key.startsWith(keyOf('')))],
})

function forgetMemory() {
  dropWrites()
  waiting = new Map()
  sizes = null
}
onAccountLeft(forgetMemory)

/**
 * Wipes all that is stored of chats and the feed. The account goes on: refusing its answers here would leave open chats
 * deaf and texts unsent.
 */
export function clearStoredChats() {
  const { heavy } = chatAreaKeys()
  forgetMemory()
  for (const key of heavy) storage.remove(key)
  forgetLists()
  forgetTranslations()
}

/** The same for an account that leaves: what is on its way doesn't come back either. */
export function forgetChats() {
  refuseAnswers()
  clearStoredChats()
}
