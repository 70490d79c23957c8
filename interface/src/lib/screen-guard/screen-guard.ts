import { useLayoutEffect } from 'react'
import { flushSync } from 'react-dom'
import { protectDesktopWindow } from '@/lib/desktop/desktop'
import { isHere, watchHere } from '@/lib/here'
import { createStore, useStore } from '@/lib/store'

/** The person has left a window that can't be kept out of screenshots. */
const exposed = createStore(false)

/** So that the browser's own menu and drags save no picture. Whoever else listens still hears of them. */
function keepMedia(event: Event) {
  const at = event.target
  if (at instanceof Element && at.closest('img, video')) event.preventDefault()
}

/** A press on what can't be selected still selects its line, and copying that would empty the clipboard. */
function keepClipboard(event: Event) {
  const isField =
    event.target instanceof Element && event.target.closest('input, textarea, [contenteditable]')
  if (!isField && !getSelection()?.toString().trim()) event.preventDefault()
}

function guard(): () => void {
  const stop = new AbortController()
  document.addEventListener('copy', keepClipboard, { signal: stop.signal })
  for (const type of ['contextmenu', 'dragstart'])
    document.addEventListener(type, keepMedia, { capture: true, signal: stop.signal })
  if (protectDesktopWindow(true))
    return () => {
      stop.abort()
      protectDesktopWindow(false)
    }
  exposed.set(!isHere())
  // At once: a window that nobody sees may not get to draw any more.
  const stopWatching = watchHere(here => flushSync(() => exposed.set(!here)))
  return () => {
    stop.abort()
    stopWatching()
    exposed.set(false)
  }
}

let holders = 0
let lift = () => {}

/** The window has one guard, which stays until the last of those who need it has let go. */
function hold(): () => void {
  if (!holders) lift = guard()
  holders += 1
  return () => {
    holders -= 1
    if (!holders) lift()
  }
}

/** Keeps what the window shows out of screenshots; while `veiled`, the caller has to cover it. */
export function useScreenGuard(on: boolean): { veiled: boolean } {
  useLayoutEffect(() => (on ? hold() : undefined), [on])
  return { veiled: useStore(exposed) && on }
}

/** Neither browsers nor the desktop window tell of screenshots, so `onShot` is never called here. */
export function useScreenshots(_on: boolean, _onShot: () => void) {}
