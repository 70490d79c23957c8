import { inForeground } from '@/lib/app-active'
import { accountScope } from '@/lib/messenger/account-scope'
import { laterOf } from '@/lib/messenger/message-order'
import type { ConversationView } from '@/lib/messenger/records/conversation'
import type { MessageView } from '@/lib/messenger/records/message'
import type { Person } from '@/lib/messenger/records/person'
import { keepSame } from '@/lib/messenger/same-fields'
import { later } from '@/lib/timers'
import type { Room } from './room'

const MEMBERS_MS = 400
/** Whoever wrote before them isn't asked for: few scroll there. */
const MOST_PEOPLE = 50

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

function showSeen(room: Room, conversation: ConversationView, peerLastSeenAt: string | null) {
  if (conversation.peerLastSeenAt === peerLastSeenAt) return
  room.set({ conversation: { ...conversation, peerLastSeenAt } })
  room.around.tellSeen(room.chatId, peerLastSeenAt)
}

/** Whoever writes is there, unless they don't want it known. The server would tell of it half a minute later. */
export function noteSeen(room: Room, { mine, createdAt }: MessageView) {
  const { conversation } = room.now()
  const seenAt = conversation?.peerLastSeenAt
  if (!mine && conversation?.kind === 'dm' && seenAt) showSeen(room, conversation, laterOf(seenAt, createdAt))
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

/** Whose names stand in this chat besides my own. A channel's posts have none. */
function peopleIn({ conversation, messages }: ReturnType<Room['now']>): string[] {
  if (conversation?.kind === 'channel') return []
  const writers = messages.flatMap(({ mine, imported, senderId }) => (mine || imported ? [] : senderId))
  const newestFirst = [conversation?.peerId, ...writers.toReversed()].filter(
    id => id !== undefined && id !== '',
  )
  return [...new Set(newestFirst as string[])].slice(0, MOST_PEOPLE)
}

/** Their names and pictures as they are now. */
function showPeople(room: Room, people: readonly Person[]) {
  const known = new Map(people.map(person => [person.id, person]))

  const asWriter = ({ mine, imported, senderId }: MessageView): Partial<MessageView> => {
    const writer = mine || imported ? undefined : known.get(senderId)
    if (!writer) return {}
    const { displayName, avatarColor, nameColor = null, avatarUrl } = writer
    const look = { senderColor: avatarColor, senderNameColor: nameColor, senderAvatarUrl: avatarUrl }
    return { senderName: displayName, ...look }
  }

  room.change(shown => {
    // What came just now has the new name already.
    const former = new Map(shown.toReversed().map(({ senderId, senderName }) => [senderId, senderName]))
    const asAuthor = ({ forwardedFrom, forwardedName }: MessageView): Partial<MessageView> => {
      const author = forwardedFrom && known.get(forwardedFrom)
      // Another name than theirs was given on purpose.
      const isTheirs = author && former.get(author.id) === forwardedName
      return isTheirs ? { forwardedName: author.displayName } : {}
    }
    const fresh = shown.map(message => ({ ...message, ...asWriter(message), ...asAuthor(message) }))
    return keepSame(shown, fresh)
  })
}

const looksLike = (chat: ConversationView, { displayName, avatarUrl, avatarColor, decoration }: Person) =>
  chat.title === displayName &&
  chat.avatarUrl === avatarUrl &&
  chat.avatarColor === avatarColor &&
  (chat.decoration ?? null) === (decoration ?? null)

/** What no live change tells: now and then, while somebody may see it. */
export async function refreshQuietly(room: Room) {
  const { api } = room.around
  const { conversation, missingFor } = room.now()
  if (!inForeground()) return
  try {
    if (!conversation || room.isSketch || missingFor === api || api.mode !== 'online')
      return await refreshConversation(room)
    const ids = peopleIn(room.now())
    if (!ids.length) return
    const stillMine = accountScope(api)
    const people = await api.getPeople(ids)
    const held = room.now().conversation
    if (!stillMine() || !held) return
    showPeople(room, people)
    if (held.kind !== 'dm' || !held.peerId || held.selfChat) return
    const peer = people.find(({ id }) => id === held.peerId)
    // Perhaps the account is gone.
    if (!peer || !looksLike(held, peer)) await refreshConversation(room)
    else if (peer.lastSeenAt !== undefined) showSeen(room, held, peer.lastSeenAt)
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
