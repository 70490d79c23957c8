import { accountScope, onAccountLeft } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import type { LinkPreview } from '@/lib/messenger/areas/messages'
import { isPlain } from '@/lib/messenger/untrusted'
import { storage } from '@/lib/storage/storage'
import { later } from '@/lib/timers'

/** Of the backend's parser whose previews are understood here. */
const PREVIEW_PARSER = 1
const OLD_KEY = 'velmo.cache.link-cards'
const KEY = `${OLD_KEY}.v${PREVIEW_PARSER}`
const LIFE_MS = 7 * 24 * 60 * 60 * 1000
const LIMIT = 100
const WRITE_AFTER_MS = 1500

type Saved = { card: LinkPreview; until: number }

/** Oldest first. */
let saved: Map<string, Saved> | undefined
let callOff: (() => void) | undefined

const isLive = (entry: unknown): entry is Saved =>
  isPlain(entry) &&
  isPlain(entry.card) &&
  typeof entry.card.url === 'string' &&
  typeof entry.until === 'number' &&
  entry.until > Date.now()

function cards(): Map<string, Saved> {
  if (!saved) {
    const stored = storage.getJson<unknown>(KEY, null)
    const entries = isPlain(stored) ? Object.entries(stored) : []
    saved = new Map(entries.filter((entry): entry is [string, Saved] => isLive(entry[1])))
  }
  return saved
}

function write() {
  callOff = undefined
  const newest = [...cards()].slice(-LIMIT)
  saved = new Map(newest)
  storage.setJson(KEY, Object.fromEntries(newest))
}

/** The card of a link as it was up to a week ago. */
export function savedLinkCard(link: string): LinkPreview | undefined {
  const entry = cards().get(link)
  if (isLive(entry)) return entry.card
  cards().delete(link)
}

export function saveLinkCard(link: string, card: LinkPreview) {
  cards().delete(link)
  cards().set(link, { card, until: Date.now() + LIFE_MS })
  callOff ??= later(WRITE_AFTER_MS, write)
}

/** Null: the link has no preview, which is asked again only by the next page. */
const known = new Map<string, LinkPreview | null>()
const asked = new Map<string, Promise<LinkPreview | null>>()

function forgetMemory() {
  callOff?.()
  callOff = undefined
  saved = undefined
  known.clear()
  asked.clear()
}
onAccountLeft(forgetMemory)

export function forgetLinkCards() {
  forgetMemory()
  storage.remove(KEY)
  storage.remove(OLD_KEY)
}

/** What is known of a link without asking; undefined: nothing yet. */
export function knownLinkCard(link: string): LinkPreview | null | undefined {
  const card = known.get(link)
  if (card !== undefined) return card
  const old = savedLinkCard(link)
  if (old) known.set(link, old)
  return old
}

async function ask(api: MessengerApi, link: string): Promise<LinkPreview | null> {
  const stillMine = accountScope(api)
  const card = await api.linkPreview(link).catch(() => null)
  if (stillMine()) {
    asked.delete(link)
    known.set(link, card)
    if (card && api.mode === 'online') saveLinkCard(link, card)
  }
  return card
}

/** Asks the messenger once, however many bubbles hold the link. */
export function loadLinkCard(api: MessengerApi, link: string): Promise<LinkPreview | null> {
  const card = knownLinkCard(link)
  if (card !== undefined) return Promise.resolve(card)
  const asking = asked.get(link) ?? ask(api, link)
  asked.set(link, asking)
  return asking
}
