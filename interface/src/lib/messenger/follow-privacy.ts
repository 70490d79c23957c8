import { later } from '@/lib/timers'
import type { MessengerApi } from './api'
import type { ChatPrivacy } from './areas/privacy'

const RETRY_MS = [2000, 5000, 15_000]

const followers = new Set<(chatId: string, change: Partial<ChatPrivacy>) => void>()

/** The server has agreed: whoever follows the chat needn't wait until it tells. */
export function privacyChanged(chatId: string, change: Partial<ChatPrivacy>) {
  for (const hear of followers) hear(chatId, change)
}

type Privacy = Pick<MessengerApi, 'chatPrivacy' | 'watchChatPrivacy'>

/**
 * Follows how a chat is protected. The watch tells only changes, so the first answer is worth asking for again: without
 * it a protected chat would stay open to copying.
 */
export function followPrivacy(api: Privacy, chatId: string, tell: (privacy: ChatPrivacy | null) => void) {
  let known = false
  let now: ChatPrivacy | null = null
  let asked = 0
  let failures = 0
  let stopWaiting = () => {}

  function learn(privacy: ChatPrivacy | null) {
    known = true
    now = privacy
    asked += 1
    stopWaiting()
    tell(privacy)
  }

  async function ask() {
    stopWaiting()
    const turn = ++asked
    try {
      const answer = await api.chatPrivacy(chatId)
      if (turn === asked) learn(answer)
    } catch {
      const wait = RETRY_MS[failures]
      if (turn !== asked || wait === undefined) return
      failures += 1
      stopWaiting = later(wait, ask)
    }
  }

  const hear = (id: string, change: Partial<ChatPrivacy>) => {
    if (id === chatId && now) learn({ ...now, ...change })
  }
  followers.add(hear)
  const stopWatch = api.watchChatPrivacy(chatId, learn)
  void ask()
  return {
    /** There may be an answer now. */
    again() {
      if (!known) void ask()
    },
    stop() {
      asked += 1
      stopWaiting()
      followers.delete(hear)
      stopWatch()
    },
  }
}
