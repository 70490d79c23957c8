/*
 * Lets a person set the auto-delete time and the protection of a chat through dialogs. Both
 * exported functions read the present state, build the dialog from it and leave the chosen request
 * to change, which records the new value on this side only if attempt reports success.
 */
import { attempt } from '@/lib/attempt'
import { askConfirm, choose } from '@/lib/dialogs'
import type { ChatPrivacy } from '@/lib/messenger/areas/privacy'
import { privacyChanged } from '@/lib/messenger/follow-privacy'
import { AUTO_DELETE_SECONDS, autoDeleteLabel } from '@/ui/chat/auto-delete'
import type { ChatBody } from '@/ui/chat/chat-body'

async function change(body: ChatBody, next: Partial<ChatPrivacy>, ask: () => Promise<void>) {
  const { failed } = body.text().vanish
  if (await attempt(ask, { title: '', otherwise: failed })) privacyChanged(body.id, next)
}

export function chooseAutoDelete(body: ChatBody) {
  const { vanish, common } = body.text()
  const current = body.now().privacy?.autoDeleteSeconds
  // Returns a handler, so building the list sends nothing and the request starts on a press.
  const set = (autoDeleteSeconds: number | null) => () =>
    void change(body, { autoDeleteSeconds }, () => body.api().setAutoDelete(body.id, autoDeleteSeconds))
  const lives = AUTO_DELETE_SECONDS.map(seconds => ({
    label: `${seconds === current ? '✓ ' : ''}${autoDeleteLabel(seconds, vanish)}`,
    onPress: set(seconds),
  }))
  // Offered only while a time is set. Null stands for no auto-delete.
  const off = current ? [{ label: vanish.turnOff, danger: true, onPress: set(null) }] : []
  choose(vanish.autoDeleteTitle, vanish.autoDeleteCopy, [...lives, ...off], common.cancel)
}

export function toggleProtection(body: ChatBody) {
  const { vanish, common } = body.text()
  // Where privacy isn't known yet it counts as unprotected, so the dialog offers to protect.
  const on = !body.now().privacy?.protected
  const onPress = () => void change(body, { protected: on }, () => body.api().setChatProtected(body.id, on))
  if (on)
    askConfirm(vanish.protectTitle, vanish.protectCopy, { label: vanish.protect, onPress }, common.cancel)
  else
    askConfirm(
      vanish.unprotectTitle,
      vanish.unprotectCopy,
      { label: vanish.unprotectAction, danger: true, onPress },
      common.cancel,
    )
}
