/*
 * Turns the rows of the chat list, the chosen tab and the search text into the entries that are
 * drawn. The tab and folder are settled first, since both the range of the message search and the
 * filter of the chats depend on them. Hits in messages, found channels and offers come from their
 * own hooks, and buildListRows joins them with the filtered chats.
 */
import { useMemo } from 'react'
import { useStartI18n } from '@/i18n/start'
import { archiveSummary, buildListRows, filterChats, searchRange } from '@/lib/messenger/chat-filter'
import { chosenTab, hiddenTabs, tabsOf } from '@/lib/messenger/chat-tabs'
import { isSavedChat, isUntouchedDm } from '@/lib/messenger/chat-title'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import { useStore } from '@/lib/store'
import { messageForm } from '@/lib/text/message-form'
import { useChatFolders } from '@/providers/messenger/folders'
import { useMessageSearch } from '@/providers/messenger/message-search'
import { useFoundChannels } from './useFoundChannels'
import { useOffers } from './useOffers'

type Wanted = {
  items: readonly ConversationRow[]
  /** Whether there are chats isn't known. */
  unknown: boolean
  /** What stands in the search field. */
  query: string
  archive: boolean
}

/**
 * Channels and the saved chat don't count, so a person who has nothing else is still taken to be
 * alone.
 */
const isSomebody = (row: ConversationRow) => row.kind === 'group' || (row.kind === 'dm' && !isSavedChat(row))

/** What the list shows for the chosen tab and the text in the search field. */
export function useListModel({ items, unknown, query, archive }: Wanted) {
  const { text } = useStartI18n()
  const chosen = useStore(chosenTab)
  const hidden = useStore(hiddenTabs)
  const { list: folders } = useChatFolders()

  const channels = useMemo(() => items.some(({ kind }) => kind === 'channel'), [items])
  const view = useMemo(
    () => tabsOf({ chosen, hidden, folders, channels }),
    [chosen, hidden, folders, channels],
  )
  // Untouched direct chats drop out before the filter, the archive's summary and aloneHere;
  // buildListRows still gets the full items as well.
  const visible = useMemo(() => items.filter(row => !isUntouchedDm(row)), [items])
  // False while it isn't known whether there are chats, or useOffers would look for the common
  // chat too early.
  const aloneHere = !unknown && !visible.some(isSomebody)

  const { shownTab, folder } = view
  const range = useMemo(() => searchRange(shownTab, folder), [shownTab, folder])
  const messages = useMessageSearch(query, range)
  const { hits: answered, searching } = messages
  const found = useFoundChannels(query)
  const offers = useOffers(aloneHere)
  const { featured } = offers

  // Query and bodies both pass through messageForm, so that they are compared in the same form.
  // When "hel" has been answered and "hello" is typed, a hit with "help" goes and one with "hello
  // there" stays.
  const words = messageForm(query).trim()
  // Until the answer to a longer text is there, what was found for the shorter one may not fit any more.
  const hits = useMemo(
    () => (searching ? answered.filter(({ body }) => messageForm(body).includes(words)) : answered),
    [answered, searching, words],
  )

  const archived = useMemo(() => archiveSummary(visible, folder), [visible, folder])
  const filtered = useMemo(
    () => filterChats({ items: visible, query, shownTab, text, archive, folder }),
    [visible, query, shownTab, text, archive, folder],
  )
  const entries = useMemo(
    () =>
      buildListRows({
        filtered,
        items,
        found,
        hits,
        query,
        text,
        featured,
        shownTab,
        aloneHere,
        archive,
        archived,
        folder,
      }),
    [filtered, items, found, hits, query, text, featured, shownTab, aloneHere, archive, archived, folder],
  )
  // `chats` holds the filtered conversations alone, while `entries` also has what was found
  // elsewhere.
  return { view, entries, chats: filtered, archived, aloneHere, searching, messages, offers }
}
