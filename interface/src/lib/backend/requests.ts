import { newUuid } from '@/lib/messenger/ids'
import { noteResponse, noteTimeout } from '@/lib/net/link-quality'
import { request } from '@/lib/net/request'
import { wakeRequestEnd, wakeRequestStart } from '@/lib/net/wake-report'
import { askNetworkReset, networkBackAt, noteRequestFailed, noteRequestOk } from '@/lib/net-wake'
import { cleanNamesInJson } from '@/lib/text/safety'
import { pause } from '@/lib/timers'
import { timeAnswer } from './server-clock'
import { DEFAULT_MS, isReadFunction, isRefresh, LIMIT_HEADER, limitOf, ownLimit } from './time-limits'

type Fetch = (input: RequestInfo | URL, init?: RequestInit) => Promise<Response>

const TIMED_OUT = 'Network request timed out'
const FAILED = 'Network request failed'
const HOLD_MS = 30_000
const LONGEST_HOLD_MS = 300_000
const QUICK_MS = 3000
const AGAIN_AFTER_MS = 300

const addressOf = (input: RequestInfo | URL) => (input instanceof Request ? input.url : String(input))
const methodOf = (init?: RequestInit) => (init?.method ?? 'GET').toUpperCase()

const timedOut = (error: unknown) => error instanceof DOMException && error.name === 'TimeoutError'

/** Fails as a request does that hangs, whatever the browser calls it. */
async function withinLimit(input: RequestInfo | URL, init: RequestInit | undefined, timeout: number) {
  try {
    return await request(input, { ...init, signal: init?.signal ?? undefined, timeout })
  } catch (error) {
    if (timedOut(error) && !init?.signal?.aborted) throw new TypeError(TIMED_OUT)
    throw error
  }
}

/** For a client that is used once: a limit and nothing else. */
export const plainFetch: Fetch = (input, init) => withinLimit(input, init, DEFAULT_MS)

type Options = {
  key: string
  /** Somebody is signed in, although the library may not know their token right now. */
  signedIn(): boolean
  /** A request was kept back because the library has no token for it. */
  onTokenMissing(): void
  /** The session was ended from elsewhere. */
  onSessionEnded(): void
  /** The backend no longer takes this `authorization`. Null: there is no newer one. */
  renewToken(refused: string | null): Promise<string | null>
}

/** What stands between the client library and the network. */
export function createRequests({ key, signedIn, onTokenMissing, onSessionEnded, renewToken }: Options) {
  let refreshHeldUntil = 0
  let refreshFailure: 'server' | 'network' | null = null

  /**
   * With an expired session that can't be refreshed the library asks as nobody, and nobody may see nothing: the empty
   * answers would replace all that is stored.
   */
  const asksAsNobody = (address: string, headers: Headers) =>
    /\/(rest|storage|functions)\/v1\//.test(address) &&
    [null, `Bearer ${key}`].includes(headers.get('authorization')) &&
    signedIn()

  /** A refusal that isn't about the token must not end the session: the library tries again after a 503. */
  function afterRefresh(answer: Response): Response {
    refreshFailure = answer.ok ? null : 'server'
    const refused = answer.status >= 400 && answer.status < 500
    if (answer.status !== 429 && !(refused && !isJson(answer))) return answer
    const wished = answer.status === 429 ? Number(answer.headers.get('retry-after')) * 1000 : 0
    refreshHeldUntil = Date.now() + (wished > 0 ? Math.min(wished, LONGEST_HOLD_MS) : HOLD_MS)
    return retryLater()
  }

  /** The token may have ended before the library knows: it goes by this device's clock, which can be set back. */
  async function afterRefusal(answer: Response, headers: Headers, send: () => Promise<Response>) {
    const reason = await answer.clone().text()
    if (reason.includes('session_revoked')) onSessionEnded()
    else if (/PGRST30[13]/.test(reason)) {
      const token = await renewToken(headers.get('authorization'))
      if (!token) return answer
      headers.set('authorization', token)
      return send()
    }
    return answer
  }

  const guarded: Fetch = async (input, init) => {
    const address = addressOf(input)
    const asked = { address, method: methodOf(init), body: init?.body }
    const headers = new Headers(init?.headers)
    const own = ownLimit(address, headers.get(LIMIT_HEADER))
    headers.delete(LIMIT_HEADER)
    if (asksAsNobody(address, headers)) {
      onTokenMissing()
      throw new TypeError(FAILED)
    }
    const refresh = isRefresh(asked)
    if (refresh && Date.now() < refreshHeldUntil) return retryLater()

    // A browser repeats a request whose answer was lost: by this the server knows it again.
    if (asked.method !== 'GET' && asked.method !== 'HEAD')
      headers.set('x-client-info', `${headers.get('x-client-info') ?? 'velmo'}; request=${newUuid()}`)
    const limit = own ?? limitOf(asked)
    const ordinary = !refresh && limit === DEFAULT_MS && address.includes('/rest/v1/')
    const startedAt = Date.now()
    wakeRequestStart(refresh)
    try {
      const send = async () => {
        const noteTime = timeAnswer()
        const answer = await withinLimit(input, { ...init, headers }, limit)
        // Or the browser may have kept it.
        if (asked.method !== 'GET' || !answer.headers.has('cache-control')) noteTime(answer)
        return answer
      }
      let answer = await send()
      if (answer.status === 401) answer = await afterRefusal(answer, headers, send)
      if (!answer.ok && DATA.test(address)) answer = await refusalOfData(answer)
      wakeRequestEnd(address, answer.ok, refresh)
      noteRequestOk()
      if (ordinary) noteResponse(Date.now() - startedAt)
      return withSoundText(address, refresh ? afterRefresh(answer) : answer)
    } catch (error) {
      if (refresh) refreshFailure = 'network'
      if (init?.signal?.aborted) throw error
      wakeRequestEnd(address, false, refresh)
      noteRequestFailed(startedAt)
      if (isTimeout(error)) {
        if (own || limit === DEFAULT_MS) askNetworkReset('timeout', startedAt)
        if (own || ordinary) noteTimeout()
      }
      throw error
    }
  }

  return {
    fetch: repeatReads(guarded),
    /** What became of the last attempt to refresh the token; null: it went well. */
    refreshFailure: () => refreshFailure,
  }
}

