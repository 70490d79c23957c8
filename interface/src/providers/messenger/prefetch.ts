import { appActive } from '@/lib/app-active'
import { accountScope, onAccountLeft } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import {
  type ChatEntry,
  cachedChatIds,
  dropChats,
  dropExpired,
  dropMessage,
  readChat,
  savedNewest,
  writeChat,
} from '@/lib/messenger/cache/chats'
import { dropDeleted } from '@/lib/messenger/cache/deleted'
import { keepPrivacy } from '@/lib/messenger/cache/privacies'
import {
  dropTranslations,
  readTranslations,
  translationKey,
  writeTranslations,
} from '@/lib/messenger/cache/translations'
import { withoutExpired, withoutMessages } from '@/lib/messenger/chat-merge'
import { readChatKey } from '@/lib/messenger/ids'
import { markReadUpTo } from '@/lib/messenger/message-list'
import { compareMessages } from '@/lib/messenger/message-order'
import { CHAT_CACHE, forgetShown, OPEN, remember } from '@/lib/messenger/open-chats'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import type { MessageView } from '@/lib/messenger/records/message'
import { takeDraft } from '@/lib/messenger/send-queue'
import { slowLink } from '@/lib/net/link-quality'
import { momentNow } from '@/lib/server-time'
import { later } from '@/lib/timers'

const ROWS = 25
const AGAIN_AFTER_MS = 30_000
const HOLD_MS = 5000
const LONG_ABSENCE_MS = 20_000
const QUIET_MS = 4000
const SAME_MOMENT_MS = 1000

type Job = { api: MessengerApi; chatId: string; language: string }

let queue: Job[] = []
let running = 0
/** Chat id → for which state in the list it was read, and when that was. */
const queuedFor = new Map<string, string>()
const queuedAt = new Map<string, number>()
let holdUntil = 0
let openIds = ''
let openSince = 0
let stopWaiting: (() => void) | null = null

type Connection = { type?: string; saveData?: boolean; effectiveType?: string }

function isSlow(): boolean {
  const { type, saveData, effectiveType } =
    (globalThis.navigator as { connection?: Connection } | undefined)?.connection ?? {}
  return slowLink() || type === 'cellular' || saveData === true || /[23]g$/.test(effectiveType ?? '')
}

const waiting = new Set<() => void>()
let firstListCame = false

/** Runs once the chats are there, or after the longest wait: what matters less asks for nothing before. */
export function afterFirstList(run: () => void, longestWaitMs: number): () => void {
  if (firstListCame) {
    run()
    return () => {}
  }
  const cancel = () => {
    waiting.delete(start)
    stop()
  }
  const start = () => {
    cancel()
    run()
  }
  const stop = later(longestWaitMs, start)
  waiting.add(start)
  return cancel
}

const msOf = (time: string | undefined) => Date.parse(time ?? '') || 0

const isEmptied = ({ preview, previewType = 'gone' }: ConversationRow) => !preview && previewType === 'gone'
const stateOf = (row: ConversationRow) => `${row.updatedAt}${isEmptied(row) ? ' emptied' : ''}`

/** Of a chat that the person is no longer in, or has deleted, nothing stays. */
function dropLeft(rows: readonly ConversationRow[]) {
  const listed = new Set(rows.map(({ id }) => id))
  const kept = [...cachedChatIds(), ...[...CHAT_CACHE.keys()].map(key => readChatKey(key).conversationId)]
  const left = [...new Set(kept)].filter(id => !listed.has(id) && !OPEN.has(id))
  if (!left.length) return
  dropTranslations(left.flatMap(id => readChat(id)?.messages.map(message => message.id) ?? []))
  for (const id of left) forgetShown(id)
  dropChats(left)
}

/** Takes out what has run out. */
export const sweepKept = () => dropExpired(messages => withoutExpired(messages))

/** Deleted while chats were being read, whose answers may still have them. What staff put back later shows again. */
const taken = new Set<string>()

/** Somebody has deleted or hidden the message: its copies go, also where the chat isn't open. */
export function takeFromKept(chatId: string, messageId: string) {
  if (running) taken.add(messageId)
  for (const [key, entry] of CHAT_CACHE) {
    if (readChatKey(key).conversationId !== chatId) continue
    const messages = withoutMessages(entry.messages, [messageId])
    if (messages !== entry.messages) CHAT_CACHE.set(key, { ...entry, messages })
  }
  dropMessage(chatId, messageId)
  dropDeleted([messageId])
}

