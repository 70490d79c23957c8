/*
 * Turns the rows of an exported chat into stored messages of one conversation, leaving out rows
 * whose key is already there. Batches and single photos both end in take, which checks the
 * conversation and the room before it writes, then saves and tells listeners once for the whole
 * call. Row keys are what makes a repeated import harmless: they are stored with each message and
 * read back from there.
 */
import type { ImportOrigin, ImportRow } from '@/lib/chat-import/records'
import type { ChatImportApi } from '@/lib/messenger/areas/chatImport'
import { forgetShown } from '@/lib/messenger/open-chats'
import type { Attachment } from '@/lib/messenger/records/message'
import { cutText } from '@/lib/text/cut'
import { pause } from '@/lib/timers'
import { keepMedia } from './core/kept-media'
import { ME } from './core/records'
import { hasRoomFor } from './core/saved-state'
import { type DemoServices, isoOf, letters } from './core/services'

const MOST_ROWS = 200
const BODY_MAX = 8000
const AUTHOR_MAX = 64
/** What a stored message has beside its row, in characters. */
const MESSAGE_SIZE = 300

export function chatImport(services: DemoServices): ChatImportApi {
  const { messages, conversationOf, timers } = services

  function target(conversationId: string, rows: number) {
    const conversation = conversationOf(conversationId)
    if (!conversation?.memberIds.includes(ME)) throw new Error('not_member')
    if (conversation.kind === 'channel') throw new Error('import_not_here')
    if (rows > MOST_ROWS) throw new Error('import_too_many')
    return conversation
  }

  // Messages that were written here have no import key, so they all fall under undefined.
  const keysIn = (conversationId: string) =>
    new Map(messages.of(conversationId).map(({ id, imported }) => [imported?.key, id]))

  /** Answers how many have come in. */
  function take(
    conversationId: string,
    source: ImportOrigin,
    rows: readonly ImportRow[],
    photo?: Attachment,
  ): number {
    const conversation = target(conversationId, rows.length)
    // What lives in memory alone would be gone after a reload, and counted as brought in.
    if (!hasRoomFor(JSON.stringify(rows).length + rows.length * MESSAGE_SIZE))
      throw new Error('import_no_room')
    const known = keysIn(conversationId)
    // Exports with times by the minute are to be read in their own order.
    const taken = new Set(messages.of(conversationId).map(({ createdAt }) => Date.parse(createdAt)))
    const now = Date.now()
    // In a group nobody can be told for certain from a name in the export, so others' rows get
    // null there.
    const peer = conversation.kind === 'dm' ? (services.peerOf(conversation) ?? null) : null
    let count = 0
    for (const { key, at, author, mine, body, replyKey } of rows) {
      const text = cutText(body.trim(), 0, BODY_MAX)
      // An empty text still counts when a photo comes with it.
      if (known.has(key) || !(text || photo)) continue
      let time = Math.min(Date.parse(at), now)
      // Three rows of 12:00 become 12:00:00.000, .001 and .002, so sorting by time keeps their
      // order.
      while (taken.has(time)) time += 1
      taken.add(time)
      const id = `imp-${now}-${letters(6)}`
      // Known at once, so a second row with this key is skipped and later rows can reply to this
      // one. A reply to a row further down finds nothing and gets null.
      known.set(key, id)
      count += 1
      messages.insert({
        id,
        conversationId,
        senderId: ME,
        createdAt: isoOf(time),
        body: text,
        read: true,
        replyToId: (replyKey && known.get(replyKey)) || null,
        imported: {
          source,
          author: cutText(author.trim(), 0, AUTHOR_MAX) || null,
          mine,
          key,
          as: mine ? ME : peer,
        },
        ...(photo && { attachment: photo, attachments: [photo] }),
      })
    }
    if (count) {
      services.persist()
      forgetShown(conversationId)
      services.imported.emit(conversationId)
    }
    return count
  }

  return {
    async importMessages(conversationId, source, rows) {
      const inserted = take(conversationId, source, rows)
      // Without a server to wait for, the page would do nothing else until the last batch.
      await pause(0)
      return { inserted, skipped: rows.length - inserted }
    },
    async importKnownKeys(conversationId, keys) {
      const known = keysIn(conversationId)
      return keys.filter(key => known.has(key))
    },
    async importPhoto(conversationId, source, row, { bytes, mime, width, height }) {
      // Checked before the bytes are stored, so a refused photo leaves nothing behind.
      target(conversationId, 1)
      if (keysIn(conversationId).has(row.key)) return false
      const url = URL.createObjectURL(new Blob([bytes], { type: mime }))
      const photo: Attachment = { kind: 'image', url, mime, width, height }
      await keepMedia({ attachment: photo })
      // The API may have ended while the photo was being stored.
      if (timers.ended()) throw new Error('aborted')
      services.takeOthers()
      // The keys are looked up again in there, as the same row may have come in during the wait;
      // then this is false.
      return take(conversationId, source, [row], photo) > 0
    },
  }
}
