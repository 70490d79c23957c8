import { useEffect, useRef } from 'react'
import type { MessageView } from '@/lib/messenger/records/message'
import { useBody } from '@/ui/chat/chat-body'
import { chatPart } from '@/ui/chat/parts'
import { chatLikes } from './chat-likes'

const NONE: readonly MessageView[] = []

/** A heart given in a channel shows in the feed beside it. */
function Likes() {
  const posts = useBody().use(({ conversation, session }) =>
    conversation?.kind === 'channel' ? session.messages : NONE,
  )
  const before = useRef(posts)
  useEffect(() => {
    // What a chat opens with may be older than the feed: only changes count.
    const known = new Map(before.current.map(({ id, reactions }) => [id, reactions]))
    before.current = posts
    const changed = posts.filter(({ id, reactions }) => known.has(id) && known.get(id) !== reactions)
    if (changed.length) chatLikes.set(changed.map(({ id, reactions = [] }) => ({ id, reactions })))
  }, [posts])
  return null
}

export const part = chatPart({ Over: Likes })
