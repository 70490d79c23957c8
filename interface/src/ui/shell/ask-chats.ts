import { type DeskSignal, sendDeskSignal } from '@/lib/desk-bus'
import { later } from '@/lib/timers'

const PAUSE_MS = 80

/** Call it once the chats tab is in front. One that opens for the first time takes a moment to listen. */
export function signalChats(signal: DeskSignal, waitMs = 60, tries = 25) {
  later(waitMs, () => {
    if (!sendDeskSignal(signal) && tries > 0) signalChats(signal, PAUSE_MS, tries - 1)
  })
}
