import { isAuthRetryableFetchError, type SupabaseClient } from '@supabase/supabase-js'
import { appActive } from '@/lib/app-active'
import { slowLink } from '@/lib/net/link-quality'
import { request } from '@/lib/net/request'
import { measureWake } from '@/lib/net/wake-report'
import { onNetworkBack } from '@/lib/net-wake'
import { every, later, passedSince } from '@/lib/timers'

const PROBE_EVERY_MS = 5000
const PROBE_LIMIT_MS = 8000
const LOOK_MS = 30_000
const RENEW_EVERY_MS = 10_000
const AWAY_MS = 3000
const ANSWER_MS = 6000
const SLOW_ANSWER_MS = 20_000

/** The library's own note of a refresh that failed; for a minute it doesn't try again. */
type Auth = { lastRefreshFailure?: { result: { error: unknown } } | null }

type Server = { address: string; key: string }
type Options = Server & { refreshFailure(): 'server' | 'network' | null }

export const askHealth = ({ address, key }: Server) =>
  request(`${address.replace(/\/+$/, '')}/auth/v1/health`, {
    headers: { apikey: key },
    cache: 'no-store',
    timeout: PROBE_LIMIT_MS,
  })

/** Lets the library refresh the token as soon as the accounts service answers again. */
export function createProbe(client: SupabaseClient, { refreshFailure, ...server }: Options) {
  const auth = client.auth as unknown as Auth
  const gaveUp = () => isAuthRetryableFetchError(auth.lastRefreshFailure?.result.error)
  let probedAt = 0

  return async function probe(forced = false) {
    if (!forced && passedSince(probedAt) < PROBE_EVERY_MS) return
    if (refreshFailure() !== 'network' || !gaveUp()) return
    probedAt = Date.now()
    try {
      await askHealth(server)
    } catch {
      return
    }
    if (gaveUp()) auth.lastRefreshFailure = null
    await client.auth.getSession().catch(() => {})
  }
}

/** A token in place of one that the backend refuses. All that are refused at a time share it. */
export function createRenewal({ auth }: SupabaseClient) {
  let renewing: Promise<unknown> | null = null

  async function current() {
    const { data } = await auth.getSession()
    return data.session && `Bearer ${data.session.access_token}`
  }

  return async function renew(refused: string | null): Promise<string | null> {
    if ((await current()) === refused) {
      // Where even new ones are refused, more would only wear out the session.
      renewing ??= auth.refreshSession().finally(() => later(RENEW_EVERY_MS, () => (renewing = null)))
      await renewing
    }
    const token = await current()
    return token === refused ? null : token
  }
}

/** Where the page may open no socket, the library throws into whoever listens. The app then asks now and then. */
export function connectSafely({ realtime }: SupabaseClient) {
  const connect = realtime.connect.bind(realtime)
  realtime.connect = () => {
    try {
      connect()
    } catch (error) {
      console.warn('[live]', error)
    }
  }
}

/** Finds out at once whether the live connection still works, in place of up to 25 s later. */
function createKick({ realtime }: SupabaseClient) {
  let stopCheck = () => {}
  return function kick() {
    if (!realtime.pendingHeartbeatRef) {
      clearTimeout(realtime.heartbeatTimer)
      void realtime.sendHeartbeat()
    }
    stopCheck()
    stopCheck = later(slowLink() ? SLOW_ANSWER_MS : ANSWER_MS, () => {
      // Asked while one is unanswered, the library takes the connection for lost and makes a new one.
      if (appActive.get() && realtime.pendingHeartbeatRef) void realtime.sendHeartbeat()
    })
  }
}

/** Brings the connection and the token back when the network returns or somebody looks at the page again. */
export function followWakeUps(client: SupabaseClient, probe: (forced: boolean) => Promise<void>) {
  const { realtime } = client
  const kick = createKick(client)
  let hiddenAt = 0

  function look() {
    if (!appActive.get()) {
      hiddenAt ||= Date.now()
      return
    }
    const away = hiddenAt ? Date.now() - hiddenAt : 0
    hiddenAt = 0
    if (away) measureWake(away)
    void probe(true)
    if (realtime.isConnected()) {
      if (away > AWAY_MS) kick()
    } else if (!realtime.isConnecting()) void connect()
  }

  /** The library waits up to ten seconds between two tries, and can't be asked for one before. */
  async function connect() {
    if (!realtime.getChannels().length) return
    await realtime.disconnect()
    realtime.connect()
  }

  onNetworkBack(() => {
    void probe(true)
    if (realtime.isConnected()) kick()
    else void connect()
  })
  appActive.subscribe(look)
  globalThis.addEventListener?.('focus', look)
  every(LOOK_MS, look)
}
