import type { MessengerApi } from '@/lib/messenger/api'
import type { PinnedMessage } from '@/lib/messenger/areas/pins'
import { readChatKey } from '@/lib/messenger/ids'
import { inOrderFor } from '@/lib/messenger/send-queue'
import { createFollowed, useFollowed } from './followed'

/** Of a chat or topic, by its key. */
const pins = createFollowed<{ message: PinnedMessage | null }>({
  async ask(api, key) {
    const { conversationId, topicId } = readChatKey(key)
    return { message: await api.pinnedMessage(conversationId, topicId) }
  },
  listen(api, key, changed) {
    const { conversationId, topicId } = readChatKey(key)
    return [api.watchPinned(conversationId, changed, topicId)]
  },
})

export function usePinned(key: string, enabled: boolean) {
  const { value, reload } = useFollowed(pins, key, enabled)
  return { pinned: value?.message ?? null, reload }
}

/** As far as somebody has it on the screen. */
export const pinnedNow = (key: string) => pins(key).state.get().value?.message ?? null

export const reloadPinned = (api: MessengerApi, key: string) => pins(key).reload(api)

/** Pins a message in place of another one, or none: then nothing is pinned. */
export function pin(api: MessengerApi, key: string, message: PinnedMessage | null) {
  const { conversationId, topicId } = readChatKey(key)
  const request = () => (message ? api.pinMessage(message.id) : api.unpinMessage(conversationId, topicId))
  // The last one asked for is to be the last one that the server hears of.
  return pins(key).change(api, {
    request: () => inOrderFor(`pin ${key}`, request),
    show: () => ({ message }),
  })
}
