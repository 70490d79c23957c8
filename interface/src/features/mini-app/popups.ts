import { openDialog } from '@/lib/dialogs'
import { type Clock, pageClock } from '@/lib/timers'
import type { PopupButton, PopupWish } from './protocol'

const ANSWER_AFTER_MS = 350
/** A page that asks more often than this is not shown: one would never get past it. */
const MOST = 5
const WITHIN_MS = 10_000

type Words = { title: string; cancel: string; close: string }

/** `answer` gets the id of a button, or nothing where a popup without a way out was dismissed. */
export function createPopups(answer: (id?: string) => void, clock: Clock = pageClock) {
  let asked: number[] = []
  let drop = () => {}
  /** While one is on the screen. */
  let dismiss: (() => void) | null = null

  function labelOf({ type, text }: PopupButton, { cancel, close }: Words) {
    if (text) return text
    return type === 'ok' ? 'OK' : type === 'cancel' ? cancel : close
  }

  /** `quiet`: the page isn't in front, so nobody sees what it asks. */
  function open({ title, message, buttons }: PopupWish, words: Words, quiet: boolean) {
    // The page gives every answer to its latest popup, so the one before gets none any more.
    drop()
    asked = [...asked, clock.now()].filter(at => clock.now() - at < WITHIN_MS).slice(-MOST - 1)

    const wayOut = buttons.find(({ type }) => type === 'cancel' || type === 'close')
    let waiting = true
    let close = () => {}
    let stop = () => {}
    function end(id?: string) {
      if (!waiting) return
      waiting = false
      dismiss = null
      stop()
      answer(id)
    }
    const dismissed = () => {
      dismiss = null
      stop()
      stop = clock.later(ANSWER_AFTER_MS, () => end(wayOut?.id))
    }
    drop = () => {
      waiting = false
      dismiss = null
      stop()
      close()
    }
    if (quiet || asked.length > MOST) return dismissed()
    dismiss = () => {
      close()
      dismissed()
    }
    close = openDialog({
      title: title || words.title,
      copy: message,
      choices: buttons
        .filter(button => button !== wayOut)
        .map(button => ({
          label: labelOf(button, words),
          danger: button.type === 'destructive',
          onPress: () => end(button.id),
        })),
      onClose: dismissed,
      onReplaced: dismissed,
    })
  }
  return {
    open,
    isShown: () => dismiss !== null,
    /** Something else has come in front of the page. */
    dismiss: () => dismiss?.(),
    /** The page has gone, and with it whoever waits for an answer. */
    drop: () => drop(),
  }
}
