/*
 * Reads, watches and sets the privacy of a chat, and reports the opening and closing of view-once
 * messages and screenshots. Reading depends on the shared flags.lifetimeColumns, which goes off
 * for good once the backend turns out not to know the columns. Watching combines live updates with
 * a fresh read through chatPrivacy after a gap. Settings throw when refused, whereas closing a
 * message and noting a screenshot swallow failures.
 */
import type { ChatPrivacy, PrivacyApi } from '@/lib/messenger/areas/privacy'
import { answerOf } from './core/answer'
import { flags } from './core/flags'
import { openLive, type Row } from './core/live'
import type { Refusal } from './core/refusals'
import type { Remote } from './core/remote'

const privacyOf = (row: Row): ChatPrivacy => ({
  autoDeleteSeconds: typeof row.auto_delete_seconds === 'number' ? row.auto_delete_seconds : null,
  protected: Boolean(row.protected),
})

/**
 * 42703 is the Postgres code for an undefined column, PGRST204 the one PostgREST gives for a
 * column missing from its schema cache. A message naming either column counts too.
 */
const columnsUnknown = ({ code, message }: Refusal) =>
  code === '42703' || code === 'PGRST204' || /auto_delete_seconds|protected/.test(message)

const whatever = (call: PromiseLike<unknown>) =>
  call.then(
    () => {},
    () => {},
  )

export function privacy({ db }: Remote) {
  async function chatPrivacy(conversationId: string): Promise<ChatPrivacy | null> {
    if (!flags.lifetimeColumns) return null
    const read = db.from('conversations').select('auto_delete_seconds, protected').eq('id', conversationId)
    try {
      const row = await answerOf(read.maybeSingle())
      // A chat that isn't found gives null as well, but leaves the flag alone.
      return row && privacyOf(row)
    } catch (error) {
      if (!columnsUnknown(error as Refusal)) throw error
      flags.lifetimeColumns = false
      return null
    }
  }

  return {
    chatPrivacy,
    watchChatPrivacy(conversationId, listener) {
      const hear = (row: Row) => {
        // Tests for the keys, not the values: an auto_delete_seconds of null is news, while a row
        // with neither column would wrongly read as everything switched off.
        if ('auto_delete_seconds' in row || 'protected' in row) listener(privacyOf(row))
      }
      // A chat that was protected meanwhile would stay open to copying.
      const missed = () =>
        void chatPrivacy(conversationId).then(
          now => now && listener(now),
          () => {},
        )
      const filter = `id=eq.${conversationId}`
      const wish = { event: 'UPDATE', table: 'conversations', filter, hear } as const
      return openLive(db, `privacy:${conversationId}`, [wish], { missed })
    },
    async setAutoDelete(conversationId, seconds) {
      // No lifetime is sent as 0.
      await answerOf(db.rpc('set_auto_delete', { p_conversation: conversationId, p_seconds: seconds ?? 0 }))
    },
    async setChatProtected(conversationId, on) {
      await answerOf(db.rpc('set_protected', { p_conversation: conversationId, p_on: on }))
    },
    async openViewOnce(messageId) {
      const until: unknown = await answerOf(db.rpc('open_view_once', { p_message: messageId }))
      // Text that is no date gives null, so callers don't get a time they can't parse.
      return typeof until === 'string' && !Number.isNaN(Date.parse(until)) ? until : null
    },
    async closeViewOnce(messageId) {
      await whatever(db.rpc('close_view_once', { p_message: messageId }))
    },
    async noteScreenshot(conversationId, viewOnce) {
      await whatever(db.rpc('note_screenshot', { p_conversation: conversationId, p_view_once: viewOnce }))
    },
  } satisfies PrivacyApi
}
