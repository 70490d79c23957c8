/*
 * Turns the live row events of one conversation into the callbacks of a chat. An insert becomes a
 * whole view, which takes lookups, so changes, reactions and hidings of the same message wait
 * until it has been handed over. An update is told at once as a patch, and a second patch follows
 * if its media had to be read anew. The maps that keep this order belong to one call of
 * `watchMessages`, and the function it returns closes all it opened.
 */
import type { MessagePatch, MessagesApi } from '@/lib/messenger/areas/messages'
import { validEffect } from '@/lib/messenger/effects'
import { parseReplyMarkup } from '@/lib/messenger/reply-markup'
import { createImportEar } from '@/providers/messenger/after-import'
import { flags } from '@/providers/messenger/remote/core/flags'
import { openLive, type Row } from '@/providers/messenger/remote/core/live'
import type { Remote } from '@/providers/messenger/remote/core/remote'
import { heardMedia, pageAttachments } from './attachments'
import { heardView } from './views'

const changeOf = (row: Row) => ({
  id: row.id as string,
  body: row.body ?? '',
  editedAt: row.edited_at ?? null,
  deleted: Boolean(row.deleted_at),
})

/** Only what the row has: an older backend's lacks columns, and a patch leaves the rest as it was. */
function patchOf(row: Row): MessagePatch {
  // Spreading `false` adds nothing, so a column the row lacks leaves no key in the patch, while
  // one that is there with null does overwrite.
  return {
    ...changeOf(row),
    ...('comments_count' in row && { commentsCount: row.comments_count }),
    ...('comments_off' in row && { commentsOff: row.comments_off }),
    ...('expires_at' in row && { expiresAt: row.expires_at }),
    ...('effect' in row && { effect: validEffect(row.effect) }),
    ...('reply_markup' in row && { replyMarkup: parseReplyMarkup(row.reply_markup) }),
  }
}

export function watching(remote: Remote): Pick<MessagesApi, 'watchMessages'> {
  const { db, me } = remote

  /** Nothing when it can't be read. */
  async function mediaOf(row: Row): Promise<Partial<MessagePatch> | undefined> {
    const message_attachments = await heardMedia(remote, row.id)
    // No attachment rows means there is nothing to tell, not that the message lost its media, so
    // no empty list is handed on.
    if (!message_attachments.length) return undefined
    const found = await pageAttachments(remote, [{ ...row, message_attachments }])
    const attachments = found.get(row.id) ?? []
    // Of three rows with two usable attachments the media count as missing; with three of three
    // the field is undefined.
    return { attachments, mediaMissing: attachments.length < message_attachments.length || undefined }
  }

  return {
    watchMessages(conversationId, onInsert, onUpdate, onReaction, onPeerRead, onResync, onJoined) {
      const filter = `conversation_id=eq.${conversationId}`
      // The media revision last begun for each message, set before the reading starts so that a
      // repeated event doesn't start it twice.
      const revisions = new Map<string, number>()
      /** The newest row of each message whose media are being read. */
      const reading = new Map<string, Row>()
      // Inserts whose views are still being looked up. Each promise settles only after `onInsert`
      // has run.
      const arriving = new Map<string, Promise<void>>()
      const ear = createImportEar(() => onResync?.('imported'))

      async function hearMessage(row: Row) {
        // Imported rows are not shown one by one: the ear is told, and its callback asks for a
        // resync instead.
        if (row.imported_from) {
          ear.hear()
          return
        }
        // Put into the map before anything is awaited, so that an event right behind the insert
        // already finds it.
        const arrival = heardView(remote, row).then(onInsert)
        arriving.set(row.id, arrival)
        await arrival
        arriving.delete(row.id)
      }

      /** A message deleted while its parts were still being read would otherwise show after all. */
      function onceThere(messageId: string, tell: () => void) {
        // With no arrival pending, `tell` runs at once and in the same turn, so events keep their
        // order.
        const arrival = arriving.get(messageId)
        if (arrival) void arrival.then(tell)
        else tell()
      }

      // The words of a change don't wait for its media: the first patch goes out before anything
      // is read.
      async function hearChange(row: Row) {
        const { id, media_rev: revision = 0 } = row
        onUpdate?.(patchOf(row))
        // A reading under way finishes with this row, or its late patch would bring back the older
        // words.
        if (reading.has(id)) reading.set(id, row)
        // An edit that leaves the revision at 3 ends here once 3 has been begun; so does a
        // deletion, whose media nobody needs.
        if (!revision || row.deleted_at || revisions.get(id) === revision) return
        revisions.set(id, revision)
        reading.set(id, row)
        const media = await mediaOf(row)
        // Changed once more meanwhile, it is read anew.
        if (revisions.get(id) !== revision) return
        // A run overtaken by a newer revision has returned above and left the entry to the newer
        // one.
        const newest = reading.get(id)!
        reading.delete(id)
        // A deletion heard during the reading has replaced the row in `reading`, so the media of a
        // deleted message are dropped here.
        if (media && !newest.deleted_at) onUpdate?.({ ...changeOf(newest), ...media })
      }

      const hearReaction = (row: Row, added: boolean) => {
        const { message_id, user_id, emoji, sticker = null } = row
        // A backend may tell no more than the key of a deleted row.
        if (!message_id || !user_id || !emoji) return
        const reaction = { messageId: message_id, emoji, sticker, userId: user_id, added }
        onceThere(message_id, () => onReaction?.(reaction))
      }

      const stops = [
        openLive(
          db,
          `messages:${conversationId}`,
          [
            { event: 'INSERT', table: 'messages', filter, hear: row => void hearMessage(row) },
            {
              event: 'UPDATE',
              table: 'messages',
              filter,
              // A patch for a message that isn't in the list yet would have nothing to change.
              hear: row => onceThere(row.id, () => void hearChange(row)),
            },
            { event: 'INSERT', table: 'message_reactions', filter, hear: row => hearReaction(row, true) },
            {
              event: 'DELETE',
              table: 'message_reactions',
              filter,
              // For a deleted row what is left of it comes as the second argument, the old row.
              hear: (_, old) => hearReaction(old, false),
            },
            {
              event: 'UPDATE',
              table: 'conversation_members',
              filter,
              hear({ user_id, last_read_at }) {
                // The same table tells of one's own reading too, which says nothing about the
                // peer.
                if (user_id !== me.id && last_read_at) onPeerRead?.(last_read_at)
              },
            },
          ],
          { joined: onJoined, missed: () => onResync?.() },
        ),
        ear.stop,
      ]
      if (flags.hideMessages) {
        // These events are filtered by user, not by conversation, hence the check. A hidden
        // message is told as a deleted one.
        const hear = ({ message_id, conversation_id }: Row) => {
          if (message_id && conversation_id === conversationId)
            onceThere(message_id, () =>
              onUpdate?.({ id: message_id, body: '', editedAt: null, deleted: true }),
            )
        }
        const table = 'message_hidden'
        // Reads all hidden rows of the conversation again, not just the new ones; telling one
        // twice gives the same patch.
        const missed = async () => {
          const { data } = await db.from(table).select().eq('conversation_id', conversationId)
          data?.forEach(hear)
        }
        stops.push(
          openLive(
            db,
            `hidden:${conversationId}`,
            [{ event: 'INSERT', table, filter: `user_id=eq.${me.id}`, hear }],
            { missed },
          ),
        )
      }
      return () => {
        for (const stop of stops) stop()
      }
    },
  }
}
