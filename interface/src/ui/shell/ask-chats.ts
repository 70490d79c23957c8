import { type DeskSignal, sendDeskQuery, sendDeskSignal } from '@/lib/desk-bus'
import { later } from '@/lib/timers'

const PAUSE_MS = 80
const TRIES = 25

/** A tab that opens for the first time takes a moment to listen; then nothing typed may be lost. */
function untilHeard(waitMs: number, tell: () => boolean, over = () => {}, tries = TRIES) {
  later(waitMs, () => {
    if (tell() || tries === 0) over()
    else untilHeard(PAUSE_MS, tell, over, tries - 1)
  })
}

/** Call it once the chats tab is in front. */
export const signalChats = (signal: DeskSignal) => untilHeard(60, () => sendDeskSignal(signal))

let waiting = false

/**
 * One search waits at a time and takes the text of its own moment: otherwise an older text that had to wait
 * for its tab would arrive after a newer one.
 */
export function searchChats(readText: () => string, waitMs: number) {
  if (waiting) return
  waiting = true
  untilHeard(
    waitMs,
    () => sendDeskQuery(readText()),
    () => {
      waiting = false
    },
  )
}
