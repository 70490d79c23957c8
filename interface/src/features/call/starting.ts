import { currentText } from '@/i18n/i18n'
import { askConfirm } from '@/lib/dialogs'
import { allowCall } from '@/providers/messenger/call-intent'
import { activeCallConversation } from '@/providers/messenger/held-calls'
import { router } from '@/router/router'
import { runningCall } from './running'

const SECOND_PRESS_MS = 1000

let pressedAt = Number.NEGATIVE_INFINITY

export function startCall(conversationId: string, video: boolean) {
  const now = performance.now()
  if (now - pressedAt < SECOND_PRESS_MS) return
  pressedAt = now
  const held = activeCallConversation()
  if (held === conversationId) return runningCall()?.show()
  if (held) {
    const { calls } = currentText()
    const back = { label: calls.backToCall, onPress: () => runningCall()?.show() }
    return askConfirm(calls.busyTitle, calls.busyCopy, back)
  }
  allowCall(conversationId)
  router.push({ pathname: '/call/[id]', params: { id: conversationId, video: video ? '1' : '0' } })
}
