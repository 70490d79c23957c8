import type { TypingKind } from '@/lib/messenger/areas/typing'
import { every, later } from '@/lib/timers'
import type { Room } from './room'

const REPEAT_MS = 3000

/** Lets the others see that the person writes or records. */
export function createTypingSignals(room: Room) {
  const tell = (on: boolean, kind?: TypingKind) =>
    room.around.api.setTyping(room.chatId, on, kind, room.topic ?? null)
  let stopWriting: (() => void) | null = null
  let stopRepeating = () => {}

  return {
    /** With each key: the others hear of it every three seconds. */
    notifyTyping() {
      if (stopWriting) return
      tell(true, 'text')
      stopWriting = later(REPEAT_MS, () => {
        stopWriting = null
        tell(false)
      })
    },
    notifyActivity(kind?: TypingKind) {
      stopRepeating()
      stopWriting?.()
      stopWriting = null
      tell(kind !== undefined, kind)
      if (kind) stopRepeating = every(REPEAT_MS, () => tell(true, kind))
    },
    stop: () => stopRepeating(),
  }
}
