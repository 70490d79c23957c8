import { useI18n } from '@/i18n/i18n'
import { askConfirm } from '@/lib/dialogs'
import { haptics } from '@/lib/haptics'
import { canDo } from '@/lib/messenger/not-ready'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import type { Person } from '@/lib/messenger/records/person'
import { useChatListActions } from '@/providers/messenger/chat-list/chat-list'
import { useMessenger } from '@/providers/messenger/context'
import { createFollowed, useFollowed } from '@/providers/messenger/followed'
import { useAttempt } from '@/ui/kit/useAttempt'

export type Shown = {
  person: Person
  /** My own name for them, or theirs. */
  name: string
  /** Our chat, if we have one. */
  chat: ConversationRow | undefined
  /** Stands over the sky of an orbit. */
  space: boolean
}

const people = createFollowed<Person>({ ask: (api, id) => api.getPerson(id) })

export function usePerson(id: string) {
  const { value, loading, error, reload } = useFollowed(people, id)
  return { person: value, error, reload, missing: !value && !loading && error === null }
}

const blockedPeople = createFollowed<readonly Person[]>({ ask: api => api.listBlocked() })

/** Whom I keep from writing to me. Until that is known nobody counts as blocked. */
export function useBlocking(person: Person) {
  const api = useMessenger()
  const { refresh } = useChatListActions()
  const { chat, privacy, common } = useI18n().text
  const { attempt } = useAttempt()
  const { value, change } = useFollowed(blockedPeople)
  const { id } = person

  async function block() {
    const request = () => api.blockPerson(id)
    const accept = (now: readonly Person[]) => [...now, person]
    if (!(await attempt(() => change({ request, accept }), { otherwise: chat.blockFailed }))) return
    haptics.success()
    void refresh()
  }
  async function unblock() {
    const request = () => api.unblockPerson(id)
    const accept = (now: readonly Person[]) => now.filter(each => each.id !== id)
    if (await attempt(() => change({ request, accept }), { otherwise: privacy.unblockFailed })) haptics.tap()
  }
  return {
    blocked: value?.some(each => each.id === id) ?? false,
    canBlock: canDo(api, 'blockPerson'),
    askToBlock() {
      const confirm = { label: chat.block, danger: true, onPress: () => void block() }
      askConfirm(chat.blockQuestion, chat.blockCopy, confirm, common.cancel)
    },
    askToUnblock() {
      const confirm = { label: privacy.unblock, onPress: () => void unblock() }
      askConfirm(privacy.unblockQuestion, privacy.unblockCopy, confirm, common.cancel)
    },
  }
}
