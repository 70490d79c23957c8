/*
 * Decides what follows the entries of the chat list: the search's own foot, nothing, a suggestion
 * for somebody who is alone here, or the full empty state. The checks run in that order and the
 * first that fits wins, so each one relies on those before it. The suggestion offers to join a
 * common chat if `offers` has one; joining subscribes, refreshes the list and opens the chat if
 * the person is still there.
 */
import { useStartI18n } from '@/i18n/start'
import { haptics } from '@/lib/haptics'
import { useChatListActions } from '@/providers/messenger/chat-list/chat-list'
import { useMessenger } from '@/providers/messenger/context'
import { noteHere, router } from '@/router/router'
import { EmptyState } from '@/ui/kit/EmptyState'
import { lazyView } from '@/ui/kit/lazy-view'
import { useAttempt } from '@/ui/kit/useAttempt'
import entriesCss from './entries.module.css'
import { findPeople } from './ListBar'
import css from './ListPane.module.css'
import type { useListModel } from './useListModel'

/**
 * Loaded apart from the list, as it is drawn only while there is a query.
 */
const SearchFoot = lazyView(async () => (await import('./SearchFoot')).SearchFoot)

type Props = {
  model: ReturnType<typeof useListModel>
  query: string
  onJoined: (conversationId: string) => void
}

/**
 * What stands in place of an empty list, and below the list of somebody who has nobody to write to, or whose search
 * couldn't be answered.
 */
export function ListFoot({ model, query, onJoined }: Props) {
  const api = useMessenger()
  const { refresh } = useChatListActions()
  const { text } = useStartI18n()
  const { chats, browse } = text
  const { attempt } = useAttempt()
  const { entries, view, aloneHere, messages, offers } = model

  const invite = { label: chats.emptyInvite, onPress: () => router.push('/invite') }
  const find = { label: chats.emptyAction, onPress: findPeople }

  async function join(handle: string) {
    // Taken before the wait, so that it remembers where the person was when they pressed.
    const stillHere = noteHere()
    // If this rejects, nothing below runs: the offer stays, and `attempt` at the button gets the
    // failure.
    const id = await api.subscribeChannel(handle)
    haptics.success()
    offers.dropCommon()
    // Not awaited: opening the chat doesn't depend on the refreshed list.
    void refresh()
    if (stillHere()) onJoined(id)
  }

  // An error brings the search's foot even below entries that were found, for instance when chats
  // match but the message search failed.
  if (query && (!entries.length || messages.error !== null)) return <SearchFoot model={model} query={query} />
  // Draws nothing while offers are on their way, so the empty state doesn't appear first and then
  // give way.
  if (offers.coming) return null
  if (entries.length) {
    if (!aloneHere || query || view.shownTab === 'channels') return null
    const { common: meeting } = offers
    return (
      <div className={css.after}>
        <EmptyState
          icon="people-outline"
          title={chats.aloneTitle}
          copy={meeting ? chats.commonChatCopy : chats.emptyCopy}
          action={
            meeting
              ? {
                  label: chats.commonChatJoin,
                  // Uses the offer from this render, so `dropCommon` can't take the handle away
                  // during the join.
                  onPress: () => void attempt(() => join(meeting.handle), { otherwise: browse.failed }),
                }
              : invite
          }
          secondary={meeting ? invite : find}
        />
      </div>
    )
  }
  // Reached only with no entries, no query and no offers still coming.
  return (
    <div className={entriesCss.quiet}>
      <EmptyState
        icon="chatbubbles-outline"
        title={chats.emptyTitle}
        copy={chats.emptyCopy}
        action={invite}
        secondary={find}
      />
    </div>
  )
}
