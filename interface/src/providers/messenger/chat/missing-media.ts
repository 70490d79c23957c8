import { appActive } from '@/lib/app-active'
import { accountScope } from '@/lib/messenger/account-scope'
import { fillMedia, isUnsent } from '@/lib/messenger/chat-merge'
import { later } from '@/lib/timers'
import { inForeground } from './presence'
import type { Room } from './room'

const WAITS_MS = [2000, 6000, 15_000, 30_000, 60_000]

/** Asks again for media that weren't stored yet when their messages came. */
export function followMissingMedia(room: Room): () => void {
  let missing = ''
  let tries = 0
  let stopWaiting = () => {}

  async function ask() {
    const { api } = room.around
    const stillMine = accountScope(api)
    if (!missing || !inForeground()) return
    const copies = await api.messagesByIds(room.chatId, missing.split(' ')).catch(() => [])
    if (stillMine()) room.change(shown => fillMedia(shown, copies))
  }

  function wait() {
    stopWaiting()
    const asked = missing
    const ms = WAITS_MS[tries]
    if (!missing || ms === undefined) return
    tries += 1
    stopWaiting = later(ms, async () => {
      await ask()
      if (asked === missing && room.isOpen()) wait()
    })
  }

  function look() {
    const ids = room
      .now()
      .messages.flatMap(message => (message.mediaMissing && !isUnsent(message) ? message.id : []))
    if (ids.join(' ') === missing) return
    missing = ids.join(' ')
    tries = 0
    wait()
  }

  look()
  const stops = [
    room.state.subscribe(look),
    appActive.subscribe(() => {
      if (appActive.get()) void ask()
    }),
    () => stopWaiting(),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}
