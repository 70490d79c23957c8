import type { SupabaseClient } from '@supabase/supabase-js'
import { pause } from '@/lib/timers'
import { doubtSession } from './session'

type Channel = ReturnType<SupabaseClient['channel']>

const WAIT_MS = 10_000
const TRIES = 3

/**
 * A channel that joins with the public key hears nothing, and says it has joined. So channels wait for the person's
 * token, and those that were joining while it changed are told the new one.
 */
export function joinChannelsWithToken({ realtime, auth }: SupabaseClient, key: string) {
  const open = realtime.channel.bind(realtime)
  const gated = new WeakSet<Channel>()
  const missedToken = new WeakSet<Channel>()
  let wait: Promise<void> | null = null
  let lastToken: string | undefined

  const hasToken = () => Boolean(realtime.accessTokenValue) && realtime.accessTokenValue !== key

  async function waitForToken() {
    const end = Date.now() + WAIT_MS
    for (let tries = 0; tries < TRIES && !hasToken() && Date.now() < end; tries++) {
      const asked = realtime.setAuth().catch(() => {})
      if (!tries) realtime.connect()
      await Promise.race([asked, pause(end - Date.now())])
    }
    wait = null
  }

  function tellTokenAgain() {
    const token = realtime.accessTokenValue
    // Or the library sees no change and tells nobody.
    realtime.accessTokenValue = null
    realtime.setAuth(token).catch(() => {})
  }

  // The library ends a refresh only once its listeners have: this one must not wait for anything.
  auth.onAuthStateChange((_, session) => {
    const token = session?.access_token
    if (token && token !== lastToken) {
      for (const channel of realtime.getChannels()) if (channel.state === 'joining') missedToken.add(channel)
    }
    lastToken = token
  })

  realtime.channel = (topic, params) => {
    const channel = open(topic, params)
    if (gated.has(channel)) return channel
    gated.add(channel)
    const subscribe = channel.subscribe.bind(channel)
    channel.subscribe = (report, timeout) => {
      const join = () =>
        subscribe((status, error) => {
          if (missedToken.delete(channel) && status === 'SUBSCRIBED') tellTokenAgain()
          // Perhaps it was refused because the session has ended.
          if (status === 'CHANNEL_ERROR') doubtSession()
          report?.(status, error)
        }, timeout)
      if (hasToken()) {
        join()
        return channel
      }
      wait ??= waitForToken()
      void wait.then(() => {
        if (!realtime.getChannels().includes(channel)) return
        try {
          join()
        } catch (error) {
          report?.('CHANNEL_ERROR' as Parameters<typeof report>[0], error as Error)
        }
      })
      return channel
    }
    return channel
  }
}
