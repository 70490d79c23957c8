/*
 * Fills the foot of a search by the state of the message search: skeletons while it runs, an error
 * with a retry, or the note that nothing was found.
 */
import { useI18n } from '@/i18n/i18n'
import { EmptyState } from '@/ui/kit/EmptyState'
import { Failed } from '@/ui/kit/states'
import { ChatSkeleton } from './ChatRow'
import type { useListModel } from './useListModel'

type Props = { model: ReturnType<typeof useListModel>; query: string }

/** What a search says where it has found nothing, or couldn't ask. */
export function SearchFoot({ model: { entries, messages }, query }: Props) {
  const { text, fill } = useI18n()
  const { searching, error, reload } = messages
  // With entries above it the running search draws nothing here; skeletons are for an empty list.
  if (searching) return !entries.length && Array.from({ length: 3 }, (_, i) => <ChatSkeleton key={i} />)
  if (error !== null) return <Failed error={error} onRetry={reload} />
  // Entries aren't looked at any more here, so the caller must leave this out where something was
  // found.
  return (
    <EmptyState
      icon="search-outline"
      title={text.chats.notFoundTitle}
      copy={fill(text.chats.notFoundCopy, { query: query.trim() })}
    />
  )
}
