import { accountScope, onAccountLeft } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import type { LinkPreview } from '@/lib/messenger/areas/messages'
import { isPlain } from '@/lib/messenger/untrusted'
import { serverNow } from '@/lib/server-time'
import { createKeptMap } from '@/lib/storage/kept-map'
import { storage } from '@/lib/storage/storage'

/** Of the backend's parser whose previews are understood here. */
export const PREVIEW_PARSER = 1
const OLD_KEY = 'velmo.cache.link-cards'
const KEY = `${OLD_KEY}.v${PREVIEW_PARSER}`
const LIFE_MS = 7 * 24 * 60 * 60 * 1000

const saved = createKeptMap<{ card: LinkPreview; until: number }>({
  key: KEY,
  limit: 100,
  endOf: entry => isPlain(entry) && isPlain(entry.card) && typeof entry.card.url === 'string' && entry.until,
})

/** The card of a link as it was up to a week ago. */
export const savedLinkCard = (link: string): LinkPreview | undefined => saved.get(link)?.card

export const saveLinkCard = (link: string, card: LinkPreview) =>
  saved.set(link, { card, until: serverNow() + LIFE_MS })

/** Null: the link has no preview, which is asked again only by the next page. */
const known = new Map<string, LinkPreview | null>()
const asked = new Map<string, Promise<LinkPreview | null>>()

function forgetMemory() {
  saved.forget()
  known.clear()
  asked.clear()
}
onAccountLeft(forgetMemory)

export function forgetLinkCards() {
  forgetMemory()
  saved.clear()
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
