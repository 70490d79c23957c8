import { OWNER_KEY, savedAccountIds } from '@/lib/accounts/owner'
import { accountHere, hasPassedOver, onAccountLeft } from '@/lib/messenger/account-scope'
import { onAnyStoredElsewhere, onStoredElsewhere, pageKeys, storage } from '@/lib/storage/storage'
import { createStore } from '@/lib/store'
import { later } from '@/lib/timers'
import { ALBUM_DRAFTS_KEY, forgetAlbumDrafts, leaveAlbumDrafts } from './albums'
import { forgetLastWrites, restored, storeSafely } from './last-writes'
import { forgetAllUnsent } from './unsent-texts'

const PREFIX = 'velmo.draft.'
const INDEX_KEY = `${PREFIX}index`
/** In which chat something was begun to whom (`people`). */
export const DRAFT_PEOPLE_KEY = `${PREFIX}people`
export const storedAt = (key: string) => PREFIX + key

const LIMIT = 30
const COLLECT_MS = 500
/** After a tab has hung, its storage still shows the last account's for a moment. */
const FRESH_MS = 100

const typed = new Map<string, string>()
const known = new Map<string, string>()
/** Keys of the stored drafts, the one written longest ago first. */
let index: readonly string[] | null = null
let stopWaiting: (() => void) | null = null

const changes = createStore(0)
const tell = () => changes.set(changes.get() + 1)
export const onTextDraftsChange = changes.subscribe

const isText = (key: string) =>
  key.startsWith(PREFIX) && ![INDEX_KEY, ALBUM_DRAFTS_KEY, DRAFT_PEOPLE_KEY].includes(key)

function readIndex(): string[] {
  const stored = storage.getJson<unknown>(INDEX_KEY, null)
  const listed = Array.isArray(stored) ? stored.filter(key => typeof key === 'string') : []
  // Two tabs that write at once leave a draft out, and it would stay there for the next account.
  const texts = (pageKeys() ?? []).filter(isText).map(key => key.slice(PREFIX.length))
  return [...new Set([...listed, ...texts])]
}

/** Every chat and topic with a text that was not sent. */
export function textDraftKeys(): string[] {
  index ??= readIndex()
  return [...new Set([...index, ...typed.keys()])]
}

/** What was typed and not sent; the key is the chat's `chatKey`. */
export function readDraft(key: string): string {
  const text = typed.get(key) ?? known.get(key) ?? storage.get(storedAt(key)) ?? ''
  if (!typed.has(key)) known.set(key, text)
  return text
}

/** With what a crash had taken, which comes back a moment after the start; what is typed meanwhile doesn't count. */
export async function settledDraft(key: string): Promise<string> {
  const before = readDraft(key)
  return (await restored) ? readDraft(key) : before
}

/** An empty text ends the draft. */
export function writeDraft(key: string, text: string) {
  typed.set(key, text)
  stopWaiting ??= later(COLLECT_MS, () => {
    stopWaiting = later(FRESH_MS, commitDrafts)
  })
}

/** For when that account is back. */
function putBy(owner: string) {
  if (savedAccountIds().includes(owner))
    for (const [key, text] of typed) storeSafely(storedAt(key), text || null, owner)
  typed.clear()
}

/** Stores what was typed now: before the chat, the account or the page is left. */
export function commitDrafts() {
  stopWaiting?.()
  stopWaiting = null
  if (!typed.size) return
  if (hasPassedOver()) return putBy(accountHere()!)
  const next = readIndex().filter(key => !typed.has(key))
  for (const [key, text] of typed) {
    known.set(key, text)
    storeSafely(storedAt(key), text || null)
    if (text) next.push(key)
  }
  typed.clear()
  for (const key of next.splice(0, Math.max(0, next.length - LIMIT))) {
    storeSafely(storedAt(key), null)
    known.delete(key)
  }
  storeSafely(INDEX_KEY, JSON.stringify(next))
  index = next
  tell()
}

if (typeof document !== 'undefined') {
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'hidden') commitDrafts()
  })
  window.addEventListener('pagehide', commitDrafts)
}

// Sent or given up in another tab, it would go out once more here. What was typed here since stays.
onAnyStoredElsewhere(changed => {
  if (changed !== null && !changed.startsWith(PREFIX)) return
  if (changed === null) known.clear()
  else known.delete(changed.slice(PREFIX.length))
  index = null
  tell()
})

// Another tab has put by this account's drafts, but can't reach those that found no room here.
onStoredElsewhere(OWNER_KEY, () => storage.letGo(PREFIX))

/** Keys of the signed-in account, to put by while another one is here. */
export const draftAreaKeys = () => [
  INDEX_KEY,
  ALBUM_DRAFTS_KEY,
  DRAFT_PEOPLE_KEY,
  ...readIndex().map(storedAt),
]

function forgetMemory() {
  stopWaiting?.()
  stopWaiting = null
  typed.clear()
  known.clear()
  index = null
}
onAccountLeft(forgetMemory)

/** After the stored drafts of another account have taken their place. */
export function reloadDrafts() {
  forgetMemory()
  leaveAlbumDrafts()
  tell()
}

export function forgetDrafts() {
  for (const key of [...readIndex().map(storedAt), INDEX_KEY, DRAFT_PEOPLE_KEY]) storage.remove(key)
  forgetMemory()
  forgetLastWrites()
  forgetAllUnsent()
  forgetAlbumDrafts()
  tell()
}
