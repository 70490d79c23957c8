import type { MessengerApi } from '@/lib/messenger/api'
import type { BotInfo, ChatCommand } from '@/lib/messenger/areas/bots'
import { onNetworkBack } from '@/lib/net-wake'
import { createStore } from '@/lib/store'

const FRESH_MS = 300_000

type Known<T> = Map<string, { at: number; answer: Promise<T> }>

let askedOf: MessengerApi | null = null
const infos: Known<BotInfo | null> = new Map()
const commands: Known<ChatCommand[]> = new Map()

/** Rises when open chats have to ask anew. */
export const botsForgotten = createStore(0)

/** Whoever asks while an answer is on its way shares it. A failure is forgotten at once. */
function remembered<T>(known: Known<T>, api: MessengerApi, id: string, ask: () => Promise<T>, otherwise: T) {
  if (api !== askedOf) {
    askedOf = api
    infos.clear()
    commands.clear()
  }
  const last = known.get(id)
  if (last && Date.now() - last.at < FRESH_MS) return last.answer
  const answer = ask().catch(() => {
    if (known.get(id)?.answer === answer) known.delete(id)
    return otherwise
  })
  known.set(id, { at: Date.now(), answer })
  return answer
}

/** What a bot tells about itself; null also when it can't be asked. */
export const botInfoOf = (api: MessengerApi, botId: string) =>
  remembered(infos, api, botId, () => api.botInfo(botId), null)

/** The commands of all bots of a chat. In a group these are admins: one more may be a bot that somebody has added. */
export const botCommandsOf = (api: MessengerApi, conversationId: string, admins?: number) =>
  remembered(commands, api, `${conversationId} ${admins}`, () => api.botCommandsIn(conversationId), [])

/** After a bot was changed, or came into a chat. */
export function forgetBot(botId: string) {
  infos.delete(botId)
  commands.clear()
  botsForgotten.set(botsForgotten.get() + 1)
}

// Offline, the messenger answers that there are none.
onNetworkBack(() => {
  if (!askedOf) return
  infos.clear()
  commands.clear()
  botsForgotten.set(botsForgotten.get() + 1)
})
