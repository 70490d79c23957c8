import { config } from '@/lib/config'
import { openedHost, parseUrl, withWebScheme } from '@/lib/links/links'

/** Join, person and channel links, and the way to the backend. */
const OWN_PATHS = /^\/(?:j|u|c|sb)(?:\/|$)/i

const SECRET_KEY =
  /(?:^|[_.-])(?:token|key|sig|signature|code|pwd|pass|password|auth|invite|secret|session|otp)(?:[_.-]|$)/i

/** Whether a link may be shown to the service that makes previews: not when it lets somebody in. */
export function previewable(link: string): boolean {
  const url = parseUrl(withWebScheme(link.trim()))
  if (!url || url.username || url.password) return false
  const host = openedHost(url.href)
  if (host.endsWith(`.${config.webHost}`)) return false
  if (host === config.webHost && OWN_PATHS.test(url.pathname)) return false
  const hash = url.hash.slice(1)
  const keys = [...url.searchParams.keys(), ...(hash.includes('=') ? new URLSearchParams(hash).keys() : [])]
  return !keys.some(key => SECRET_KEY.test(key))
}
