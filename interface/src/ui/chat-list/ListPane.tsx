/*
 * Draws the chat list with its search field, tabs, notices, selection bar and sheets, and holds
 * the state they share: whether the archive is open, which sheet is shown and which chats are
 * picked. The rows of `list` go through useListModel, which turns them, with the query and the
 * archive flag, into the entries that EntryList draws. What is done in the list comes back through
 * one object of handlers, which call the parent's props, open a route or set the state here. The
 * sheets and the selection bar are loaded on demand and stay mounted after their first use.
 */
import { useEffect, useMemo, useRef, useState } from 'react'
import { useStartI18n } from '@/i18n/start'
import { onDeskSignal, searchByKey, sendDeskQuery, useDeskQuery } from '@/lib/desk-bus'
import { haptics } from '@/lib/haptics'
import { useBottomEdge, useTabBarSpace } from '@/lib/layout'
import type { MessageHit } from '@/lib/messenger/areas/messages'
import type { useConversations } from '@/providers/messenger/chat-list/chat-list'
import { useMessenger } from '@/providers/messenger/context'
import { textOf } from '@/router/params'
import { router, useFocused, useParams } from '@/router/router'
import { lazySheet, lazyView } from '@/ui/kit/lazy-view'
import { SearchField } from '@/ui/kit/SearchField'
import { focusLatestStop } from '@/ui/kit/TabStop'
import { useSteady } from '@/ui/kit/useSteady'
import { ChatSkeleton } from './ChatRow'
import type { ListSheet } from './ChatSheets'
import { EntryList, type RowActions } from './EntryList'
import { InviterPrompt } from './InviterPrompt'
import { KeyboardDismiss } from './KeyboardDismiss'
import { ListBar } from './ListBar'
import { ListFoot } from './ListFoot'
import { ListNotices } from './ListNotices'
import css from './ListPane.module.css'
import { ListTabs } from './ListTabs'
import type { ChatsSlots } from './slots'
import { useListModel } from './useListModel'
import { useResultKeys } from './useResultKeys'
import { useSelection } from './useSelection'

/**
 * The second function derives from the props how to close what is open: a function while there is
 * a sheet, null otherwise.
 */
export const ChatSheets = lazySheet(
  async () => (await import('./ChatSheets')).ChatSheets,
  ({ sheet, show }) => sheet && (() => show(null)),
)
const EndSearch = lazyView(async () => (await import('./EndSearch')).EndSearch)
export const SelectBar = lazyView(async () => (await import('./SelectBar')).SelectBar)

/** The bar of a selection, and what is free above it. */
const SELECT_BAR = 58 + 12

type Props = {
  list: ReturnType<typeof useConversations>
  slots: ChatsSlots
  /** The chat that is open beside the list. */
  activeId: string | undefined
  onOpen: (chatId: string) => void
  /** Closes it, if it is that one. */
  onLeave: (chatId: string) => void
  onOpenHit: (hit: MessageHit) => void
  onOpenTrack: (conversationId: string, topic?: string) => void
  /** A chat that the list doesn't have yet. */
  onOpenNew: (conversationId: string) => void
}

/** One text for all searches: typed here, in the bar across the top, or brought by a link. */
function useQuery() {
  const query = useDeskQuery()
  // A counter and not a flag: a second 'search' signal has to change the value again, which a
  // boolean that is already true wouldn't do.
  const [focusSignal, setFocusSignal] = useState(0)
  const focused = useFocused()
  const brought = textOf(useParams().q)

  useEffect(
    () =>
      onDeskSignal(signal => {
        if (signal === 'search') setFocusSignal(n => n + 1)
      }),
    [],
  )
  // Moves the text of the link into the shared query and then clears the parameter. If `q` stayed,
  // the effect would run again whenever the screen gets back in front, and put the old text over
  // what has been typed since. Out of focus it waits, and does its work once `focused` turns true.
  useEffect(() => {
    if (!brought || !focused) return
    sendDeskQuery(brought)
    router.setParams({ q: undefined })
  }, [brought, focused])
  return { query, focusSignal }
}

