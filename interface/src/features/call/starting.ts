/*
 * Starts an outgoing call after ruling out a repeated press, a call held in this page and one held
 * in another. A call already held is shown or offered in a dialog. Otherwise the conversation is
 * allowed first, and then the router opens the call's route.
 */
import { currentText } from '@/i18n/i18n'
import { askConfirm } from '@/lib/dialogs'
import { allowCall } from '@/providers/messenger/call-intent'
import { activeCallConversation, isBusyElsewhere } from '@/providers/messenger/held-calls'
import { router } from '@/router/router'
import { runningCall } from './running'
import { tellInCall } from './tell'

const SECOND_PRESS_MS = 1000

/**
 * Negative infinity lets the first press through, as the time passed since then is infinite.
 */
let pressedAt = Number.NEGATIVE_INFINITY

/** Says it too: no page can put another one in front. */
export async function isInOtherPage(): Promise<boolean> {
  const isBusy = await isBusyElsewhere()
  const { busyTitle, busyCopy } = currentText().calls
  if (isBusy) tellInCall(busyTitle, busyCopy)
  return isBusy
}

export async function startCall(conversationId: string, video: boolean) {
  const now = performance.now()
  if (now - pressedAt < SECOND_PRESS_MS) return
  // A press that is turned away doesn't move this time: of presses at 0, 600 and 1100 ms, the
  // first and the last get through.
  pressedAt = now
  const held = activeCallConversation()
  if (held === conversationId) return runningCall()?.show()
  const { calls } = currentText()
  if (held) {
    const back = { label: calls.backToCall, onPress: () => runningCall()?.show() }
    return askConfirm(calls.busyTitle, calls.busyCopy, back)
  }
  if (await isInOtherPage()) return
  allowCall(conversationId)
  router.push({ pathname: '/call/[id]', params: { id: conversationId, video: video ? '1' : '0' } })
}
