import { memo, useEffect, useState } from 'react'
import { haptics } from '@/lib/haptics'
import { useSplitChats, useSplitListWidth } from '@/lib/layout'
import { sameFields } from '@/lib/messenger/same-fields'
import { later } from '@/lib/timers'
import { useConversations } from '@/providers/messenger/chat-list/chat-list'
import { router, useFocused } from '@/router/router'
import { warmRoute } from '@/router/screens'
import { Backdrop } from '@/ui/backdrop/Backdrop'
import { BlurSurface } from '@/ui/backdrop/BlurSurface'
import { ChatView } from '@/ui/chat/lazy'
import css from './ChatsTab.module.css'
import { ChatSheets, ListPane, SelectBar } from './ListPane'
import { openAt, openRow, openTrack } from './pane'
import { RightPane } from './RightPane'
import type { ChatsSlots } from './slots'
import { useArrival } from './useArrival'
import { useListMoments } from './useListMoments'
import { usePane } from './usePane'
import { useSteady } from './useSteady'

/** The list is painted by then, and nobody has pressed yet. */
const WARM_MS = 200

/** What a first press needs. */
function warm() {
  void warmRoute('chat/[id]')
  ChatView.warm()
  ChatSheets.warm()
  SelectBar.warm()
}

type List = ReturnType<typeof useConversations>

/** What the screen had when it was left; back in front, its first picture shows what is new. */
function useWhileInFront<T extends object>(now: T): T {
  const focused = useFocused()
  const [kept, keep] = useState(now)
  if (focused && !sameFields(now, kept)) keep(now)
  return kept
}

/** All chats, and in a wide window the chosen one beside them. */
export function ChatsTab(slots: ChatsSlots) {
  return <Screen list={useWhileInFront(useConversations())} {...slots} />
}

const Screen = memo(function Screen({ list, ...slots }: ChatsSlots & { list: List }) {
  const split = useSplitChats()
  const listWidth = useSplitListWidth()
  const { pane, change } = usePane(list, split)
  useListMoments()
  const { PreviewMessages } = slots
  useEffect(() => {
    const all = () => {
      warm()
      PreviewMessages.warm()
    }
    return later(WARM_MS, all)
  }, [PreviewMessages])
  useArrival({ list, split, change, canPreview: Boolean(slots.ChannelPreview) })

  const isListed = (id: string) => list.items.some(row => row.id === id)
  const toScreen = (id: string, place?: { focus?: string; topic?: string }) =>
    router.push({ pathname: '/chat/[id]', params: { id, ...place } })

  const open = useSteady({
    row(id: string) {
      haptics.select()
      if (split) change(now => openRow(now, id))
      else toScreen(id)
    },
    hit({ id: focus, conversationId: id }: { id: string; conversationId: string }) {
      haptics.select()
      if (split && isListed(id)) change(now => openAt(now, { id, focus }))
      else toScreen(id, { focus })
    },
    track(id: string, topic?: string) {
      if (split && isListed(id)) change(now => openTrack(now, id, topic))
      else toScreen(id, { topic })
    },
    /** Whether or not the list has it yet. */
    any(id: string, focus?: string) {
      if (split) router.setParams({ open: id, openFocus: focus })
      else toScreen(id, { focus })
    },
  })
  return (
    <BlurSurface>
      <div className={`${css.tab} ${split ? css.split : ''}`}>
        <Backdrop />
        <div className={css.list} style={split ? { width: listWidth } : undefined}>
          <ListPane
            list={list}
            slots={slots}
            activeId={pane.chat?.id}
            onOpen={open.row}
            onOpenHit={open.hit}
            onOpenTrack={open.track}
            onOpenNew={open.any}
          />
        </div>
        {split && (
          <RightPane pane={pane} change={change} slots={slots} onOpen={open.any} onOpenTrack={open.track} />
        )}
      </div>
    </BlurSurface>
  )
})
