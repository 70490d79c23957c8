import { useMemo } from 'react'
import { onAccountLeft } from '@/lib/messenger/account-scope'
import type { ConversationView } from '@/lib/messenger/records/conversation'
import { createStore, useStore } from '@/lib/store'
import { useViewCounts, type ViewCounts } from '@/providers/messenger/view-counts'
import { useFocused } from '@/router/router'
import { useBody } from '@/ui/chat/chat-body'
import { chatPart } from '@/ui/chat/parts'

// How many have seen each post of a channel or an open group.

/** Also of chats that were closed: what is read of them may lack the newest views. */
const counted = createStore<ViewCounts>({})
onAccountLeft(() => counted.set({}))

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
  useViewCounts(counted, { counts: counts && focused, messages, inView })
  return null
}

export const part = chatPart({
  useBubble(row, body) {
    const showViews = body.use(({ conversation }) => isCounted(conversation))
    const { id, views: read } = row.message
    const seen = useStore(counted, counts => counts[id])
    // A count that only came with the first view would push the text aside.
    const none = body.api().mode === 'online' ? 0 : undefined
    return { showViews, views: seen === undefined ? (read ?? none) : Math.max(seen, read ?? 0) }
  },
  Over: Counter,
})
