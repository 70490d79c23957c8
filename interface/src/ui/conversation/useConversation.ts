/*
 * Follows one conversation through a shared store, which asks the server and listens for member
 * changes, and falls back on the cached chat list entry until an answer comes.
 */
import { useMemo } from 'react'
import { readChat } from '@/lib/messenger/cache/chats'
import type { ConversationView } from '@/lib/messenger/records/conversation'
import { useMessenger } from '@/providers/messenger/context'
import { createFollowed, useFollowed } from '@/providers/messenger/followed'

const conversations = createFollowed<ConversationView>({
  ask: (api, id) => api.getConversation(id, { strict: true }),
  listen: (api, id, changed) => [api.watchMembers(id, changed)],
  rests: true,
})

/** A conversation as it is kept up to date; until the first answer as it was seen last. */
export function useConversation(id: string) {
  const api = useMessenger()
  const { value, loading, error, fresh, reload, learn } = useFollowed(
    conversations,
    id,
    id !== '' && !api.placeholder,
  )
  const kept = useMemo(() => (api.placeholder ? null : (readChat(id)?.conversation ?? null)), [api, id])
  // The cached copy serves only while loading or after an error. Once an answer without a value
  // has settled, or with an empty id, the conversation counts as missing.
  const unsure = id !== '' && (loading || error !== null)
  const conversation = value ?? (unsure ? kept : null)
  return { conversation, error, fresh, reload, learn, missing: !conversation && !unsure }
}
