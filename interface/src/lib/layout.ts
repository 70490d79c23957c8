import { useSyncExternalStore } from 'react'
import { titleBarInset } from './desktop/desktop'
import { createStore, useStore } from './store'

export const BAR_HEIGHT = 68
/** What the composer leaves free under itself while the tab bar floats over it. */
export const TAB_BAR_SPACE = 96
export const WIDE_NAV = 900
/** Once wide, the navigation stays so a little longer: a window dragged along the edge must not flicker. */
const STILL_WIDE = 880
const WIDE_NAV_HEIGHT = 400
/** Whether the tabs stand at the top everywhere, so that no screen leaves room for a bar below. */
export const TOP_TABS = false
export const TOP_BAR_H = 60
export const SPLIT_WIDTH = 680
const SPLIT_HEIGHT = 500
const BAR_MARGIN = 12

/** The column of settings-like screens. */
export const SETTINGS_COLUMN = {
  width: '100%',
  maxWidth: 680,
  alignSelf: 'center',
  marginInline: 'auto',
} as const

const page = typeof window === 'undefined' ? { innerWidth: 0, innerHeight: 0 } : window

function onResize(told: () => void) {
  globalThis.addEventListener?.('resize', told)
  return () => globalThis.removeEventListener?.('resize', told)
}

const isWide = (wasWide: boolean) =>
  page.innerHeight >= WIDE_NAV_HEIGHT && page.innerWidth >= (wasWide ? STILL_WIDE : WIDE_NAV)

const wideNav = createStore(false)
function measure() {
  wideNav.set(isWide(wideNav.get()))
  // Style sheets ask for `:root[data-wide-nav]`.
  globalThis.document?.documentElement.toggleAttribute('data-wide-nav', wideNav.get())
}
measure()
onResize(measure)

/** Whether the tabs stand in a bar across the top; else they float at the bottom. */
export const useWideNav = () => useStore(wideNav)

/** Views redraw only when the value they get from the window's size has changed. */
const useWindow = <T>(read: () => T) => useSyncExternalStore(onResize, read, read)

/** Whether the chat list and a chat stand side by side. */
export const useSplitChats = () =>
  useWindow(() => page.innerHeight >= SPLIT_HEIGHT && page.innerWidth >= SPLIT_WIDTH)

export const useSplitListWidth = (max = 360) =>
  useWindow(() => Math.round(Math.min(max, Math.max(300, 0.42 * page.innerWidth))))

/** For what is placed in the window by numbers. */
export const useWindowSize = () => ({
  width: useWindow(() => page.innerWidth),
  height: useWindow(() => page.innerHeight),
})

const SAFE_BOTTOM = '--safe-area-bottom'
const rootStyle = globalThis.document?.documentElement.style
rootStyle?.setProperty(SAFE_BOTTOM, 'env(safe-area-inset-bottom, 0px)')
// What covers the whole window has the desktop's title strip over it.
rootStyle?.setProperty('--window-top', `max(env(safe-area-inset-top, 0px), ${titleBarInset()}px)`)

function readSafeBottom() {
  if (typeof document === 'undefined') return 0
  return Number.parseFloat(getComputedStyle(document.documentElement).getPropertyValue(SAFE_BOTTOM)) || 0
}
const safeBottom = createStore(readSafeBottom())
onResize(() => safeBottom.set(readSafeBottom()))

export const useSafeBottom = () => useStore(safeBottom)

/** What a bar at the foot of a screen leaves free under itself. */
export const useBottomEdge = () => Math.max(useSafeBottom(), BAR_MARGIN)

/** What a tab screen leaves free under its scrolling content. */
export function useTabBarSpace() {
  const edge = useBottomEdge()
  return useWideNav() ? edge : BAR_HEIGHT + edge + BAR_MARGIN
}

/** What is free around a composer, and around the bars and panels that take its place. */
export function useComposerInsets(inTabs: boolean) {
  const wide = useWideNav()
  const tabBarSpace = inTabs && !wide && !TOP_TABS ? TAB_BAR_SPACE : 0
  const pad = useBottomEdge() + tabBarSpace
  return { tabBarSpace, composerEdge: BAR_MARGIN, composerPad: pad, barPad: pad, stickerPad: pad }
}
