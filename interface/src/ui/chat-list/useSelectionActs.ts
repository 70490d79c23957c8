/*
 * Does one thing with many selected chats. Reading, archiving and removing each pick their targets
 * and a step, and hand both to `run`, which goes through them in turn, gathers failures, ends the
 * selection and refreshes the list. A scope taken at the start of a run tells whether the account
 * is still the same.
 */
import { useState } from 'react'
import { useStartI18n } from '@/i18n/start'
import { askConfirm, notice } from '@/lib/dialogs'
import { errorText } from '@/lib/errors/errors'
import { haptics } from '@/lib/haptics'
import { accountScope } from '@/lib/messenger/account-scope'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import { useChatListActions } from '@/providers/messenger/chat-list/chat-list'
import { useMessenger } from '@/providers/messenger/context'
import type { Selection } from './useSelection'

/** What can be done with the selected chats. */
export function useSelectionActs({ shown, chosen, end }: Selection, archive: boolean) {
  const api = useMessenger()
  const { refresh } = useChatListActions()
  const { text, fill } = useStartI18n()
  const [busy, setBusy] = useState(false)

  /** One after another; whatever fails, the others follow, in this account alone. `over` runs once a failure was told. */
  async function run(
    targets: readonly ConversationRow[],
    step: (chat: ConversationRow, stillMine: () => boolean) => Promise<unknown>,
    over = () => {},
  ) {
    // With no targets the selection stays as it is and `over` isn't called.
    if (busy || !targets.length) return
    setBusy(true)
    // Taken before the first await, so it stands for the account in which the run began.
    const stillMine = accountScope(api)
    const failures: unknown[] = []
    for (const chat of targets) {
      try {
        await step(chat, stillMine)
      } catch (error) {
        failures.push(error)
      }
      // Checked after failed steps too. If the account changes during the first of three chats,
      // the other two aren't touched and no notice appears.
      if (!stillMine()) return
    }
    setBusy(false)
    end()
    void refresh()
    if (failures.length) notice(text.common.error, errorText(failures[0], text.common.retry), over)
    else over()
  }

  function removeAll() {
    // Counts the chats the person owns, which aren't left. `over` tells the number after the
    // notice of a failure, so the two don't compete.
    let skipped = 0
    const removeOne = async ({ id, kind }: ConversationRow, stillMine: () => boolean) => {
      if (kind === 'dm') return api.hideConversation(id)
      // Unless it is known to be somebody else's, it stays.
      const conversation = await api.getConversation(id, { strict: true })
      // The check in `run` comes only after the whole step, too late to hold back the leaving
      // below.
      if (!stillMine()) return
      if (conversation?.myRole === 'owner') skipped += 1
      else await (kind === 'channel' ? api.unsubscribeChannel(id) : api.leaveGroup(id))
    }
    void run(chosen, removeOne, () => {
      if (skipped) notice(text.chatSelect.remove, fill(text.chatSelect.skipped, { count: skipped }))
    })
  }

  return {
    busy,
    read() {
      // With nothing chosen, all shown chats are meant. Unread counts of 2, 0 and 1 make two
      // requests; if none is unread, the selection just ends.
      const unread = (chosen.length ? chosen : shown).filter(chat => chat.unread > 0)
      if (!unread.length) return end()
      haptics.tap()
      void run(unread, ({ id }) => api.markRead(id))
    },
    archive() {
      haptics.tap()
      // Within the archive `archive` is true, so the same action sends false and brings the chats
      // back.
      void run(chosen, ({ id }) => api.archiveConversation(id, !archive))
    },
    remove() {
      const { removeAsk, removeCopy, remove } = text.chatSelect
      const confirm = { label: remove, danger: true, onPress: removeAll }
      askConfirm(fill(removeAsk, { count: chosen.length }), removeCopy, confirm, text.common.cancel)
    },
  }
}
