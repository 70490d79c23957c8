import { config } from '@/lib/config'
import { displayHost } from '@/lib/text/hosts'
import { stripLinkInvisibles } from '@/lib/text/safety'

const BREAKS = /[\t\n\r]/g
const WEB_SCHEME = /^https?:\/\//i
const WWW = /^www\./i

const tidy = (text: string) => text.replace(BREAKS, '').trim()

/** A link without its web scheme and `www.`. */
export const bareLink = (text: string) => text.trim().replace(WEB_SCHEME, '').replace(WWW, '')

export const hasWebScheme = (text: string) => WEB_SCHEME.test(text)

/** A web link as it is opened: links in texts are often written without their scheme. */
export const withWebScheme = (text: string) => (hasWebScheme(text) ? text : `https://${text}`)

export function schemeOf(text: string): string {
  const [, scheme = ''] = /^([a-z][a-z\d+.-]*):/i.exec(tidy(text)) ?? []
  return scheme.toLowerCase()
}

export function hostOf(text: string): string {
  const [, authority = ''] = /^[a-z][a-z\d+.-]*:\/\/([^/?#\\]*)/i.exec(tidy(text)) ?? []
  const host = authority.slice(authority.lastIndexOf('@') + 1).toLowerCase()
  if (host.startsWith('[')) return host.slice(0, host.indexOf(']') + 1 || undefined)
  return host.split(':', 1)[0]!.replace(/\.$/, '')
}

// Beyond any real host; the browser's parser takes seconds over one of 20,000 different letters.
const ENDLESS_HOST = /^https?:[/\\]*[^/\\?#]{2000}/i

/** What `URL.parse` answers, also in browsers from before 2024. */
export function parseUrl(text: string): URL | null {
  try {
    return new URL(text)
  } catch {
    return null
  }
}

/** A web link as the browser reads it. */
export function parseWebLink(text: string): URL | null {
  const url = withWebScheme(text)
  return ENDLESS_HOST.test(url) ? null : parseUrl(url)
}

/** The host that the browser opens for a web link, however it is written. */
export function openedHost(text: string): string {
  const host = parseWebLink(text)?.hostname ?? displayHost(hostOf(withWebScheme(text)))
  return host.replace(WWW, '').replace(/\.$/, '')
}

export const shownHost = (text: string) => displayHost(hostOf(text)).replace(WWW, '')

export const isSecure = (text: string) => schemeOf(text) === 'https'

export function webUrlOf(text: string): string {
  const link = text.trim()
  return hasWebScheme(link) ? link : `https://${link.replace(WWW, '')}`
}

export const isSystemHost = (text: string) => config.systemHosts.includes(hostOf(text).replace(WWW, ''))

/** A link that a person wrote into a profile; a host that isn't what it looks like shows its real form. */
export function describeLink(text: string) {
  const clean = bareLink(stripLinkInvisibles(text))
  const shown = shownHost(`https://${clean}`)
  const typed = clean.split(/[/?#]/, 1)[0]!.toLowerCase().replace(/:\d*$/, '')
  return {
    label: shown && shown !== typed ? `${clean} (${shown})` : clean,
    icon: 'link-outline',
    clean,
  }
}