const isTimeout = (error: unknown) => error instanceof TypeError && error.message === TIMED_OUT

const isJson = (answer: Response) => Boolean(answer.headers.get('content-type')?.includes('json'))

/** Tables and storage. Functions are known by their status, and so is a refused token. */
const DATA = /\/(rest|storage)\/v1\//
const DATABASE_AWAY = '"08006"'

/** What a proxy says in the server's place is a page, of which the library would hand on the source. */
async function refusalOfData(answer: Response): Promise<Response> {
  const { status } = answer
  const isPage = !isJson(answer)
  const mayBeAway = status >= 502 && status <= 504
  if (mayBeAway && (isPage || (await answer.clone().text()).includes(DATABASE_AWAY)))
    throw new TypeError(FAILED)
  if (!isPage) return answer
  const message = status === 413 ? 'http_413' : 'unknown_failed'
  return Response.json({ code: `http_${status}`, message }, { status })
}

const retryLater = () => Response.json({ message: 'retry later' }, { status: 503 })

/** The library sends calls of functions once only, since it can't tell which of them change something. */
const repeatReads =
  (send: Fetch): Fetch =>
  async (input, init) => {
    const startedAt = Date.now()
    try {
      return await send(input, init)
    } catch (error) {
      const mayRepeat =
        !(input instanceof Request) &&
        methodOf(init) === 'POST' &&
        (init?.body == null || typeof init.body === 'string') &&
        /\/rest\/v1\/rpc\//.test(String(input)) &&
        isReadFunction(String(input))
      const brief = Date.now() - startedAt < QUICK_MS || networkBackAt() > startedAt
      if (!mayRepeat || !brief || !(error instanceof TypeError) || isTimeout(error) || init?.signal?.aborted)
        throw error
      await pause(AGAIN_AFTER_MS)
      return send(input, init)
    }
  }

/** On a device whose clock is wrong, the server's time for a session's end would keep a dead token or none at all. */
const withoutEnd = (text: string) => text.replace(/("expires_at":\s*)\d+/, '$1null')

function withSoundText(address: string, answer: Response): Response {
  const [, area = ''] = /\/(rest|functions|auth)\/v1\//.exec(address) ?? []
  if (!area || !isJson(answer)) return answer
  const read = answer.text.bind(answer)
  const text = async () => (area === 'auth' ? withoutEnd : cleanNamesInJson)(await read())
  return Object.assign(answer, { text, json: async () => JSON.parse(await text()) })
}
