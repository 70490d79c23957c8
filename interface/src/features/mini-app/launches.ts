import { onAccountLeft } from '@/lib/messenger/account-scope'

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

/** Answers the key by which the screen finds it. */
export function keepLaunch(launch: MiniAppLaunch): string {
  opened += 1
  const key = `${Date.now().toString(36)}-${opened}`
  launches.set(key, launch)
  return key
}

/** Nothing after a reload. */
export const miniAppLaunch = (key: string | undefined) => (key ? launches.get(key) : undefined)

export function forgetMiniApp(key: string | undefined) {
  if (key) launches.delete(key)
}