/** The list with all that stands around it. */
export function ListPane({
  list,
  slots,
  activeId,
  onOpen,
  onLeave,
  onOpenHit,
  onOpenTrack,
  onOpenNew,
}: Props) {
  const { text } = useStartI18n()
  const { items, loading, refresh } = list
  const { query, focusSignal } = useQuery()
  const [archive, setArchive] = useState(false)
  const [sheet, show] = useState<ListSheet>(null)
  // Goes to true with the first sheet and never back. Closing sets `sheet` to null, and ChatSheets
  // has to be mounted still to get that null; tied to `sheet` itself, it would vanish at once.
  // Setting it while rendering makes React start this render over before it goes on to the
  // children.
  const [hadSheet, setHadSheet] = useState(false)
  if (sheet && !hadSheet) setHadSheet(true)
  // After a failed first load nobody knows whether the person has chats, or anybody to write to.
  const unknown = loading || (list.error !== null && items.length === 0)
  const model = useListModel({ items, unknown, query, archive })
  const { view, entries, archived } = model
  const selection = useSelection(model.chats)
  // Works like hadSheet: SelectBar isn't loaded before the first selection, and stays mounted
  // after it so that it can take its leave by itself.
  const [hadSelection, setHadSelection] = useState(false)
  if (selection.on && !hadSelection) setHadSelection(true)
  const barSpace = useTabBarSpace()
  const selectSpace = SELECT_BAR + useBottomEdge()
  const { SecretRows, StoriesStack, StoriesDrawer, PlaybackBar, onPulled } = slots
  const api = useMessenger()
  // Both reloads start together, but only the promise of `refresh` goes back to the list. The one
  // of the slot may fail without a word.
  const pull = () => {
    onPulled?.(api).catch(() => {})
    return refresh()
  }

  // `hadSome` is still the value of the render before when the check below reads it, even though
  // the setter has just been called. Take a tab with one archived chat: once that is gone, `some`
  // is false and `hadSome` true, so the archive closes, though other tabs may have archived chats
  // left. If the archive is opened on a tab that has none, both are false, and it stays open as
  // long as `archived.count` isn't 0. While there is a query neither rule applies, as a search
  // without results says nothing about the archive.
  const some = archive && model.chats.length > 0
  const [hadSome, setHadSome] = useState(some)
  if (some !== hadSome) setHadSome(some)
  // The last chat has left the archive, or that part of it which the chosen tab shows.
  if (archive && !query.trim() && (!archived.count || (hadSome && !some))) setArchive(false)

  const on = useSteady<RowActions>({
    open: onOpen,
    // Peeking and removing only choose a sheet; the work is done there, with the chat's id passed
    // along.
    peek: (chatId, row) => show({ kind: 'peek', chatId, row }),
    remove: chatId => show({ kind: 'removal', chatId }),
    pick: selection.toggle,
    openHit: onOpenHit,
    openChannel: ({ handle }) => router.push({ pathname: '/c/[handle]', params: { handle } }),
    setArchive(open) {
      haptics.select()
      setArchive(open)
    },
  })
  const rows = useRef<HTMLDivElement>(null)
  useResultKeys({ query, searching: model.searching, entries }, on, rows)
  const pane = useRef<HTMLDivElement>(null)
  // With the bar of the selection its button goes.
  // biome-ignore lint/correctness/useExhaustiveDependencies: that is when it ends
  useEffect(() => {
    // Effects run on mount too. The check keeps the list from moving the focus before there has
    // been any selection.
    if (hadSelection) focusLatestStop()
  }, [selection.on])
  const whole = view.highlighted === 'all' && !query && !archive
  // Memoized so that EntryList gets the identical element from render to render, until the tab,
  // the query, the archive or the slot changes it.
  const head = useMemo(() => whole && SecretRows && <SecretRows />, [whole, SecretRows])
  return (
    <KeyboardDismiss ref={pane} className={css.pane} role="region" aria-label={text.chats.title}>
      <ListBar connecting={list.connecting} updating={list.updating} selection={selection}>
        {StoriesStack && <StoriesStack />}
      </ListBar>
      {StoriesDrawer && !query.trim() && <StoriesDrawer />}
      <div className={css.search}>
        <SearchField
          flat
          value={query}
          onChangeText={sendDeskQuery}
          placeholder={text.common.search}
          focusSignal={focusSignal}
          onKeyDown={searchByKey}
        />
      </div>
      <InviterPrompt loading={loading} />
      {PlaybackBar && !activeId && <PlaybackBar onOpenTrack={onOpenTrack} />}
      {view.strip && (
        <ListTabs items={items} view={view} onEditFolder={folder => show({ kind: 'folder', folder })} />
      )}
      <ListNotices items={items} unknown={unknown} error={list.error} />
      {loading ? (
        <Waiting />
      ) : (
        <EntryList
          ref={rows}
          entries={entries}
          items={items}
          query={query}
          topic={[view.highlighted, archive, query].join('|')}
          activeId={activeId}
          picked={selection.ids}
          on={on}
          onRefresh={pull}
          head={head}
          foot={!unknown && <ListFoot model={model} query={query} onJoined={onOpenNew} />}
          bottomSpace={selection.on ? selectSpace : barSpace}
        />
      )}
      {query && !selection.on && <EndSearch pane={pane} />}
      {hadSelection && <SelectBar selection={selection} archive={archive} />}
      {hadSheet && (
        <ChatSheets
          sheet={sheet}
          show={show}
          items={items}
          PreviewMessages={slots.PreviewMessages}
          onOpen={onOpen}
          onLeave={onLeave}
          onSelect={selection.start}
        />
      )}
    </KeyboardDismiss>
  )
}

/** Most lists come before the first paint. */
function Waiting() {
  // The first render gives nothing, and the effect brings the skeletons with a second one. A list
  // that is there by then never flashes them.
  const [long, setLong] = useState(false)
  useEffect(() => setLong(true), [])
  return long && Array.from({ length: 5 }, (_, i) => <ChatSkeleton key={i} />)
}
