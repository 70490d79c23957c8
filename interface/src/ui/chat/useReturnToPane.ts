import { useEffect, useRef } from 'react'
import { useSplitChats } from '@/lib/layout'
import type { Params } from '@/router/params'
import { router, stack, useFocused } from '@/router/router'
import { onceNothingIsBegunOver } from './begun-over'
import type { ChatPlace, ChatViewProps } from './chat-props'

/** The chat that last left the pane, until its screen is there. */
let movedOut: string | undefined

/** The window is too narrow for the pane beside the list: its chat goes on as a screen, and leaves the list's address. */
export function moveToScreen(id: string, place: ChatPlace, address: Params) {
  movedOut = id
  router.moveOut({ pathname: '/chat/[id]', params: { id, ...place } }, address)
}

/** The tab beneath, if it has room for chats. */
const tabBeneath = () =>
  stack.get().some(({ route }) => route === '(tabs)/browse') ? '/(tabs)/browse' : '/(tabs)/chats'

/**
 * A chat screen gives way to the pane once the window has room for both and nothing is begun over it. One that was
 * opened in a wide window stays.
 */
export function useReturnToPane({ id, topic, focus, share }: ChatViewProps) {
  const split = useSplitChats()
  const focused = useFocused()
  // While this screen loaded the window may have been dragged wide again.
  const before = useRef(split && movedOut !== id)
  const due = useRef(false)
  useEffect(() => {
    const grown = split && !before.current
    before.current = split
    movedOut = undefined
    due.current = split && (due.current || (grown && focused))
    if (!due.current || !focused || !id || share) return
    return onceNothingIsBegunOver(id, () =>
      router.dismissTo({
        pathname: tabBeneath(),
        params: { open: id, openTopic: topic, openFocus: focus },
      }),
    )
  }, [split, focused, id, topic, focus, share])
}
