import { useMemo } from 'react'
import type { ConversationView } from '@/lib/messenger/records/conversation'
import { createStore, useStore } from '@/lib/store'
import { useViewCounts, type ViewCounts } from '@/providers/messenger/view-counts'
import { useFocused } from '@/router/router'
import { useBody } from '@/ui/chat/chat-body'
import { chatPart, perChat } from '@/ui/chat/parts'

// How many have seen each post of a channel or an open group.

const countsIn = perChat(() => createStore<ViewCounts>({}))

const isCounted = (chat: ConversationView | null) =>
  chat?.kind === 'channel' || (chat?.kind === 'group' && chat.isPublic === true)

function Counter() {
  const body = useBody()
  const { counts, messages } = body.use(({ conversation, session }) => ({
    counts: isCounted(conversation),
    messages: session.messages,
  }))
  const rows = useStore(body.inView)
  const inView = useMemo(() => rows.flatMap(row => (row.kind === 'message' ? row.message : [])), [rows])
  const focused = useFocused()
  useViewCounts(countsIn(body), { counts: counts && focused, messages, inView })
  return null
}

export const part = chatPart({
  useBubble(row, body) {
    const showViews = body.use(({ conversation }) => isCounted(conversation))
    const counted = useStore(countsIn(body), counts => counts[row.id])
    // A count that only came with the first view would push the text aside.
    const none = body.api().mode === 'online' ? 0 : undefined
    return { showViews, views: counted ?? row.message.views ?? none }
  },
  Over: Counter,
})
