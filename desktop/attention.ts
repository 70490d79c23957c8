import { liveWindow, type Shell } from './shell'
import { showMainWindow } from './window'

// On macOS a window becomes active a moment after it is shown.
const FOCUS_MS = 500

/**
 * Brings the window up for a call. Windows gives the foreground to no program that the person isn't using,
 * so a window left behind the active one asks for attention until it gets focus.
 */
export function showForCall(shell: Shell) {
  showMainWindow(shell)
  const window = liveWindow(shell)
  setTimeout(() => {
    if (!window || window.isDestroyed() || window.isFocused() || shell.flashing) return
    shell.flashing = true
    window.flashFrame(true)
  }, FOCUS_MS)
}
