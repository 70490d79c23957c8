import { onAccountLeft } from '@/lib/messenger/account-scope'
import { router } from '@/router/router'

// The pages of bots that run inside the messenger, each on a screen of its own: `mini-app`.

/** What a page is opened with. */
export type MiniAppLaunch = {
  botId: string
  title: string
  /** As `miniAppUrl` gives it. */
  url: string
  /** Null: it wasn't opened from a chat. */
  conversationId: string | null
}

const launches = new Map<string, MiniAppLaunch>()
let opened = 0
onAccountLeft(() => launches.clear())

export function openMiniApp(launch: MiniAppLaunch) {
  opened += 1
  const k = `${Date.now().toString(36)}-${opened}`
  launches.set(k, launch)
  router.push({ pathname: '/mini-app', params: { k } })
}

/** By the screen's parameter `k`; nothing after a reload. */
export const miniAppLaunch = (key: string | undefined) => (key ? launches.get(key) : undefined)

export function forgetMiniApp(key: string | undefined) {
  if (key) launches.delete(key)
}

/** The address in its standard form, or null for a page that may not run here. */
export function miniAppUrl(address: string | null | undefined): string | null {
  const text = address?.trim() ?? ''
  return /^https:\/\/[^\s/?#]/i.test(text) && URL.canParse(text) ? new URL(text).href : null
}
