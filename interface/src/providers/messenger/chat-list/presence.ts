import { isOnline } from '@/lib/media-kinds/people'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import { serverNow } from '@/lib/server-time'
import { type Clock, createAlarms } from '@/lib/timers'
import type { ShownList } from './shown-list'

/** The dot ends after 90 s, and whoever is still there says so every 45. */
const ASK_AFTER_MS = 80_000

/** Asks for the list shortly before somebody in it would seem to have left. */
export function keepPresence(list: ShownList, ask: () => void, later: Clock['later']): () => void {
  const alarms = createAlarms(later)
  /** By chat: whoever has left keeps their time, and would be asked for without end. */
  const asked = new Map<string, string>()

  const isDue = ({ id, kind, peerIsBot, peerLastSeenAt: seenAt }: ConversationRow) =>
    kind === 'dm' && !peerIsBot && seenAt && isOnline(seenAt) && asked.get(id) !== seenAt

  function wait() {
    alarms.stopAll()
    const ends = list.rows().flatMap(row => (isDue(row) ? Date.parse(row.peerLastSeenAt!) : []))
    if (ends.length) alarms.set('ask', Math.max(0, Math.min(...ends) + ASK_AFTER_MS - serverNow()), askNow)
  }

  function askNow() {
    for (const row of list.rows()) {
      const seenAt = row.peerLastSeenAt
      if (isDue(row) && Date.parse(seenAt!) + ASK_AFTER_MS <= serverNow()) asked.set(row.id, seenAt!)
    }
    ask()
    wait()
  }

  wait()
  const stop = list.items.subscribe(wait)
  return () => {
    stop()
    alarms.stopAll()
  }
}
