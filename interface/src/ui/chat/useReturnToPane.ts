import { useEffect, useRef } from 'react'
import { useSplitChats } from '@/lib/layout'
import { router, useFocused } from '@/router/router'
import type { ChatViewProps } from './chat-props'

/** A chat screen gives way to the pane beside the list once the window has room for both. */
export function useReturnToPane({ id, topic, focus, share }: ChatViewProps) {
  const split = useSplitChats()
  const focused = useFocused()
  const before = useRef(split)
  useEffect(() => {
    const grown = split && !before.current
    before.current = split
    if (!grown || !focused || !id || share) return
    router.dismissTo({ pathname: '/(tabs)/chats', params: { open: id, openTopic: topic, openFocus: focus } })
  }, [split, focused, id, topic, focus, share])
}
