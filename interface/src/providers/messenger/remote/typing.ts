/*
 * Shows who is typing in a chat, by broadcasts that are stored nowhere. The first view of a chat
 * opens its channel, later ones share it, and sending uses the same channel, so nothing is sent
 * from a chat that no view watches. Each view keeps its own typists, with an alarm for each of
 * them.
 */
import type { BackendClient } from '@/lib/backend/client'
import type { TypingApi, TypingKind, Typist } from '@/lib/messenger/areas/typing'
import { stripBidi } from '@/lib/text/safety'
import { createAlarms } from '@/lib/timers'
import { shownName } from '@/providers/messenger/contact-names'
import type { Remote } from './core/remote'

/**
 * Someone not heard of for this long is taken off, in case the event that they stopped got lost.
 */
const SILENT_MS = 6000

/** `topic` is missing where the sender's app knows no topics. */
type TypingEvent = { userId: string; name: string; typing: boolean; kind?: TypingKind; topic?: string | null }

type Room = { channel: ReturnType<BackendClient['channel']>; ears: Set<(event: TypingEvent) => void> }

/** The client has one channel of a name: all views of a chat share it, and only the last one may leave it. */
const rooms = new WeakMap<BackendClient, Map<string, Room>>()

function roomsOf(db: BackendClient): Map<string, Room> {
  const open = rooms.get(db) ?? new Map()
  rooms.set(db, open)
  return open
}

function openRoom(db: BackendClient, conversationId: string): Room {
  const ears: Room['ears'] = new Set()
  // What this client sends doesn't come back to it. The person's other devices are still heard,
  // which is why views also compare the user id.
  const channel = db.channel(`kiv:typing:${conversationId}`, { config: { broadcast: { self: false } } })
  channel.on('broadcast', { event: 'typing' }, ({ payload }) => {
    for (const hear of ears) hear(payload as TypingEvent)
  })
  channel.subscribe()
  return { channel, ears }
}

export function typing({ db, me }: Remote) {
  const open = roomsOf(db)

  return {
    setTyping(conversationId, typing, kind = 'text', topic) {
      const channel = open.get(conversationId)?.channel
      // Before it has joined, the library would send a request for each of them.
      if (channel?.state !== 'joined') return
      // Only the first word of the name is sent: 'Bob Ray' goes out as 'Bob'.
      const [name = ''] = me.displayName.split(' ')
      const payload: TypingEvent = {
        userId: me.id,
        name,
        typing,
        kind,
        ...(topic !== undefined && { topic }),
      }
      void channel.send({ type: 'broadcast', event: 'typing', payload })
    },
    watchTyping(conversationId, listener, topicId) {
      const room = open.get(conversationId) ?? openRoom(db, conversationId)
      open.set(conversationId, room)
      const typists = new Map<string, Typist>()
      const alarms = createAlarms()
      const tell = () => listener([...typists.values()])
      // Tells the listener only if the person was listed, so a repeated stop causes no call.
      const leave = (userId: string) => {
        alarms.stop(userId)
        if (typists.delete(userId)) tell()
      }

      const hear = ({ userId, name, typing, kind = 'text', topic }: TypingEvent) => {
        if (userId === me.id) return
        // In a view of topic A, an event for topic B or for null is elsewhere. If the view or the
        // event names no topic, it counts as here. Who moves elsewhere is taken off at once.
        const elsewhere = topicId !== undefined && topic !== undefined && (topic || null) !== topicId
        if (!typing || elsewhere) return leave(userId)
        alarms.stop(userId)
        alarms.set(userId, SILENT_MS, () => leave(userId))
        // The name comes from another person's app, so it is made a string and loses its direction
        // marks first.
        typists.set(userId, { name: shownName(userId, stripBidi(String(name))), kind })
        tell()
      }
      room.ears.add(hear)

      return () => {
        // An alarm left running would call the listener after the view was closed.
        alarms.stopAll()
        room.ears.delete(hear)
        // The second check is for a call that comes twice: by then a newer room may be open under
        // the same id, and it must stay.
        if (room.ears.size || open.get(conversationId) !== room) return
        open.delete(conversationId)
        void db.removeChannel(room.channel)
      }
    },
  } satisfies TypingApi
}
