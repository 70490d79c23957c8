import { createSetting } from './storage/setting'
import { useStore } from './store'
import type { WebView } from './web-view'

/** No page can be shown inside the app yet, so every link goes to the system. */
export const inAppBrowserReady: boolean = false

const setting = createSetting(
  'velmo.links.in-app',
  text => text !== 'off',
  on => (on ? 'on' : 'off'),
)

/** The person's choice, which counts once pages can be shown inside the app. */
export const linksInApp = setting.get
export const setLinksInApp = setting.set
export const useLinksInApp = () => useStore(setting)

/** Long addresses wait here for the screen that shows them: its own address carries only a key. */
const urls = new Map<string, string>()
let requests = 0

export function keepBrowserUrl(url: string): string {
  const key = `${Date.now().toString(36)}-${++requests}`
  urls.set(key, url)
  return key
}

export const browserUrl = (key: string) => urls.get(key)
export const forgetBrowserUrl = (key: string) => void urls.delete(key)

/** The view that shows a page inside the app. */
export const loadWebView = (): WebView | undefined => undefined

/** Run in an embedded page, it keeps the page from camera, microphone and screen. */
export const DENY_CAPTURE_JS = `(() => {
  const refusal = () => {
    const error = new Error('Permission denied')
    error.name = 'NotAllowedError'
    return error
  }
  const replace = (owner, name, value) => {
    try {
      if (owner && name in owner) Object.defineProperty(owner, name, { value, writable: false, configurable: false })
    } catch {}
  }
  for (const name of ['getUserMedia', 'getDisplayMedia'])
    replace(navigator.mediaDevices, name, () => Promise.reject(refusal()))
  for (const name of ['getUserMedia', 'webkitGetUserMedia'])
    replace(navigator, name, (_wanted, _taken, failed) => {
      if (failed) setTimeout(() => failed(refusal()), 0)
    })
})()
true`
