import { useEffect, useEffectEvent, useRef, useState } from 'react'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import { useFocused } from '@/router/router'
import { moveToScreen } from '@/ui/chat/useReturnToPane'
import { closeChat, emptyPane } from './pane'

type List = { items: readonly ConversationRow[]; loading: boolean }

/** What stands beside the list. It goes with its chat, and to a screen of its own when the window gets too narrow. */
export function usePane({ items, loading }: List, split: boolean) {
  const [pane, change] = useState(emptyPane)
  const focused = useFocused()
  const { chat, place } = pane

  if (chat && !loading && !items.some(({ id }) => id === chat.id)) change(closeChat)

  const moveOut = useEffectEvent(() => {
    if (!chat) return
    change(closeChat)
    if (focused) moveToScreen(chat.id, place)
  })
  const before = useRef(split)
  useEffect(() => {
    const shrunk = before.current && !split
    before.current = split
    if (shrunk) moveOut()
  }, [split])

  return { pane, change }
}
