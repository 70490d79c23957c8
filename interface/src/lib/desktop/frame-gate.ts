import { later } from '@/lib/timers'
import type { VelmoDesktop } from './bridge'
import { desktopBridge, isDesktopApp } from './desktop'

const BATCH_MS = 125

/**
 * The desktop window never pauses its page, so animations would draw on while nobody sees them. This holds
 * the page's animation frames while the window is off screen and thins them out while it has no focus.
 * It must run before any library that keeps the page's frame function for itself.
 */
export function gateFrames(page: Window, { onWindowState, windowState }: Partial<VelmoDesktop>) {
  if (!onWindowState || !page.requestAnimationFrame) return
  const request = page.requestAnimationFrame.bind(page)
  const cancel = page.cancelAnimationFrame.bind(page)
  const held = new Map<number, FrameRequestCallback>()
  let ticket = 0
  let onScreen = (windowState?.() ?? 'shown') === 'shown'
  let focused = page.document?.hasFocus?.() ?? true
  let flushing = false
  let stopBatch: (() => void) | null = null

  function flush() {
    if (flushing || held.size === 0) return
    flushing = true
    request(time => {
      flushing = false
      for (const [key, callback] of [...held]) {
        // An earlier callback of this frame may have cancelled it.
        if (!held.delete(key)) continue
        try {
          callback(time)
        } catch (error) {
          later(0, () => {
            throw error
          })
        }
      }
    })
  }

  function batch() {
    stopBatch ??= later(BATCH_MS, () => {
      stopBatch = null
      if (onScreen) flush()
    })
  }

  page.requestAnimationFrame = callback => {
    if (onScreen && focused) return request(callback)
    ticket -= 1
    held.set(ticket, callback)
    if (onScreen) batch()
    return ticket
  }
  page.cancelAnimationFrame = id => {
    if (id < 0) held.delete(id)
    else if (id) cancel(id)
  }

  onWindowState(state => {
    onScreen = state === 'shown'
    if (!onScreen) return
    if (focused) flush()
    else batch()
  })
  page.addEventListener('focus', () => {
    focused = true
    stopBatch?.()
    stopBatch = null
    if (onScreen) flush()
  })
  page.addEventListener('blur', () => {
    focused = false
  })
}

/** For the page's very first script. */
export function gateDesktopFrames() {
  if (isDesktopApp()) gateFrames(window, desktopBridge())
}
