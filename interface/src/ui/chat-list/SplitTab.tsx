import { type ReactNode, useState } from 'react'
import { haptics } from '@/lib/haptics'
import { useSplitChats, useSplitListWidth } from '@/lib/layout'
import { isReadOnly } from '@/lib/messenger/rights'
import { sameFields } from '@/lib/messenger/same-fields'
import type { useConversations } from '@/providers/messenger/chat-list/chat-list'
import { router, useFocused } from '@/router/router'
import { Backdrop } from '@/ui/backdrop/Backdrop'
import { BlurSurface } from '@/ui/backdrop/BlurSurface'
import { writeAhead } from '@/ui/chat/write-ahead'
import { retryPanes } from '@/ui/crash/boundaries'
import type { EmptyState } from '@/ui/kit/EmptyState'
import { useSteady } from '@/ui/kit/useSteady'
import { closeChat, openAt, openPreview, openRow, openTrack } from './pane'
import { RightPane } from './RightPane'
import css from './SplitTab.module.css'
import type { PaneSlots } from './slots'
import { useArrival } from './useArrival'
import { usePane } from './usePane'

type List = ReturnType<typeof useConversations>

/** What the screen had when it was left; back in front, its first picture shows what is new. */
export function useWhileInFront<T extends object>(now: T): T {
  const focused = useFocused()
  const [kept, keep] = useState(now)
  if (focused && !sameFields(now, kept)) keep(now)
  return kept
}

/** Opens chats from a tab: beside its list, or as screens where the window is too narrow for both. */
export function useBeside(list: List, canPreview: boolean) {
  const split = useSplitChats()
  const { pane, change, alone } = usePane(list, split)
  useArrival({ list, split, change, canPreview })

  const rowOf = (id: string) => list.items.find(row => row.id === id)
  const isListed = (id: string) => rowOf(id) !== undefined
  function writeAheadIn(id: string) {
    const row = rowOf(id)
    const isOpen = split && pane.chat?.id === id
    if (!isOpen && !(row && isReadOnly(row))) writeAhead(id, isListed(id))
  }
  const toScreen = (id: string, place?: { focus?: string; topic?: string }) =>
    router.push({ pathname: '/chat/[id]', params: { id, ...place } })

  const open = useSteady({
    row(id: string) {
      haptics.select()
      retryPanes()
      writeAheadIn(id)
      if (!split) toScreen(id)
      else if (isListed(id)) change(now => openRow(now, id))
      else router.setParams({ open: id })
    },
    leave: (id: string) => change(now => (now.chat?.id === id ? closeChat(now) : now)),
    hit({ id: focus, conversationId: id }: { id: string; conversationId: string }) {
      haptics.select()
      writeAheadIn(id)
      if (split && isListed(id)) change(now => openAt(now, { id, focus }))
      else toScreen(id, { focus })
    },
    track(id: string, topic?: string) {
      if (split && isListed(id)) change(now => openTrack(now, id, topic))
      else toScreen(id, { topic })
    },
    /** Whether or not the list has it yet. */
    any(id: string, focus?: string) {
      writeAheadIn(id)
      if (split) router.setParams({ open: id, openFocus: focus })
      else toScreen(id, { focus })
    },
    /** A channel that one doesn't follow yet. */
    preview(handle: string) {
      haptics.select()
      if (split && canPreview) change(now => openPreview(now, handle))
      else router.push({ pathname: '/c/[handle]', params: { handle } })
    },
  })
  return { split, alone, pane, change, open }
}

type Props = {
  beside: ReturnType<typeof useBeside>
  slots: PaneSlots
  /** How wide the list may get beside a chat. */
  widest?: number
  /** Stands beside the list while nothing is open. */
  invites: Parameters<typeof EmptyState>[0]
  onSubscribed?: (conversationId: string) => void
  children: ReactNode
}

/** A tab with a list, and in a wide window what was chosen in it. */
export function SplitTab({ beside, slots, widest, invites, onSubscribed, children }: Props) {
  const { split, alone, pane, change, open } = beside
  const listWidth = useSplitListWidth(widest)
  return (
    <BlurSurface>
      <div className={`${css.tab} ${split ? css.split : alone ? css.alone : ''}`}>
        <Backdrop />
        <div className={css.list} style={split ? { width: listWidth } : undefined}>
          {children}
        </div>
        {(split || alone) && (
          <RightPane
            pane={pane}
            change={change}
            slots={slots}
            invites={invites}
            onOpen={open.any}
            onOpenTrack={open.track}
            onSubscribed={onSubscribed}
          />
        )}
      </div>
    </BlurSurface>
  )
}
