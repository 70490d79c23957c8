import type { TypingKind } from '@/lib/messenger/areas/typing'
import { every, later } from '@/lib/timers'
import type { Room } from './room'

const REPEAT_MS = 3000

/** Lets the others see that the person writes or records. */
export function createTypingSignals(room: Room) {
  let shown = false
  function tell(on: boolean, kind?: TypingKind) {
    if (on || shown) room.around.api.setTyping(room.chatId, on, kind, room.topic ?? null)
    shown = on
  }
  let stopWriting: (() => void) | null = null
  let toldAt = 0
  let stopRepeating = () => {}

  function show(kind?: TypingKind) {
    stopRepeating()
    stopWriting?.()
    stopWriting = null
    tell(kind !== undefined, kind)
    if (kind) stopRepeating = every(REPEAT_MS, () => tell(true, kind))
  }

  return {
    /** With each key: the others hear of it every three seconds, and of its end only when no more keys come. */
    notifyTyping() {
      const now = performance.now()
      if (!stopWriting || now - toldAt >= REPEAT_MS) {
        toldAt = now
        tell(true, 'text')
      }
      stopWriting?.()
      stopWriting = later(REPEAT_MS, () => {
        stopWriting = null
        tell(false)
      })
    },
    /** Also ends what they see of the writing. */
    notifyActivity: show,
    stop: () => show(),
  }
}
