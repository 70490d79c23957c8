import { useEffect } from 'react'
import type { Topic } from '@/lib/messenger/areas/topics'
import { chatKey, readChatKey } from '@/lib/messenger/ids'
import type { ConversationView } from '@/lib/messenger/records/conversation'
import { isClosedFor } from '@/lib/messenger/rights'
import { useTopics } from '@/providers/messenger/topics'
import { useFocused } from '@/router/router'
import type { ChatBody } from '@/ui/chat/chat-body'
import { keepInPlace } from '@/ui/chat/move-kept'

/** The `chatKey` under which one finds, and can send, what was begun under this one. `topics`: null while unknown. */
export function placeOfKept(key: string, group: ConversationView, topics: readonly Topic[] | null): string {
  if (!group.topicsOn) return group.id
  const { topicId } = readChatKey(key)
  const topic = topics?.find(({ id }) => id === topicId)
  const stays = topicId && (!topics || (topic && !isClosedFor(group, topic)))
  return stays ? key : chatKey(group.id, null)
}

/** What was begun goes along when a group gets topics or loses them, and when one is deleted or closed. */
export function useKeptInPlace(body: ChatBody) {
  const focused = useFocused()
  const group = body.use(({ conversation }) => (conversation?.kind === 'group' ? conversation : null))
  const { topics, fresh, error } = useTopics(body.id, group?.topicsOn === true)
  const known = fresh && !error ? topics : null
  // With the composer goes what is being answered or edited in it.
  const writes = body.use(({ canCompose, view }) => canCompose && view !== 'topics')
  // biome-ignore lint/correctness/useExhaustiveDependencies: what was in front may be so no more
  useEffect(() => {
    // A covered screen may know the group as it was, and the list of chats doesn't know whether it has topics.
    if (!focused || group?.topicsOn === undefined) return
    return keepInPlace(group.id, key => placeOfKept(key, group, known))
  }, [group, known, focused, writes])
}
