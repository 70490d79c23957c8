/*
 * Offers to resend, copy or delete a message that failed. The id in the chat's `failedIn` store
 * picks the message, and the sheet is visible only while the session still holds it as failed.
 * Clearing the store closes it, which is how both the sheet and the chat dismiss it.
 */
import { useEffect } from 'react'
import { useI18n } from '@/i18n/i18n'
import { copyPressed } from '@/lib/clipboard'
import { REFUSALS } from '@/lib/messenger/send-queue'
import { createStore, useStore } from '@/lib/store'
import { useBody } from '@/ui/chat/chat-body'
import { perChat } from '@/ui/chat/parts'
import { ActionSheet, type SheetAction } from '@/ui/kit/ActionSheet'

/** The message that was not sent and is being looked at. */
export const failedIn = perChat(() => createStore<string | null>(null))

/** What can be done with a message that was not sent. It closes by itself when the message goes out after all. */
export function NotSentSheet() {
  const { chat } = useI18n().text
  const body = useBody()
  const failed = failedIn(body)
  const id = useStore(failed)
  // Once a retry changes the status or the message is discarded, this finds nothing and the sheet
  // closes, though the id is still stored.
  const message = body.use(({ session }) =>
    session.messages.find(each => each.id === id && each.status === 'failed'),
  )
  const visible = message !== undefined
  // Registers the sheet while it is visible; what `body.open` returns is the effect's cleanup, run
  // on closing.
  useEffect(
    () => (visible ? body.open('notSent', () => failed.set(null)) : undefined),
    [body, failed, visible],
  )

  const { session } = body.now()
  const actions: SheetAction[] = []
  if (message && session.canRetry(message))
    actions.push({
      key: 'retry',
      label: chat.resend,
      icon: 'refresh',
      onPress: () => void session.retry(message.id),
    })
  // A sticker has no text worth copying, even where it carries a body.
  if (message?.body && !message.sticker)
    actions.push({
      key: 'copy',
      label: chat.copyAction,
      icon: 'copy-outline',
      onPress: () => void copyPressed(message.body, chat.copied),
    })
  if (message)
    actions.push({
      key: 'delete',
      label: chat.deleteAction,
      icon: 'trash-outline',
      danger: true,
      onPress: () => session.discard(message.id),
    })
  return (
    <ActionSheet
      visible={visible}
      title={chat.notSentTitle}
      copy={message && REFUSALS.get(message.id)}
      actions={actions}
      onClose={() => failed.set(null)}
    />
  )
}
