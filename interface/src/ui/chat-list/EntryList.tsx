import { Fragment, type ReactNode, type Ref, useEffect, useImperativeHandle, useMemo, useRef } from 'react'
import type { ChannelCard } from '@/lib/messenger/areas/channels'
import type { MessageHit } from '@/lib/messenger/areas/messages'
import { type ChatListEntry, rowsBeforeLabel } from '@/lib/messenger/chat-filter'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import { usePullRefresh } from '@/lib/pull-refresh'
import { useToday } from '@/lib/today'
import { ListHeader, ListSeparator } from '@/ui/kit/ListGroup'
import { LongList } from '@/ui/kit/LongList'
import { lazyView } from '@/ui/kit/lazy-view'
import { PullRefresh } from '@/ui/kit/PullRefresh'
import { ChatRow } from './ChatRow'
import { ArchiveBack, ArchiveEntry } from './entries'
import css from './entries.module.css'
import { LINE_INSET } from './metrics'

// What is found or offered comes after an answer of the server anyway.
const HitRow = lazyView(async () => (await import('./HitRow')).HitRow)
const ChannelEntry = lazyView(async () => (await import('./ChannelEntry')).ChannelEntry)

/** About half a screen above and below what is seen. */
const AHEAD = 400
/** Drawn at once, before the list knows how high it is. */
const FIRST_ROWS = 12

/** The same functions for the list's whole life: rows aren't drawn again for new ones. */
export type RowActions = {
  open: (chatId: string) => void
  peek: (chatId: string, row: DOMRect) => void
  remove: (chatId: string) => void
  pick: (chatId: string) => void
  openHit: (hit: MessageHit) => void
  openChannel: (channel: ChannelCard) => void
  setArchive: (open: boolean) => void
}

/** What a press on an entry does. */
export function openEntry(entry: ChatListEntry, on: RowActions) {
  if (entry.kind === 'chat') on.open(entry.chat.id)
  if (entry.kind === 'hit') on.openHit(entry.hit)
  if (entry.kind === 'channel') on.openChannel(entry.channel)
}

type Props = {
  ref?: Ref<HTMLDivElement>
  entries: readonly ChatListEntry[]
  items: readonly ConversationRow[]
  query: string
  /** What is shown begins at its top whenever this changes. */
  topic: string
  activeId: string | undefined
  /** Null while no chats are being selected. */
  picked: ReadonlySet<string> | null
  on: RowActions
  onRefresh: () => Promise<unknown>
  /** Stands above the entries, and below them or in their place. */
  head?: ReactNode
  foot: ReactNode
  bottomSpace: number
}

type Shown = ChatListEntry | { kind: 'head'; key: string }

const keyOf = ({ key }: Shown) => key

/** The chats and what else the list has, of which only what is near the window exists in the page. */
export function EntryList(props: Props) {
  const { entries, items, query, topic, activeId, picked, on, head, foot, bottomSpace } = props
  const { refreshing, onRefresh } = usePullRefresh(props.onRefresh)
  const today = useToday()
  const scroller = useRef<HTMLDivElement>(null)
  useImperativeHandle(props.ref, () => scroller.current!)
  // Not by the virtual list's own `scrollTo`: it waits for sizes, and pulls back whoever has gone on meanwhile.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the topic is what it waits for
  useEffect(() => {
    scroller.current!.scrollTop = 0
  }, [topic])

  const lineless = useMemo(() => {
    const labels = entries.filter(({ kind }) => kind === 'label').map(({ key }) => key)
    return new Set(['head', ...labels, ...rowsBeforeLabel(entries)])
  }, [entries])
  const chats = useMemo(() => new Map(items.map(row => [row.id, row])), [items])
  const shown = useMemo(
    (): readonly Shown[] => (head ? [{ kind: 'head', key: 'head' }, ...entries] : entries),
    [head, entries],
  )

  function draw(entry: Shown) {
    switch (entry.kind) {
      case 'head':
        return <div className={css.head}>{head}</div>
      case 'chat':
        return (
          <ChatRow
            item={entry.chat}
            active={entry.chat.id === activeId}
            picked={picked?.has(entry.chat.id)}
            query={query}
            today={today}
            onOpen={on.open}
            onPeek={on.peek}
            onRemove={on.remove}
            onPick={on.pick}
          />
        )
      case 'hit': {
        const { hit } = entry
        return <HitRow hit={hit} chat={chats.get(hit.conversationId)} query={query} onOpen={on.openHit} />
      }
      case 'channel':
        return (
          <ChannelEntry channel={entry.channel} query={query} onPress={() => on.openChannel(entry.channel)} />
        )
      case 'archive':
        return <ArchiveEntry count={entry.count} unread={entry.unread} onPress={() => on.setArchive(true)} />
      case 'archiveBack':
        return <ArchiveBack onPress={() => on.setArchive(false)} />
      case 'label':
        return <ListHeader band>{entry.label}</ListHeader>
    }
  }
  return (
    <PullRefresh
      ref={scroller}
      refreshing={refreshing}
      onRefresh={onRefresh}
      style={{ scrollPaddingBottom: bottomSpace }}
    >
      <LongList data={shown} keyOf={keyOf} bufferSize={AHEAD} ssrCount={FIRST_ROWS}>
        {(entry, i) => (
          <Fragment key={entry.key}>
            {draw(entry)}
            {!lineless.has(entry.key) && i < shown.length - 1 && <ListSeparator inset={LINE_INSET} />}
          </Fragment>
        )}
      </LongList>
      {foot}
      <div style={{ height: bottomSpace }} />
    </PullRefresh>
  )
}
