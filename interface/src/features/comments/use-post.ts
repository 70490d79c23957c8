import { useMemo, useState } from 'react'
import type { MessageView } from '@/lib/messenger/records/message'
import { useMessenger } from '@/providers/messenger/context'
import { createFollowed, useFollowed } from '@/providers/messenger/followed'

/** By chat and id. */
const posts = createFollowed<MessageView>({
  async ask(api, key) {
    const [chatId = '', id = ''] = key.split(' ')
    const [post = null] = await api.messagesByIds(chatId, [id])
    return post
  },
  listen(api, key, changed) {
    const [chatId = '', id] = key.split(' ')
    const hear = (patch: { id: string }) => patch.id === id && changed()
    return [
      api.watchMessages(chatId, () => {}, hear, undefined, undefined, changed),
      // It goes with its channel.
      api.watchMembers(chatId, changed),
    ]
  },
  rests: true,
})

/** The post as it reads now. Whoever opens its comments hands it over; after a reload nobody does. */
export function usePost(id: string, chatId: string | undefined, given: MessageView | undefined) {
  const { placeholder } = useMessenger()
  const isAsked = chatId !== undefined && !placeholder
  const { value: found, loading, error } = useFollowed(posts, `${chatId} ${id}`, isAsked)
  // Posts of channels that one hasn't joined can't be asked for.
  const [wasFound, noteFound] = useState(false)
  if (found && !wasFound) noteFound(true)
  const post = useMemo(() => {
    if (!given || !found) return found ?? given
    const { body, attachment, attachments, mediaMissing, commentsOff, views = given.views } = found
    return { ...given, body, attachment, attachments, mediaMissing, commentsOff, views }
  }, [given, found])
  const gone = isAsked && !found && !loading && error === null && (wasFound || !given)
  return { post, gone }
}
