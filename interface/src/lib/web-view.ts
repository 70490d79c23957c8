import type { ComponentType, Ref } from 'react'

/** Where the shown page stands in its own history. */
export type WebViewStep = { url?: string; canGoBack: boolean; canGoForward: boolean }

export type WebViewHandle = {
  goBack(): void
  goForward(): void
  reload(): void
  stopLoading(): void
  runScript(code: string): void
}

/** What a view that shows an outside page has to offer. None exists on computers. */
export type WebViewProps = {
  ref: Ref<WebViewHandle>
  source: string
  background: string
  settings: typeof WEB_VIEW_SETTINGS
  /** Answers whether the navigation goes on. */
  onNavigation: (request: { url: string; isTopFrame?: boolean; kind: string }) => boolean
  onLoadStart: (step: WebViewStep) => void
  onProgress: (fraction: number, step: WebViewStep) => void
  onLoaded: (step: WebViewStep & { title: string }) => void
  onLoadEnd: () => void
  onError: (error: { domain: string; code: number; url?: string }) => void
  /** The page's process has ended: its view is of no more use. */
  onGone: () => void
  /** Its content alone has ended, and loads again. */
  onContentEnded: () => void
  onDownload: (url: string) => void
}

export type WebView = ComponentType<WebViewProps>

/** An outside page gets nothing of the device or of the app; which address may load, the screen decides. */
export const WEB_VIEW_SETTINGS = {
  origins: ['*'],
  scripts: true,
  pageStorage: true,
  httpCache: true,
  sharedProcess: true,
  opensWindows: false,
  mediaNeedsPress: true,
  inlineMedia: true,
  fullScreenVideo: true,
  swipesThroughHistory: true,
  capture: 'deny',
  geolocation: false,
  fileAccess: false,
  mixedContent: 'never',
  sharedCookies: false,
  thirdPartyCookies: false,
  warnsOfFraud: true,
  pullToRefresh: false,
  adjustsInsets: false,
  debugging: false,
} as const
