import { forgetLinkCards } from '@/lib/link-cards/link-cards'
import { onAccountLeft } from '@/lib/messenger/account-scope'
import { isPlain } from '@/lib/messenger/untrusted'
import { serverNow } from '@/lib/server-time'
import { createKeptMap } from '@/lib/storage/kept-map'
import { storage } from '@/lib/storage/storage'

const DAY = 24 * 60 * 60 * 1000
/** A day less than the links themselves live. */
const LINK_MS = 6 * DAY
const MISSING_MS = 14 * DAY

/** Links of photos and recordings, by where they are stored. */
const links = createKeptMap<{ url: string; until: number }>({
  key: 'velmo.signed-links',
  limit: 600,
  endOf: entry => isPlain(entry) && typeof entry.url === 'string' && entry.until,
})

/** Small pictures that were never made: until when not to ask for them. */
const missing = createKeptMap<number>({ key: 'velmo.no-preview.v2', limit: 600, endOf: until => until })

onAccountLeft(() => {
  links.forget()
  missing.forget()
})

export function knownLinks(paths: readonly string[]): Map<string, string> {
  const known = paths.map(path => [path, links.get(path)?.url] as const)
  return new Map(known.filter((entry): entry is [string, string] => entry[1] !== undefined))
}

export function rememberLinks(found: Iterable<readonly [path: string, link: string]>) {
  for (const [path, url] of found) if (path && url) links.set(path, { url, until: serverNow() + LINK_MS })
}

export const forgetLink = (path: string) => links.delete(path)

export const knownMissing = (paths: readonly string[]): Set<string> =>
  new Set(paths.filter(path => missing.get(path) !== undefined))

export function rememberMissing(paths: readonly string[]) {
  for (const path of paths) if (path) missing.set(path, serverNow() + MISSING_MS)
}

/** With the cards of web links: for a sign-out, or when the person clears what is kept. */
export function forgetAllLinks() {
  links.clear()
  missing.clear()
  storage.remove('velmo.no-preview')
  forgetLinkCards()
}
