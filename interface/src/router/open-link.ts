import { haptics } from '@/lib/haptics'
import { inAppBrowserReady, keepBrowserUrl, linksInApp } from '@/lib/in-app-browser'
import { describeLink, schemeOf, webUrlOf, withWebScheme } from '@/lib/links/links'
import { BLOCKED_SCHEMES } from '@/lib/links/navigation'
import { type LinkTarget, linkTarget, ownRoute } from '@/lib/links/own-route'
import { pressLink } from '@/lib/links/press-link'
import { router, stack } from './router'
import { topOf } from './stack'

/** These would open as a page of the app's own, with its rights. */
const PAGE_SCHEMES = new Set(['data', 'blob', 'about'])

/**
 * Leaves the app even where links open in it. False: no other app takes this address. `unpressed`: a page that isn’t ours
 * asks, maybe by itself, so nothing is saved for it.
 */
export function openInSystem(url: string, unpressed = false): boolean {
  const scheme = schemeOf(url)
  if (!scheme || BLOCKED_SCHEMES.has(scheme) || PAGE_SCHEMES.has(scheme)) return false
  try {
    // A new tab for a mail or telephone address would stay empty.
    if (!/^https?$/.test(scheme)) window.location.assign(url)
    else if (unpressed) window.open(url, '_blank', 'noopener')
    else pressLink({ href: new URL(url).href, target: '_blank', rel: 'noopener' })
    return true
  } catch {
    return false
  }
}

/** The one way out of the app: opens an address where it belongs, and answers where that was. */
export function openWebLink(url: string, unpressed = false): LinkTarget['kind'] {
  const target = linkTarget(url, inAppBrowserReady && linksInApp())
  if (target.kind === 'own') router.push(target.route)
  else if (target.kind === 'browser') showInBrowser(target.url)
  else openInSystem(target.url, unpressed)
  return target.kind
}

/** Opens a link to one of the app's screens; false for every other link. */
export function openOwnLink(text: string): boolean {
  const route = ownRoute(text)
  if (route) router.push(route)
  return route !== null
}

/** A link that stands in a message, often without its scheme. */
export function openLink(text: string) {
  if (openOwnLink(text)) haptics.tap()
  else openWebLink(webUrlOf(text))
}

/** A link that a person wrote into their profile or a description. */
export function openProfileLink(text: string) {
  if (!openOwnLink(text)) openWebLink(withWebScheme(describeLink(text).clean))
}

/** Searches the chats for a hashtag. */
export function openTag(tag: string) {
  haptics.tap()
  // Where the list is in front, this is no step that Back could undo.
  if (topOf(stack.get()).route === '(tabs)/chats') router.setParams({ q: tag })
  else router.push({ pathname: '/(tabs)/chats', params: { q: tag } })
}

export function showInBrowser(url: string) {
  router.push({ pathname: '/browser', params: { k: keepBrowserUrl(url) } })
}
