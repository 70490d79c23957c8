import { createStore, useStore } from './store'

/** Which state of a feature this build carries, for whoever looks into a built file. */
export const PANE_REV = 'pane-rev-1117b'
export const COMMENT_STICKERS_REV = 'cstk-rev-1117d'
export const OWNER_TRANSFER_REV = 'owner-rev-1117e'
export const CHAT_HEAD_REV = 'head-rev-1117g'
export const WAKE_TIMING_REV = 'wake-rev-1118a'
export const UPDATING_REV = 'upd-rev-1118c'
export const POST_LINK_REV = 'postlink-rev-1123a'
export const STICKER_FILE_REV = 'stkgif-rev-1124a'
export const DESK_TOPBAR_REV = 'modctx-rev-1127d'

type FocusHandler = (conversationId: string, messageId: string) => void

export const paneFile = createStore<string | null>(null)
let hosts = 0
let focusHandler: FocusHandler | null = null

/** Shows a handed file beside the open chat; null closes the pane. */
export const openPaneFile = paneFile.set
export const usePaneFile = () => useStore(paneFile)

/** Whoever has room beside a chat holds this while it has; the answer lets go. */
export function holdPaneHost(): () => void {
  let held = true
  hosts += 1
  return () => {
    if (!held) return
    held = false
    hosts -= 1
    if (hosts === 0) openPaneFile(null)
  }
}

/** Whether a file can open beside the chat; else it opens as a screen. */
export const paneHostReady = () => hosts > 0

export function setPaneFocusHandler(handler: FocusHandler | null) {
  focusHandler = handler
}

/** Shows a message in the chat beside; false when there is none, and the caller opens the chat itself. */
export function focusInPane(conversationId: string, messageId: string): boolean {
  focusHandler?.(conversationId, messageId)
  return focusHandler !== null
}