/** Reads the chats that changed since they were last seen, a few at a time, so that they open at once. */
export function warmChats(api: MessengerApi, rows: readonly ConversationRow[], language: string) {
  if (api.mode !== 'online') return
  firstListCame = true
  for (const start of [...waiting]) start()

  const now = Date.now()
  dropLeft(rows)
  holdUntil ||= now + HOLD_MS
  for (const job of queue) if (job.api !== api) forget(job.chatId)
  queue = queue.filter(job => job.api === api)

  const newest = savedNewest()
  const isKept = (row: ConversationRow) => {
    const kept = CHAT_CACHE.get(row.id)?.messages.at(-1)?.createdAt ?? newest[row.id]
    const later = msOf(row.updatedAt) - msOf(kept)
    // Earlier than what is kept: the last messages were deleted. Where all were, the time may be the same.
    return kept !== undefined && !isEmptied(row) && later >= 0 && later <= SAME_MOMENT_MS
  }
  const changed = rows
    .slice(0, ROWS)
    .filter(
      row =>
        !OPEN.has(row.id) &&
        queuedFor.get(row.id) !== stateOf(row) &&
        now - (queuedAt.get(row.id) ?? Number.NEGATIVE_INFINITY) >= AGAIN_AFTER_MS &&
        !isKept(row),
    )
  for (const row of changed.slice(0, isSlow() ? 3 : 8)) {
    const { id } = row
    queuedFor.set(id, stateOf(row))
    queuedAt.set(id, now)
    queue.push({ api, chatId: id, language })
  }
  pump()
}

function forget(chatId: string) {
  queuedFor.delete(chatId)
  queuedAt.delete(chatId)
}

/** The person comes first: nothing starts while they are opening chats. */
function waitForPerson(now: number): number {
  const ids = [...OPEN.keys()].sort().join()
  if (ids !== openIds) {
    openIds = ids
    openSince = now
  }
  if (!ids) return 0
  return isSlow() ? QUIET_MS : openSince + QUIET_MS - now
}

function pump() {
  stopWaiting?.()
  stopWaiting = null
  const now = Date.now()
  const wait = Math.max(0, holdUntil - now, waitForPerson(now))
  if (wait && queue.length) {
    stopWaiting = later(wait, pump)
    return
  }
  while (queue.length && running < (isSlow() ? 2 : 3)) {
    running += 1
    void run(queue.shift()!).finally(() => {
      running -= 1
      if (!running) taken.clear()
      pump()
    })
  }
}

async function run(job: Job) {
  // It reads its own messages, and its next change is to be read again.
  if (OPEN.has(job.chatId)) {
    queuedFor.delete(job.chatId)
    return
  }
  try {
    await warm(job)
  } catch {
    queuedFor.delete(job.chatId)
  }
}

async function warm({ api, chatId, language }: Job) {
  const stillMine = accountScope(api)
  const kept = CHAT_CACHE.get(chatId)
  const asked = momentNow()
  const [answer, privacy, card] = await Promise.all([
    api.listMessages(chatId, { quiet: true }),
    api.chatPrivacy(chatId).catch(() => undefined),
    api.getConversation(chatId, { quiet: true, strict: true }).catch(() => null),
  ])
  // What the person has seen since is newer than the answer.
  if (OPEN.has(chatId) || CHAT_CACHE.get(chatId) !== kept || !stillMine()) return
  const conversation = card ?? kept?.conversation ?? readChat(chatId)?.conversation
  if (!conversation) throw new Error('no_conversation')

  const messages = withoutMessages(answer, taken)
  const before = (kept ?? readChat(chatId))?.messages ?? []
  const left = before.filter(({ id }) => !messages.some(message => message.id === id))
  // What lies before the answer may only be too far back to be kept.
  const isAsked = (message: MessageView) => !messages[0] || compareMessages(messages[0], message) < 0
  dropTranslations(left.map(({ id }) => id))
  dropDeleted(left.filter(isAsked).map(({ id }) => id))
  const { peerReadAt } = conversation
  for (const message of messages) if (message.mine) takeDraft(message)
  const entry: ChatEntry = {
    messages: peerReadAt ? markReadUpTo(messages, peerReadAt) : messages,
    conversation,
    complete: messages.at(-1)?.createdAt,
    changedUpTo: asked(),
  }
  if (privacy !== undefined) keepPrivacy(chatId, privacy)
  remember(chatId, entry)
  writeChat(chatId, entry)

  if (conversation.kind === 'channel') await warmTranslations(api, messages, language, stillMine)
}

async function warmTranslations(
  api: MessengerApi,
  messages: readonly MessageView[],
  language: string,
  stillMine: () => boolean,
) {
  const texts = messages.filter(
    // What deletes itself isn't kept in the page's storage.
    ({ body, sticker, system, expiresAt }) => body && !sticker && !system && !expiresAt,
  )
  const keyOf = new Map(texts.map(message => [message.id, translationKey(language, message)]))
  const known = readTranslations([...keyOf.values()])
  const missing = texts.map(({ id }) => id).filter(id => !((keyOf.get(id) ?? '') in known))
  if (!missing.length) return
  const found = await api.messageTranslations(missing, language).catch(() => ({}))
  if (!stillMine()) return
  writeTranslations(Object.fromEntries(Object.entries(found).map(([id, text]) => [keyOf.get(id)!, text])))
}

let leftAt: number | null = null

appActive.subscribe(() => {
  const now = Date.now()
  if (!appActive.get()) leftAt ??= now
  else if (leftAt !== null) {
    if (now - leftAt >= LONG_ABSENCE_MS) holdUntil = Math.max(holdUntil, now + HOLD_MS)
    leftAt = null
  }
})

onAccountLeft(() => {
  queue = []
  queuedFor.clear()
  queuedAt.clear()
})
