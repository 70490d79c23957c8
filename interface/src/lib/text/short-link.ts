import { hasWebScheme, parseWebLink, withWebScheme } from '@/lib/links/links'
import { cutText } from './cut'
import { hostToAscii, isAscii } from './hosts'
import { stripLinkInvisibles } from './safety'
import { linkSpans } from './spans'

const LIMIT = 44
const TRACKING = /^(?:si|ref|ref_id|fbclid|yclid|gclid|igshid|feature|source|utm_[a-z_]+)$/i
const WWW = /^www\./i

function decoded(path: string): string {
  try {
    // Unlike decodeURIComponent, this leaves %2F, %3F and %23 escaped, so a path can't seem to
    // begin a query or a fragment. A broken escape such as a lone %D0 throws, and the path stays
    // as written.
    return decodeURI(path)
  } catch {
    return path
  }
}

function fullForm(link: string): string {
  const url = parseWebLink(link)
  if (!url) return (hasWebScheme(link) ? link.slice(link.indexOf('//') + 2) : link).replace(WWW, '')
  // Names are matched whole and in any case: of "utm_source=x&id=5&SI=1" only "id=5" is left.
  const query = url.search
    .slice(1)
    .split('&')
    .filter(pair => pair && !TRACKING.test(pair.split('=', 1)[0]!))
  return (
    url.host.replace(WWW, '') + decoded(url.pathname) + (query.length ? `?${query.join('&')}` : '') + url.hash
  )
}

/** The middle of a long path gives way; the host never does. */
function shortened(text: string): string {
  const slash = text.indexOf('/')
  if (text.length <= LIMIT || slash <= 0) return text
  // At least 8 characters of the tail stay, so with a host longer than 32 the result may exceed
  // LIMIT.
  return `${text.slice(0, slash)}/…${cutText(text, -Math.max(8, LIMIT - slash - 4))}`
}

/** What stands in a text in place of a web address. */
export function shortLink(address: string): string {
  const link = stripLinkInvisibles(address)
  const shown = shortened(fullForm(link).replace(/\/$/, '')) || link
  const host = shown.split(/[/?#]/, 1)[0]!
  if (isAscii(host)) return shown
  const ascii = hostToAscii(host)
  return shown.includes(ascii) ? shown : `${shown} (${ascii})`
}

/** Every web link of a text once, as it is opened. */
export function allLinks(text: string): string[] {
  const links = linkSpans(text).filter(span => span.kind === 'link')
  return [...new Set(links.map(span => withWebScheme(span.value)))]
}

export const firstLink = (text: string): string | null => allLinks(text)[0] ?? null
