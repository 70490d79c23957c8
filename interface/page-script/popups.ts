/*
 * Asks the messenger to show popups and hands the answer to the page's callback. Alerts and
 * confirmations are popups with fixed buttons, and all share the one pending callback.
 */
import { send } from './host'
import { type Fields, isRecord } from './reading'

type Answered = ((button: string | null) => void) | undefined

const textOf = (value: unknown) => (value == null ? '' : String(value))

/** One question at a time: the answer carries no name, so it belongs to the latest. */
export function createPopups() {
  let pending: Answered

  function popup(given: Fields | undefined, answered?: Answered) {
    const { title, message, buttons } = given ?? {}
    const wanted = Array.isArray(buttons) && buttons.length ? buttons : [{ type: 'close' }]
    // Replaced even when no callback is given, so an earlier question never gets this answer.
    pending = answered
    send('web_app_open_popup', {
      title: textOf(title),
      message: textOf(message),
      buttons: wanted.slice(0, 3).map((button, at) => {
        const { id, type, text } = isRecord(button) ? button : {}
        return { id: id == null ? String(at) : String(id), type: type || 'default', text: textOf(text) }
      }),
    })
  }

  return {
    popup,
    alert: (message: unknown, answered?: () => void) =>
      popup({ message, buttons: [{ type: 'close' }] }, () => answered?.()),
    confirm: (message: unknown, answered?: (yes: boolean) => void) =>
      popup({ message, buttons: [{ id: 'ok', type: 'ok' }, { type: 'cancel' }] }, id =>
        answered?.(id === 'ok'),
      ),
    close(id: unknown) {
      // Cleared before the call, because the callback may open the next popup and set its own.
      const answered = pending
      pending = undefined
      answered?.(id == null ? null : String(id))
    },
  }
}
