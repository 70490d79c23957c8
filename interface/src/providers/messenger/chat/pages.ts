/*
 * Loads the page before the oldest sent message or after the newest one and joins it to the list.
 * Both ways remember the account and `room.stretch` before asking and leave the page out if either
 * has changed since. A failed older page waits for the next call, while a failed newer one is
 * asked for again by itself.
 */
import { accountScope } from '@/lib/messenger/account-scope'
import { addMessages, isUnsent } from '@/lib/messenger/chat-merge'
import { later, passedSince } from '@/lib/timers'
import type { Room } from './room'
import { readOn } from './stretch'

/**
 * A page of 100 may have more after it; one of 99 is taken as the last.
 */
const FULL_PAGE = 100
const PAUSE_MS = 3000

/** Reads on from either end of the list. */
export function createPages(room: Room, reload: () => void) {
  const { chatId, topic } = room
  let olderFailedAt = 0
  let loadingNewer = false
  let stopWaiting = () => {}

  async function loadOlder(force = false) {
    const { loadingOlder, hasOlder, messages: asked } = room.now()
    // `force` skips only the pause after a failure, not a load under way or a list known to be
    // complete.
    if (loadingOlder || !hasOlder || (!force && passedSince(olderFailedAt) < PAUSE_MS)) return
    const oldest = asked.find(message => !isUnsent(message))
    // Not even the newest have come.
    if (!oldest) return force ? reload() : undefined
    const { api } = room.around
    const { stretch } = room
    const stillMine = accountScope(api)
    room.set({ loadingOlder: true })
    try {
      const page = await api.listMessages(chatId, { before: oldest.createdAt, topic })
      if (!stillMine()) return
      olderFailedAt = 0
      room.set({ olderFailed: false })
      if (room.stretch !== stretch) return
      // A page that adds nothing shows that the start is reached: 40 messages before and after set
      // `hasOlder` to false.
      const { length } = room.now().messages
      room.change(shown => addMessages(shown, page, { asked }))
      if (room.now().messages.length === length) room.set({ hasOlder: false })
    } catch (error) {
      if (!stillMine()) return
      console.warn('[chat] older page failed', chatId, oldest.createdAt, error)
      olderFailedAt = Date.now()
      room.set({ olderFailed: true })
    } finally {
      // Also reached by the early returns above, or `loadingOlder` would stay set and block each
      // later call.
      room.set({ loadingOlder: false })
    }
  }

  async function loadNewer() {
    const { hasNewer, messages: asked } = room.now()
    const newest = asked.at(-1)
    if (loadingNewer || !hasNewer || !newest) return
    const { api, leaveFocus } = room.around
    const { stretch } = room
    const isCurrent = accountScope(api)
    loadingNewer = true
    stopWaiting()
    const page = await api.listMessages(chatId, { after: newest.createdAt, topic }).catch(() => null)
    // Cleared before the checks, so that an answer left out doesn't block the next load.
    loadingNewer = false
    if (!isCurrent() || room.stretch !== stretch || !room.isOpen()) return
    if (!page) {
      stopWaiting = later(PAUSE_MS, loadNewer)
      return
    }
    readOn(room, page, page.length >= FULL_PAGE)
    if (!room.now().hasNewer) leaveFocus()
  }

  return {
    loadOlder,
    loadNewer,
    /** Another stretch is wanted: what failed in the last one counts no longer. */
    forget() {
      olderFailedAt = 0
      stopWaiting()
    },
  }
}
