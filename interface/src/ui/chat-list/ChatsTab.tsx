/*
 * Shows the tab with the chat list and, where there is room, the open chat next to it. The outer
 * component only subscribes to the list and passes it on; the memoised inner one does the drawing
 * and gives the list's press handlers to `ListPane`. Shortly after mounting, it loads the code
 * that a first press will need.
 */
import { memo, useEffect } from 'react'
import { useStartI18n } from '@/i18n/start'
import { later } from '@/lib/timers'
import { useConversations } from '@/providers/messenger/chat-list/chat-list'
import { warmRoute } from '@/router/screens'
import { ChatView } from '@/ui/chat/lazy'
import { ChatSheets, ListPane, SelectBar } from './ListPane'
import { SplitTab, useBeside, useWhileInFront } from './SplitTab'
import type { ChatsSlots } from './slots'
import { useListMoments } from './useListMoments'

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

/** All chats, and in a wide window the chosen one beside them. */
export function ChatsTab(slots: ChatsSlots) {
  return <Screen list={useWhileInFront(useConversations())} {...slots} />
}

/**
 * Memoised so that a render of the outer component with the same list and the same slots stops
 * here.
 */
const Screen = memo(function Screen({ list, ...slots }: ChatsSlots & { list: List }) {
  const { chats } = useStartI18n().text
  const beside = useBeside(list, Boolean(slots.ChannelPreview))
  const { pane, open } = beside
  useListMoments()
  const { PreviewMessages } = slots
  useEffect(() => {
    const all = () => {
      warm()
      PreviewMessages.warm()
    }
    // What `later` returns goes back to React as the effect's cleanup, run on unmount or when
    // `PreviewMessages` changes.
    return later(WARM_MS, all)
  }, [PreviewMessages])
  return (
    <SplitTab
      beside={beside}
      slots={slots}
      invites={{ icon: 'chatbubbles-outline', title: chats.pickChatTitle, copy: chats.pickChatCopy }}
    >
      <ListPane
        list={list}
        slots={slots}
        activeId={pane.chat?.id}
        onOpen={open.row}
        onLeave={open.leave}
        onOpenHit={open.hit}
        onOpenTrack={open.track}
        onOpenNew={open.any}
      />
    </SplitTab>
  )
})
