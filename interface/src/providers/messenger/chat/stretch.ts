import { addMessages, applyPage, isUnsent } from '@/lib/messenger/chat-merge'
import { olderToKeep } from '@/lib/messenger/message-list'
import { compareMessages, earlierOf, laterOf, wholeTimes } from '@/lib/messenger/message-order'
import type { MessageView } from '@/lib/messenger/records/message'
import { missingParents } from '@/lib/messenger/reply-parents'
import { takeDraft, unsentOf } from '@/lib/messenger/send-queue'
import { readKept } from './kept'
import type { Room } from './room'

// Whoever looks up an old message reads a stretch of the history that ends before the newest. What arrives meanwhile
// stays out, or it would seem to follow the old talk.

type Messages = readonly MessageView[]

/** A shorter page is the chat's first one. */
export const FULL_PAGE = 60
const BEGINNING = '1970-01-01T00:00:00Z'
const MOST = 2000
/** More than a reload or an import reads at once: what has gone from among those would count as deleted. */
const STAYING = 1000

/** The server has told all that there is between that time and the page's end. */
export function cover(room: Room, from: string, page: Messages) {
  const last = page.at(-1)?.createdAt
  if (last && laterOf(from, room.complete) === room.complete) room.complete = laterOf(room.complete, last)
}

/** What was shown when the page was asked for, and when that was. */
type Answer = { page: Messages; asked: Messages; askedAt: number }

/** The server's newest messages, with what was shown before them as far as they join on. */
export function showNewest(room: Room, { page, asked, askedAt }: Answer) {
  const { messages } = room.now()
  const anew = !olderToKeep(messages, page).length
  if (anew) {
    room.complete = page.at(-1)?.createdAt ?? BEGINNING
    room.changedUpTo = askedAt
  } else cover(room, page[0]!.createdAt, page)
  // Older pages that are on their way belong before what has gone.
  if (!messages.some(({ id }) => id === page[0]?.id)) room.stretch += 1
  room.below.clear()
  const known = new Set(messages.map(({ id }) => id))
  const unsent = unsentOf(room.key).filter(({ id }) => !known.has(id))
  const all = unsent.length ? [...messages, ...unsent] : messages
  room.set({
    messages: applyPage(all, page, { asked, findDraft: takeDraft }),
    hasNewer: false,
    arrivedBelow: 0,
    ...(anew && { hasOlder: page.length >= FULL_PAGE }),
  })
}

export function showOldStretch(room: Room, { page, asked, askedAt }: Answer) {
  const known = new Set([...asked, ...page].map(({ id }) => id))
  const { messages } = room.now()
  const arrived = messages.filter(message => !known.has(message.id) && !message.mine && !isUnsent(message))
  const shown = messages.filter(({ id }) => page.some(message => message.id === id))
  room.stretch += 1
  room.complete = page.at(-1)!.createdAt
  room.changedUpTo = askedAt
  room.below = new Set(arrived.map(({ id }) => id))
  room.set({
    messages: applyPage(shown, page, { asked }),
    hasOlder: true,
    hasNewer: true,
    arrivedBelow: arrived.length,
  })
}

/** Whether a message has its place in what is shown, and not further down. */
export function reaches(messages: Messages, hasNewer: boolean) {
  const last = messages.at(-1)
  return (message: MessageView) => !hasNewer || (last !== undefined && compareMessages(message, last) < 0)
}

/** Takes in the page that follows the stretch. */
export function readOn(room: Room, page: Messages, hasNewer: boolean) {
  room.complete = laterOf(room.complete, page.at(-1)?.createdAt ?? null)
  for (const { id } of page) room.below.delete(id)
  if (!hasNewer) room.below.clear()
  const messages = addMessages(room.now().messages, page)
  room.set({
    messages: hasNewer ? messages : [...messages, ...unsentOf(room.key)],
    hasNewer,
    arrivedBelow: room.below.size,
  })
}

export function arriveBelow(room: Room, { id }: MessageView) {
  room.below.add(id)
  room.set({ arrivedBelow: room.below.size })
}

/** Of what arrived below, these were deleted before anybody read on to them. */
export function goBelow(room: Room, deleted: readonly string[]) {
  for (const id of deleted) room.below.delete(id)
  room.set({ arrivedBelow: room.below.size })
}

/** Back to the newest messages, as far as they are known. */
export function leaveStretch(room: Room) {
  const { entry, messages, complete } = readKept(room.chatId, room.topic)
  room.seeded = messages.length > 0
  room.stretch += 1
  room.complete = complete
  room.changedUpTo = entry?.changedUpTo ?? null
  room.below.clear()
  room.set({ messages, loading: !room.seeded, hasOlder: true, hasNewer: false, arrivedBelow: 0 })
}

/**
 * Each message that arrives costs more the more there are. Those that go come back as any older page. Answers the ones
 * among them that others still reply to.
 */
export function letGoOldest(room: Room): Messages {
  const { messages, hasNewer, loadingOlder } = room.now()
  if (messages.length <= MOST || hasNewer || loadingOlder) return []
  // The next page ends before the time of the first one that stays.
  const staying = wholeTimes(messages, messages.length - STAYING, messages.length)
  const going = messages.slice(0, -staying.length)
  // The one that was jumped to last has to be there for the next jump: the same place isn't loaded twice.
  if (going.some(message => isUnsent(message) || message.id === room.around.focusId)) return []
  room.set({ messages: staying, hasOlder: true })
  const parents = new Set(missingParents(staying))
  const quoted = going.filter(({ id }) => parents.has(id))
  room.quotedFrom = earlierOf(room.quotedFrom, quoted[0]?.createdAt ?? null)
  return quoted
}
