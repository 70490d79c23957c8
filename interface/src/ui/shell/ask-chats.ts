import { type DeskSignal, sendDeskSignal } from '@/lib/desk-bus'
import { later } from '@/lib/timers'
import { typeAhead } from '@/lib/type-ahead'

const FIRST_MS = 60
const PAUSE_MS = 80
const TRIES = 25

/** Call it once the chats tab is in front. One that opens for the first time takes a moment to listen. */
export function signalChats(signal: DeskSignal) {
  const heard = typeAhead()
  const send = (waitMs: number, tries: number) =>
    later(waitMs, () => {
      if (sendDeskSignal(signal) || !tries) heard()
      else send(PAUSE_MS, tries - 1)
    })
  send(FIRST_MS, TRIES)
}
