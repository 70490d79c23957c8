import { lazyScreen } from '@/ui/kit/lazy-view'

// Outside pages inside the app. No view here can show them, so `inAppBrowserReady` is off and every link goes to the
// system's browser.

/** The route `browser`. */
export const BrowserScreen = lazyScreen(async () => (await import('./BrowserScreen')).BrowserScreen)
