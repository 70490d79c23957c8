import { functionMissing } from '@/lib/accounts/other-sessions'
import { sessionIdOf } from '@/lib/accounts/session-id'
import type { BackendClient } from '@/lib/backend/client'
import { errorText } from '@/lib/errors/errors'
import { serverNowIso } from '@/lib/server-time'
import { storage } from '@/lib/storage/storage'
import { boundedWait } from '@/lib/timers'
import { setDeviceMark } from './device-mark'
import { hidePushPreview } from './preview'
import type { SystemNotifications } from './system'

type Platform = 'web' | 'ios_voip'

const STORE = 'google_play'

type System = Pick<SystemNotifications, 'permission' | 'token'>

/** Tells the server where this device gets its notifications, and whose they are. */
export function createRegistration(db: BackendClient, system: System) {
  let language = 'en'
  let lastError = ''
  /** What went through last, for each platform. */
  const claimed = new Map<Platform, string>()
  const tokens = new Map<Platform, string>()
  let voip = ''
  /** Rises with each sign-out: what began before it sends nothing any more. */
  let turn = 0
  let running: Promise<unknown> = Promise.resolve()
  // What an older backend lacks, it lacks for the rest of the run.
  const can = { hidePreview: true, claim: true }

  async function send(token: string, platform: Platform, userId: string) {
    const hidden = hidePushPreview()
    const shared = { p_token: token, p_platform: platform, p_language: language, p_store: STORE }
    const args = { ...shared, p_native_call_ui: false, p_sound: null }
    const claim = async (args: object) => {
      const { error, status } = await db.rpc('claim_push_token', args)
      if (functionMissing(error, status)) return false
      if (error) throw error
      return true
    }
    if (can.claim && can.hidePreview) {
      if (await claim({ ...args, p_hide_preview: hidden })) return
      can.hidePreview = false
    }
    if (can.claim) {
      if (await claim(args)) return
      can.claim = false
    }
    const row = { token, user_id: userId, platform, language, store: STORE, native_call_ui: false }
    const { error } = await db
      .from('push_tokens')
      .upsert({ ...row, updated_at: serverNowIso() }, { onConflict: 'token' })
    if (error) throw error
  }

  async function claimNow(token: string, platform: Platform, mine: number) {
    const { session } = (await db.auth.getSession()).data
    if (!session || mine !== turn) return
    if (platform === 'web') setDeviceMark(token)
    const { user, access_token: access } = session
    const signature = [user.id, sessionIdOf(access), token, language, hidePushPreview()].join('|')
    if (claimed.get(platform) === signature) return
    await send(token, platform, user.id)
    if (mine !== turn) return
    claimed.set(platform, signature)
    tokens.set(platform, token)
  }

  /** One after the other, so that the second finds what the first has told. */
  function inOrder(work: (mine: number) => Promise<unknown>): Promise<void> {
    const mine = turn
    const quiet = running.then(async () => {
      if (mine !== turn) return
      try {
        await work(mine)
        lastError = ''
      } catch (error) {
        lastError = errorText(error, String(error))
      }
    })
    running = quiet
    return quiet
  }

  const refresh = () =>
    inOrder(async mine => {
      try {
        const answer = await system.permission()
        if (!answer?.granted && answer?.status !== 'granted') return
        const token = await system.token()
        if (typeof token === 'string' && token) await claimNow(token, 'web', mine)
      } finally {
        if (voip) await claimNow(voip, 'ios_voip', mine)
      }
    })

  return {
    refresh,
    setLanguage(next: string) {
      language = next
    },
    /** Even when nothing has changed here: the server may have forgotten it. */
    reclaim() {
      claimed.clear()
      return refresh()
    },
    own: () => [...new Set([...tokens.values(), voip])].filter(Boolean),
    /** For incoming calls, where a platform has a token of its own for them. */
    saveVoipToken(token: string) {
      voip = token
      return inOrder(mine => claimNow(token, 'ios_voip', mine))
    },
    /** At a sign-out, with a client that still has the session. What is on its way arrives first. */
    async forget(signedIn: Promise<BackendClient | null>) {
      turn += 1
      claimed.clear()
      tokens.clear()
      storage.remove('velmo.push.saved')
      const claims = running
      async function remove() {
        await claims
        const [left, token] = await Promise.all([signedIn, system.token().catch(() => null)])
        const own = [token, voip].filter(each => typeof each === 'string' && each)
        if (left && own.length) await left.from('push_tokens').delete().in('token', own)
      }
      const removed = remove()
      // Or it would take away what the same person registers when they come back at once.
      running = boundedWait(removed)
      await removed
    },
    /** For a check: whatever went through before, and the failure is the caller's. */
    claimAgain(token: string) {
      claimed.delete('web')
      return claimNow(token, 'web', turn)
    },
    lastError: () => lastError,
  }
}

export type Registration = ReturnType<typeof createRegistration>
