import { parseUrl } from '@/lib/links/links'
import { previewable } from '@/lib/messenger/link-previews'
import { embedFor } from '@/lib/messenger/players'

const siteOf = (link: string) => parseUrl(link)?.hostname.replace(/^www\./, '') ?? link

/** Only players can be told from their address. */
export function linkPreview(link: string) {
  const embedUrl = previewable(link) ? embedFor(link) : undefined
  return embedUrl ? { url: link, siteName: siteOf(link), embedUrl } : null
}
