import { useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { notice } from '@/lib/dialogs'
import { haptics } from '@/lib/haptics'
import type { ConversationView } from '@/lib/messenger/records/conversation'
import { hasObjectionable } from '@/lib/reactions/objectionable'
import { useChatListActions } from '@/providers/messenger/chat-list/chat-list'
import { useMessenger } from '@/providers/messenger/context'
import { useAttempt } from '@/ui/kit/useAttempt'

export type Learn = (step: (now: ConversationView) => ConversationView) => void

/** A field shows what is stored until somebody types. */
function useField(stored: string) {
  const [typed, type] = useState<string | null>(null)
  const value = typed ?? stored
  const words = value.trim()
  return {
    value,
    type,
    words,
    changed: typed !== null && words !== stored.trim(),
    /** What was typed while these were being saved stays. */
    saved: () => type(now => (now === typed ? null : now)),
  }
}

/** The name and the description, as they are typed and saved. */
export function useWords(
  { id, title: name, description = '' }: ConversationView,
  reload: () => Promise<unknown>,
  learn: Learn,
) {
  const api = useMessenger()
  const { privacy, profile } = useI18n().text
  const { refresh } = useChatListActions()
  const { attempt, busy } = useAttempt()
  const title = useField(name)
  const about = useField(description)
  const changed = title.changed || about.changed
  const canSave = changed && title.words !== '' && busy === null

  async function save() {
    if (!canSave) return
    const changes = {
      ...(title.changed && { title: title.words }),
      ...(about.changed && { description: about.words }),
    }
    if (Object.values(changes).some(hasObjectionable)) return notice(privacy.rudeName, privacy.rudeNameCopy)
    const send = async () => {
      await api.updateConversation(id, changes)
      learn(now => ({ ...now, ...changes }))
      // An answer from before the change, still on its way, would bring the old words back.
      await reload()
    }
    if (!(await attempt(send, { title: profile.saveFailed, mark: 'words' }))) return
    title.saved()
    about.saved()
    haptics.success()
    void refresh()
  }
  return { title, about, changed, canSave, saving: busy !== null, save }
}
