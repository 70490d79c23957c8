import { accountScope } from '@/lib/messenger/account-scope'
import { laterOf } from '@/lib/messenger/order'
import type { ConversationView } from '@/lib/messenger/records/conversation'
import type { MessageView } from '@/lib/messenger/records/message'
import { later } from '@/lib/timers'
import { inForeground } from './presence'
import type { Room } from './room'

const MEMBERS_MS = 400

function sameField(a: unknown, b: unknown): boolean {
  if (!Array.isArray(a) || !Array.isArray(b)) return Object.is(a, b)
  return a.length === b.length && a.every((item, i) => Object.is(item, b[i]))
}

/** Keeps the held record where the answer says nothing new. */
export function holdConversation(room: Room, answer: ConversationView, myReadAt?: string | null) {
  const held = room.now().conversation
  const next: ConversationView = {
    ...answer,
    myReadAt: myReadAt ?? answer.myReadAt ?? held?.myReadAt ?? null,
    // Not every answer tells one's own chat from one whose other account is gone.
    selfChat: answer.selfChat ?? held?.selfChat,
  }
  room.isSketch = false
  const names = new Set([...Object.keys(next), ...Object.keys(held ?? {})]) as Set<keyof ConversationView>
  if (held && [...names].every(name => sameField(held[name], next[name]))) return
  room.set({ conversation: next })
}

/** Whoever writes is there, unless they don't want it known. The server would tell of it half a minute later. */
export function noteSeen(room: Room, { mine, createdAt }: MessageView) {
  const { conversation } = room.now()
  const seenAt = conversation?.peerLastSeenAt
  if (mine || conversation?.kind !== 'dm' || !seenAt) return
  const peerLastSeenAt = laterOf(seenAt, createdAt)
  if (peerLastSeenAt !== seenAt) room.set({ conversation: { ...conversation, peerLastSeenAt } })
}

/** Fails when the server can't be asked. */
export async function refreshConversation(room: Room) {
  const { api } = room.around
  const stillMine = accountScope(api)
  const answer = await api.getConversation(room.chatId)
  if (!answer || !stillMine()) return
  holdConversation(room, answer)
  room.set({ missingFor: null })
}

/** What no live change tells: now and then, while somebody may see it. */
export async function refreshQuietly(room: Room) {
  const { api } = room.around
  const { conversation, missingFor } = room.now()
  if (!inForeground()) return
  try {
    if (!conversation || room.isSketch || missingFor === api || api.mode !== 'online')
      return await refreshConversation(room)
    const { kind, peerId, selfChat } = conversation
    if (kind !== 'dm' || !peerId || selfChat) return
    const stillMine = accountScope(api)
    const person = await api.getPerson(peerId)
    const held = room.now().conversation
    const peerLastSeenAt = person?.lastSeenAt
    if (!stillMine() || held?.peerId !== peerId) return
    // Perhaps the account is gone.
    if (!person) return await refreshConversation(room)
    if (peerLastSeenAt === undefined) return
    if (held.peerLastSeenAt !== peerLastSeenAt) room.set({ conversation: { ...held, peerLastSeenAt } })
  } catch {
    // The next time may go better.
  }
}

/** Somebody joined or left: their count and rights may be others now. */
export function followMembers(room: Room): () => void {
  let stopWaiting = () => {}
  const stop = room.around.api.watchMembers(room.chatId, () => {
    stopWaiting()
    stopWaiting = later(MEMBERS_MS, () => void refreshConversation(room).catch(() => {}))
  })
  return () => {
    stopWaiting()
    stop()
  }
}
