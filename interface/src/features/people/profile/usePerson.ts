import { askToBlock, blockings, type Reported } from '@/features/person-sheets/entry'
import { useI18n } from '@/i18n/i18n'
import { inForeground } from '@/lib/app-active'
import { askConfirm } from '@/lib/dialogs'
import { haptics } from '@/lib/haptics'
import { canDo } from '@/lib/messenger/not-ready'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import type { Person } from '@/lib/messenger/records/person'
import { every } from '@/lib/timers'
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
  /** I run it: it is set up here, and neither blocked nor reported. */
  isMyBot: boolean
  /** Opens one over the profile. */
  showSheet: (sheet: PersonSheet) => void
}

export type PersonSheet = 'note' | 'rename' | Reported

const REFRESH_MS = 30_000

const people = createFollowed<Person>({
  ask: (api, id) => api.getPerson(id),
  // No live change tells of people.
  listen: (_, __, changed) => [every(REFRESH_MS, () => inForeground() && changed())],
  rests: true,
})

export function usePerson(id: string) {
  const { value, loading, error, reload } = useFollowed(people, id)
  return { person: value, error, reload, missing: !value && !loading && error === null }
}

const blockedPeople = createFollowed<readonly Person[]>({ ask: api => api.listBlocked() })

/** Whether I keep them from writing to me, and how that is changed. Until it is known nobody counts as blocked. */
export function useBlocking(person: Person) {
  const { id } = person
  const api = useMessenger()
  const { refresh } = useChatListActions()
  const { text } = useI18n()
  const { attempt } = useAttempt()
  const { value, learn, reload } = useFollowed(blockedPeople)
  const { privacy, common } = text

  async function unblock() {
    if (!(await attempt(() => api.unblockPerson(id), { otherwise: privacy.unblockFailed }))) return
    haptics.tap()
    blockings.emit({ personId: id, blocked: false })
    learn(now => now.filter(each => each.id !== id))
    void reload()
  }
  return {
    blocked: value?.some(each => each.id === id) ?? false,
    canBlock: canDo(api, 'blockPerson'),
    block: () =>
      askToBlock(api, id, text, () => {
        haptics.success()
        learn(now => [...now, person])
        void reload()
        void refresh()
      }),
    unblock() {
      const confirm = { label: privacy.unblock, onPress: () => void unblock() }
      askConfirm(privacy.unblockQuestion, privacy.unblockCopy, confirm, common.cancel)
    },
  }
}
