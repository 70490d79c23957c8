import { config } from '@/lib/config'

/** The page's own origin: its storage, sign-in and permissions hang on it. */
export const ORIGIN = 'app://velmo'

const ID = '[A-Za-z0-9_]{1,32}'
const UUID = '[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}'
const TOKEN = '[A-Za-z0-9_-]{20,40}'

const LINK = new RegExp(`^velmo://(?:([uc])/(${ID})(?:/(${UUID}))?|j/(${TOKEN}))/?$`)
const APP_PATH = new RegExp(`^/(?:u/${ID}|c/${ID}(?:/${UUID})?|j/${TOKEN})$`)

function parse(address: unknown): URL | null {
  try {
    return new URL(String(address))
  } catch {
    return null
  }
}

/** Whether a page or frame is the interface itself. Comparing text would let `app://velmox` pass. */
export function isOurs(address: string | null | undefined): boolean {
  const url = parse(address)
  return url?.protocol === 'app:' && url.host === 'velmo'
}

/** Other programs register schemes such as `httpx:`, so a test of the beginning isn't enough. */
export const isWebUrl = (address: string) => /^https?:$/.test(parse(address)?.protocol ?? '')

/** What the system gives to the programs for telephony and mail. */
export const isCallOrMail = (address: string) => /^(tel|mailto):$/.test(parse(address)?.protocol ?? '')

export const filesHost = new URL(config.filesUrl).host

export function isFilesUrl(address: string): boolean {
  const url = parse(address)
  return url?.protocol === 'https:' && url.host === filesHost && url.pathname.startsWith('/f/')
}

/** The only screens that a link from outside may open. */
export const isAppPath = (path: string) => APP_PATH.test(path)

export function deepLinkPath(link: unknown): string | null {
  const [match, kind, id, post, token] = LINK.exec(String(link ?? '')) ?? []
  if (!match) return null
  if (token) return `/j/${token}`
  return kind === 'c' && post ? `/c/${id}/${post}` : `/${kind}/${id}`
}

export const findLink = (args: readonly string[]) => args.find(arg => arg.startsWith('velmo://'))
