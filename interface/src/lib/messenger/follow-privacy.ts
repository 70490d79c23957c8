import { later } from '@/lib/timers'
import type { MessengerApi } from './api'
import type { ChatPrivacy } from './areas/privacy'

const RETRY_MS = [2000, 5000, 15_000]

type Privacy = Pick<MessengerApi, 'chatPrivacy' | 'watchChatPrivacy'>

/**
 * Follows how a chat is protected. The watch tells only changes, so the first answer is worth asking for again: without
 * it a protected chat would stay open to copying.
 */
export function followPrivacy(api: Privacy, chatId: string, tell: (privacy: ChatPrivacy | null) => void) {
  let known = false
  let asked = 0
  let failures = 0
  let stopWaiting = () => {}

  function learn(privacy: ChatPrivacy | null) {
    known = true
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
      stopWatch()
    },
  }
}
