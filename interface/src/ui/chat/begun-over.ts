import { isHere } from '@/lib/here'
import { every } from '@/lib/timers'
import type { ChatBody } from './chat-body'

const bodies = new Set<ChatBody>()

/** While its view lives; the answer ends that. */
export function noteOpenChat(body: ChatBody): () => void {
  bodies.add(body)
  return () => void bodies.delete(body)
}

const isBusy = ({ layers, selection, covered }: ReturnType<ChatBody['now']>) =>
  layers.size > 0 || selection !== null || covered

/**
 * Whether something is begun over this chat that would go with its view: a recording, a sheet, a viewer, a selection.
 * What waits in its field is kept, and doesn't count.
 */
export const isBegunOver = (chatId: string): boolean =>
  // Modals that rest under a call count as well.
  document.querySelector('dialog:not([inert])') !== null ||
  [...bodies].some(({ id, now }) => id === chatId && isBusy(now()))

const LOOK_MS = 250
/** What closes may lead on: a menu to its sheet, a sheet to the files of the device. */
const LOOKS = 4

/** Runs at once, or when the last of it has closed; the answer calls it off. */
export function onceNothingIsBegunOver(chatId: string, run: () => void): () => void {
  if (!isBegunOver(chatId)) {
    run()
    return () => {}
  }
  let calm = 0
  const stop = every(LOOK_MS, () => {
    calm = isBegunOver(chatId) || !isHere() ? 0 : calm + 1
    if (calm < LOOKS) return
    stop()
    run()
  })
  return stop
}
