/*
 * Decides what becomes of an address that an embedded page wants to go to: load it in place, open
 * it as a screen of the app, hand it to the system, or block it. The scheme is settled first, then
 * whether the page itself or a frame inside it navigates. Intent addresses are taken apart, and
 * the scheme they ask for has to pass the same block list as a direct address.
 */
import { config } from '@/lib/config'
import { stripLinkInvisibles } from '@/lib/text/safety'
import { hasWebScheme, isSystemHost, schemeOf } from './links'
import { ownRoute, type RouteHref } from './own-route'

/** What happens to a navigation inside an embedded page. */
export type NavigationDecision =
  | { action: 'load' }
  | { action: 'own'; route: RouteHref }
  | { action: 'system'; url: string; fallback?: string }
  | { action: 'block' }

const LABEL_LIMIT = 80

/**
 * Compared with lower-case schemes, so entries have to be lower case too.
 */
export const BLOCKED_SCHEMES: ReadonlySet<string> = new Set([
  'javascript',
  'vbscript',
  'file',
  'content',
  'filesystem',
  'chrome',
  'chrome-extension',
  'view-source',
  'ws',
  'wss',
  'velmo',
  'exp+velmo',
  'itms-services',
  config.appScheme,
])

/** Schemes that name no app, so an intent can't ask for one through them. */
const PAGE_SCHEMES = new Set(['intent', 'data', 'blob', 'about'])

/**
 * A malformed escape such as a lone % makes the decoder throw; the text is then used as it came.
 */
function decoded(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

export function parseIntent(text: string): { appUrl?: string; fallback?: string } {
  const address = text.trim().replace(/^intent:(?:\/\/)?/i, '')
  const mark = address.indexOf('#Intent;')
  const body = mark < 0 ? address : address.slice(0, mark)
  const given = mark < 0 ? [] : address.slice(mark + '#Intent;'.length).split(';')
  const params = new Map(
    given
      .filter(pair => pair.indexOf('=') > 0)
      .map(pair => {
        // Cut at the first equals sign only, since a value may hold more of them.
        const cut = pair.indexOf('=')
        return [pair.slice(0, cut), pair.slice(cut + 1)]
      }),
  )
  const scheme = params.get('scheme')?.toLowerCase() ?? ''
  const opens = /^[a-z][a-z\d+.-]*$/.test(scheme) && !BLOCKED_SCHEMES.has(scheme) && !PAGE_SCHEMES.has(scheme)
  const fallback = decoded(params.get('S.browser_fallback_url') ?? '')
  return {
    ...(opens && { appUrl: `${scheme}://${body}` }),
    ...(hasWebScheme(fallback) && { fallback }),
  }
}

function intentDecision(url: string): NavigationDecision {
  const { appUrl, fallback } = parseIntent(url)
  if (appUrl) return { action: 'system', url: appUrl, ...(fallback && { fallback }) }
  return fallback ? { action: 'system', url: fallback } : { action: 'block' }
}

/** `top` is false for a frame inside the page. */
export function navigationDecision(address: string, top = true): NavigationDecision {
  const url = address.trim()
  const scheme = schemeOf(url)
  if (scheme === 'https' || scheme === 'http') {
    // A frame never takes the person out of the page, so own links load there as well.
    if (!top) return { action: 'load' }
    const route = ownRoute(url)
    if (route) return { action: 'own', route }
    return scheme === 'http' || isSystemHost(url) ? { action: 'system', url } : { action: 'load' }
  }
  if (scheme === 'about') return { action: /^about:(?:blank|srcdoc)$/i.test(url) ? 'load' : 'block' }
  if (scheme === 'data' || scheme === 'blob') return { action: top ? 'block' : 'load' }
  // Frames end here: whatever is neither web, about, data nor blob is blocked for them.
  if (!scheme || BLOCKED_SCHEMES.has(scheme) || !top) return { action: 'block' }
  return scheme === 'intent' ? intentDecision(url) : { action: 'system', url }
}

/** A phone's page may hand the person to another app by itself; there they are asked first. */
export const handoffNeedsConsent = (decision: NavigationDecision, kind: string, platform: string) =>
  decision.action === 'system' && platform === 'ios' && kind !== 'click'

export function handoffLabel(address: string): string {
  const text = stripLinkInvisibles(address).trim()
  return text.length > LABEL_LIMIT ? `${text.slice(0, LABEL_LIMIT - 1)}…` : text
}
