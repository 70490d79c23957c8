import { useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { notice } from '@/lib/dialogs'
import { errorText } from '@/lib/errors/errors'
import { haptics } from '@/lib/haptics'
import { accountScope } from '@/lib/messenger/account-scope'
import type { MessageView } from '@/lib/messenger/records/message'
import { holdPage } from '@/lib/page-guard'
import { askPushOnce, pushStringsFrom } from '@/lib/push/system'
import { useMessenger } from '@/providers/messenger/context'
import type { ChatBody } from './chat-body'
import { latestOf } from './message-now'
import { emptyComposer, giveBack, holdEdit, isInFront } from './writing'

/** What the composer's text becomes: a message, or the new words of the one that is being edited. */
export function useSubmit(body: ChatBody) {
  const api = useMessenger()
  const { text } = useI18n()
  const [saving, setSaving] = useState(false)

  async function saveEdit(message: MessageView, words: string) {
    setSaving(true)
    // The draft is back at once: whatever is typed while the edit is on its way belongs to it.
    body.set({ editing: null })
    const stillMine = accountScope(api)
    const letPageGo = holdPage()
    const letGo = holdEdit(body.chatKey, { ...message, body: words })
    try {
      await body.now().session.edit(message.id, words)
    } catch (error) {
      if (!stillMine()) return
      // One that has gone can't be edited again.
      if (isInFront(body) && !body.now().editing && latestOf(body, message))
        body.set({ editing: { ...message, body: words } })
      else giveBack(body.chatKey, words)
      notice(text.common.error, errorText(error))
    } finally {
      letPageGo()
      letGo()
      setSaving(false)
    }
  }

  async function send(words: string, effect: string | null) {
    emptyComposer(body)
    const { replyTo, quote } = body.takeReply()
    const { pinned, session } = body.now()
    body.set({ pinned: [] })
    body.scrollToNewest()
    await session.send(words, replyTo, quote, effect, undefined, [...pinned])
    await askPushOnce(pushStringsFrom(text.settings))
  }

  /** False when there was nothing to send. */
  function submit(typed: string, effect: string | null = null) {
    const words = typed.trim()
    if (!words || saving) return false
    haptics.tap()
    const { editing, session } = body.now()
    session.notifyActivity()
    void (editing ? saveEdit(editing, words) : send(words, effect))
    return true
  }
  return { submit, saving }
}
