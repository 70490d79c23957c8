import { appActive } from '@/lib/app-active'
import { isDesktopApp } from '@/lib/desktop/desktop'
import { watchHere } from '@/lib/here'
import { accountScope } from '@/lib/messenger/account-scope'
import { chatDiag } from '@/lib/messenger/chat-diag'
import { holdRead } from '@/lib/messenger/read-holds'
import { mustSubscribe } from '@/lib/messenger/rights'
import { onNetworkBack } from '@/lib/net-wake'
import { readsBlocked, watchReadsGate } from '@/lib/reads-gate'
import { later, passedSince, pause } from '@/lib/timers'
import { canRead } from './presence'
import type { Room } from './room'

const GAP_MS = 2500
const TRIES = 3
const RETRY_MS = 800

export type ReadMarks = ReturnType<typeof createReadMarks>

/** Tells the server what the person has seen, and only that. */
export function createReadMarks(room: Room) {
  const { chatId, topic } = room
  /** Something is to be marked once the person is back. */
  let owed = false
  let entered: Promise<unknown> = Promise.resolve()
  let lastTry = 0
  let latest = 0
  let waiting: { send(seen: boolean): void; stop(): void } | null = null

  /** A group with topics is read topic by topic, and a channel not before one follows it. */
  function isOn() {
    const { conversation } = room.now()
    if (mustSubscribe(conversation)) return false
    if (topic !== undefined || room.around.focusId) return true
    if (!conversation || (conversation.topicsOn && !room.around.topicsAsOne)) return false
    return conversation.kind === 'dm' || !room.isSketch
  }

  /** `seen`: it was on the screen until now. The server marks all that it has by then, so later tries ask again. */
  async function mark(stillMine: () => boolean, seen: boolean) {
    const own = ++latest
    for (let tries = 1; own === latest && stillMine(); tries++) {
      const may = seen && tries === 1 ? !readsBlocked() : canRead()
      if (!may) {
        owed = true
        return
      }
      lastTry = Date.now()
      try {
        return await room.around.api.markRead(chatId)
      } catch {
        if (tries === TRIES) {
          owed = true
          return
        }
        await pause(RETRY_MS * tries)
      }
    }
  }

  function markSoon(stillMine: () => boolean) {
    if (waiting) return
    const release = holdRead(chatId)
    const send = (seen: boolean) => {
      waiting?.stop()
      waiting = null
      void mark(stillMine, seen).finally(release)
    }
    const wait = () => {
      const left = GAP_MS - passedSince(lastTry)
      if (left <= 0) send(false)
      else waiting = { send, stop: later(left, wait) }
    }
    wait()
  }

  /** `atEntry`: not before it is known how far the person had read, or that would be lost. */
  function due(atEntry = false) {
    if (!isOn()) return
    owed = !room.inFront || !canRead()
    if (owed) return
    room.around.markReadLocally(chatId)
    const stillMine = accountScope(room.around.api)
    if (!atEntry) markSoon(stillMine)
    else
      void entered.then(() => {
        if (isOn()) markSoon(stillMine)
      })
  }

  function settle() {
    if (!owed || !isOn() || !room.inFront || !canRead()) return
    chatDiag('read:owed-settled', chatId)
    due(true)
  }

  const leave = () => waiting?.send(true)

  return {
    isOn,
    due,
    /** While the chat is in front. */
    show(): () => void {
      settle()
      return leave
    },
    /** The history is being loaded, which marks what is owed. */
    enter(myReadAt: Promise<unknown> = Promise.resolve()) {
      owed = false
      entered = myReadAt
    },
    watch(): () => void {
      const turn = (here: boolean) => (here ? settle() : leave())
      const stops = [
        watchReadsGate(blocked => {
          if (!blocked) settle()
        }),
        onNetworkBack(settle),
        isDesktopApp() ? watchHere(turn) : appActive.subscribe(() => turn(appActive.get())),
        leave,
      ]
      return () => {
        for (const stop of stops) stop()
      }
    },
  }
}
