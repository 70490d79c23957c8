import { router } from '@/router/router'
import { lazyScreen } from '@/ui/kit/lazy-view'
import { keepLaunch, type MiniAppLaunch } from './launches'

// The pages of bots that run inside the messenger, each on a screen of its own. `protocol` has what the two say to
// each other; the page's side of it is `interface/page-script`. Pages are hostile until `protocol` has read them, and
// while anything covers their screen they open and ask nothing. `server/page-host` has samples: `/apps/demo/` with a
// control for each call, `/apps/rude/` that misbehaves. A frame that has gone leaves steps in the browser's history,
// which `dropFrameSteps` takes away.

/** The route `mini-app`. */
export const MiniAppScreen = lazyScreen(async () => (await import('./MiniAppScreen')).MiniAppScreen)

export const openMiniApp = (launch: MiniAppLaunch) =>
  router.push({ pathname: '/mini-app', params: { k: keepLaunch(launch) } })

/** The address in its standard form, or null for a page that may not run here. */
export function miniAppUrl(address: string | null | undefined): string | null {
  const text = address?.trim() ?? ''
  return /^https:\/\/[^\s/?#]/i.test(text) && URL.canParse(text) ? new URL(text).href : null
}
