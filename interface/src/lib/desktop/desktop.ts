import { later } from '@/lib/timers'
import type { VelmoDesktop, WindowState } from './bridge'

/** Height of the strip that the interface draws over the top of the window on macOS. */
export const DESKTOP_TITLE_BAR = 36

const UNREAD_RISE_MS = 2000

const page = () => (typeof window === 'undefined' ? undefined : window)

/** The shell's bridge, empty in a browser: call its members with `?.()`. */
export const desktopBridge = (): Partial<VelmoDesktop> => page()?.velmoDesktop ?? {}

/** No public page can have the second address: names in `.invalid` never resolve. */
export function isDesktopApp(): boolean {
  const address = page()?.location
  return address?.protocol === 'app:' || address?.origin === 'https://velmo.invalid'
}

export const isDesktopMac = () => isDesktopApp() && /Macintosh|Mac OS X/.test(navigator.userAgent)

export const titleBarInset = () => (isDesktopMac() ? DESKTOP_TITLE_BAR : 0)

/** The person's, the dearest first. The desktop host puts its own language first, so the shell tells the system's. */
export const systemLanguages = (): readonly string[] =>
  globalThis.document?.documentElement.dataset.systemLanguages?.split(',') ?? navigator.languages ?? []

export const setDesktopInCall = (on: boolean) => desktopBridge().setInCall?.(on)

export const showDesktopWindow = () => desktopBridge().show?.()

export const desktopWindowState = (): WindowState => desktopBridge().windowState?.() ?? 'shown'

export const watchDesktopWindow = (callback: (state: WindowState) => void): (() => void) =>
  desktopBridge().onWindowState?.(callback) ?? (() => {})

/** False: nothing keeps the window out of screenshots, so the caller has to cover what it shows. */
export function protectDesktopWindow(on: boolean): boolean {
  const { setContentProtection } = desktopBridge()
  setContentProtection?.(on)
  return setContentProtection !== undefined
}

let sentUnread: number | null = null
let wantedUnread = 0
let stopRise: (() => void) | null = null

/** A fall shows at once; rises wait, so that a burst of messages moves the badge once. */
export function setDesktopUnread(count: number) {
  const { setUnread } = desktopBridge()
  if (!setUnread) return
  wantedUnread = Math.max(0, Math.trunc(count) || 0)
  const send = () => {
    stopRise = null
    if (wantedUnread !== sentUnread) setUnread(wantedUnread)
    sentUnread = wantedUnread
  }
  if (sentUnread !== null && wantedUnread > sentUnread) {
    stopRise ??= later(UNREAD_RISE_MS, send)
    return
  }
  stopRise?.()
  send()
}
