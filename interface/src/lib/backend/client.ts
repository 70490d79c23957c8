import { createClient, type SupabaseClient } from '@supabase/supabase-js'
import { config } from '@/lib/config'
import { setWakeSink } from '@/lib/net/wake-report'
import { noteHeartbeat } from './health'
import { joinChannelsWithToken } from './join-gate'
import { createRequests, plainFetch } from './requests'
import { followServerClock } from './server-clock'
import { doubtSession, holdsSession, sessionKeyOf, sessionStorage } from './session'
import { askHealth, connectSafely, createProbe, createRenewal, followWakeUps } from './wake-up'

export type BackendClient = SupabaseClient

/** A client that outlives bad lines: see `requests`, `join-gate` and `wake-up`. */
export function createBackendClient(address: string, key: string): BackendClient {
  followServerClock(() => askHealth({ address, key }))
  const storageKey = sessionKeyOf(address)
  const requests = createRequests({
    key,
    signedIn: () => holdsSession(storageKey),
    onTokenMissing: () => void probe(),
    onSessionEnded: doubtSession,
    renewToken: refused => renew(refused),
  })
  const client = createClient(address, key, {
    global: { fetch: requests.fetch },
    auth: {
      storage: sessionStorage,
      ...(storageKey && { storageKey }),
      autoRefreshToken: true,
      persistSession: true,
      detectSessionInUrl: false,
      experimental: { passkey: true },
    },
  })
  const renew = createRenewal(client)
  const probe = createProbe(client, { address, key, refreshFailure: requests.refreshFailure })
  connectSafely(client)
  joinChannelsWithToken(client, key)
  client.realtime.onHeartbeat(noteHeartbeat)
  followWakeUps(client, probe)
  return client
}

/** The page's one client. A build that knows no backend has none, and leaves out its library as well. */
export const backendClient: BackendClient | null = import.meta.env.VELMO_BACKEND_URL
  ? createBackendClient(config.backendUrl, config.backendKey)
  : null

if (backendClient) setWakeSink(report => void backendClient.rpc('log_wake', { p: report }).then())

let sideClients = 0

/** For one sign-in beside the person's own. It stores nothing; null in a build without a backend. */
export function createSideClient(): BackendClient | null {
  if (!import.meta.env.VELMO_BACKEND_URL) return null
  return createClient(config.backendUrl, config.backendKey, {
    global: { fetch: plainFetch },
    auth: {
      storageKey: `velmo-side-${++sideClients}`,
      persistSession: false,
      autoRefreshToken: false,
      detectSessionInUrl: false,
    },
  })
}
