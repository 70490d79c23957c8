/*
 * Builds the parts of one open chat around a single room that they share, and gathers what the
 * drawing may call in `operations`. Each load of the history starts `listen`, whose news goes back
 * to the catch-up, the changes and the history. `watch` lasts while the chat is open, and `show`
 * only while it is in front.
 */
import { isDraft } from '@/lib/messenger/ids'
import { serverClock, serverNow } from '@/lib/server-time'
import { createCatchUp } from './catch-up'
import { createChanges } from './changes'
import { refreshConversation } from './conversation'
import { createHistory } from './history'
import { listen } from './live'
import { followMissingMedia } from './missing-media'
import { createOutbox } from './outbox'
import { readAnew } from './read-anew'
import { createReadMarks } from './read-marks'
import { createRetries } from './retries'
import { createReturns } from './returns'
import { type Around, createRoom } from './room'
import { createTextSending } from './sending'
import type { ChatOperations } from './session'
import { createTypingSignals } from './typing'
import { createUploads } from './uploads'

/** Everything of one open chat but its drawing. */
export function openChat(chatId: string, topic: string | null | undefined, around: Around) {
  const room = createRoom(chatId, topic, around)
  const reads = createReadMarks(room)
  const { hear, ...changes } = createChanges(room)
  const catchUp = createCatchUp(room, reads, hear)
  // `returns` is made further down because it needs `history.reload`. This callback may name it
  // only because it runs later; called during `createHistory` it would throw.
  const history = createHistory(room, reads, catchUp, missed =>
    listen(room, reads, {
      catchUp,
      hear,
      missed,
      resync: returns.resync,
      readAnew: () => void readAnew(room),
    }),
  )
  const returns = createReturns(catchUp, history.reload)

  const outbox = createOutbox(room)
  const sends = { ...createTextSending(room, outbox), ...createUploads(room, outbox) }
  const { stop: stopTyping, ...typing } = createTypingSignals(room)

  const retries = createRetries(room, outbox, sends.send)

  const operations: ChatOperations = {
    ...sends,
    ...retries,
    ...typing,
    ...changes,
    // Stands after `...changes` to replace its `remove`: a draft is given up through the retries,
    // not deleted as a sent message.
    remove: async id => (isDraft(id) ? retries.discard(id) : changes.remove(id)),
    topicFor: room.topicFor,
    refreshConversation: () => refreshConversation(room),
    reloadMessages: history.reload,
    loadOlder: history.loadOlder,
    loadNewer: history.loadNewer,
    letGoOldest: history.letGoOldest,
  }

  // An end that the corrected clock puts in the future hasn't come yet. With `endedAt` at 1000 and
  // the clock set back to 900, the history is loaded again; the 0 keeps the next correction from
  // doing so once more.
  function bringBackUnended() {
    if (room.endedAt <= serverNow()) return
    room.endedAt = 0
    history.reload()
  }

  function watch(): () => void {
    const stops = [
      room.open(),
      reads.watch(),
      returns.watch(),
      serverClock.subscribe(bringBackUnended),
      followMissingMedia(room),
      stopTyping,
    ]
    // In reverse, so that the room, opened first, is closed after all that works on it.
    return () => {
      for (const stop of stops.reverse()) stop()
    }
  }

  /** While the person has it in front: what comes under another screen stays unread. */
  function show(): () => void {
    // The room comes first, since `reads.show` settles what is owed only if the room is in front.
    // Leaving goes the other way round.
    const hide = room.show()
    const leave = reads.show()
    return () => {
      leave()
      hide()
    }
  }

  return { room, operations, watch, show, enter: history.enter }
}
