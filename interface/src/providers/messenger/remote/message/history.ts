/*
 * Reads messages from the backend: pages of a chat, copies by id, changes since a time, and search
 * in one chat or across chats. Most queries start from `shown`, which leaves out deleted messages.
 * Selects that a backend may not know are tried through climbDown from the fullest down, and
 * messageViews turns the rows into what the chat shows. Pages are bounded by time alone, so
 * wholePage keeps messages of the same time together; otherwise the next page would skip some.
 */
import { inChunks } from '@/lib/chunks'
import { initialsOf } from '@/lib/media-kinds/people'
import {
  type HistoryQuery,
  type MessageHit,
  type MessagesApi,
  SEARCH_IN_CHAT_PAGE,
} from '@/lib/messenger/areas/messages'
import { answerOf, answerOfAny, where } from '@/providers/messenger/remote/core/answer'
import { avatarUrl } from '@/providers/messenger/remote/core/avatars'
import { climbDown } from '@/providers/messenger/remote/core/ladder'
import type { Row } from '@/providers/messenger/remote/core/live'
import { notAnId, type Refusal } from '@/providers/messenger/remote/core/refusals'
import type { Remote } from '@/providers/messenger/remote/core/remote'
import { colorForId } from '@/theme/tokens'
import { copyRungs, extras, historyRungs } from './columns'
import { only } from './records'
import { messageViews } from './views'

const NEWEST = 60
const FURTHER = 100
const BESIDE = 150
const COPIES_AT_ONCE = 50
const CHANGES_AT_ONCE = 200
const HITS = 40

type Answer = { data: Row[] | null; error: Refusal | null; status: number }

/** What would stand for any text becomes a single unknown character; null: nothing else is left. */
function patternOf(text: string): string | null {
  // `50%` becomes `50_` and is searched as `%50_%`, while `%%` becomes `__` and gives null.
  // Without this, a typed percent sign would match any text.
  const plain = text.trim().replace(/[%_\\*]/g, '_')
  return /[^_\s]/.test(plain) ? `%${plain}%` : null
}

export function history(remote: Remote) {
  const { db, me } = remote

  /** Those of a chat that aren't deleted, of one topic where one is asked for. */
  function shown(conversationId: string, select: string, topic?: string | null) {
    const rows = db
      .from('messages')
      .select(select)
      .eq('conversation_id', conversationId)
      .is('deleted_at', null)
    // Undefined means all topics, null only messages outside any topic, and an id just that topic.
    if (topic === undefined) return rows
    return topic === null ? rows.is('topic_id', null) : rows.eq('topic_id', topic)
  }

  type Rows = ReturnType<typeof shown>

  /**
   * Up to `limit` rows in their order, and all others of the last one's time: the next page starts beyond it. One row
   * too many tells whether there are any.
   */
  async function wholePage(rows: () => Rows, ascending: boolean, limit: number): Promise<Answer> {
    const sorted = () => rows().order('created_at', { ascending }).order('id', { ascending })
    const answer = (await sorted().limit(limit + 1)) as Answer
    const found = answer.data ?? []
    const time = found[limit - 1]?.created_at
    if (found.length <= limit) return answer
    // With a limit of 3 and times 1, 2, 3, 4, the fourth row is dropped. With 1, 2, 3, 3, 3 the
    // fourth shares the third's time, so all rows of time 3 are read again and five come back.
    if (found[limit]!.created_at !== time) return { ...answer, data: found.slice(0, limit) }
    const last = (await sorted().eq('created_at', time)) as Answer
    // A page without the rest of that time would leave a gap, so the error is returned instead.
    if (last.error) return last
    return { ...answer, data: [...found.filter(row => row.created_at !== time), ...(last.data ?? [])] }
  }

  // An unknown message or a failed read gives null, and listMessages then opens at the newest
  // page.
  async function timeOf(messageId: string): Promise<string | null> {
    const { data } = await db.from('messages').select('created_at').eq('id', messageId).maybeSingle()
    return data?.created_at ?? null
  }

  /** Oldest first. */
  async function readPage(
    conversationId: string,
    query: HistoryQuery,
    around: string | null,
    select: string,
  ) {
    const { after, before, topic, quiet = false } = query
    // A function, as wholePage may run the query twice and each run needs a builder without the
    // other's filters.
    const rows = () => shown(conversationId, select, topic).retry(!quiet)
    // Pages going back are read newest first, so that the limit keeps the nearest ones, and are
    // then turned round.
    const reversed = (answer: Answer) => ({ ...answer, data: answer.data?.toReversed() ?? null })
    if (after) return wholePage(() => rows().gt('created_at', after), true, FURTHER)
    if (before) return reversed(await wholePage(() => rows().lt('created_at', before), false, FURTHER))
    if (!around) return reversed(await wholePage(rows, false, NEWEST))
    // The `lte` puts the target itself on the older side and the `gt` keeps it off the newer one,
    // so no row comes twice.
    const [older, newer] = await Promise.all([
      wholePage(() => rows().lte('created_at', around), false, BESIDE),
      wholePage(() => rows().gt('created_at', around), true, BESIDE),
    ])
    // Half a page would hide a gap, so one failed side fails both, and its answer carries the
    // error on.
    if (older.error || newer.error) return older.error ? older : newer
    return { ...older, data: [...reversed(older).data!, ...newer.data!] }
  }

  function hitOf(row: Row, title: string, sender: string | undefined): MessageHit {
    const mine = row.sender_id === me.id
    return {
      id: row.id,
      conversationId: row.conversation_id,
      conversationTitle: title,
      initials: initialsOf(title),
      color: colorForId(row.conversation_id),
      avatarUrl: avatarUrl(db, row.conversation_avatar),
      kind: row.conversation_kind,
      body: row.body,
      createdAt: row.created_at,
      mine,
      authorName: mine ? undefined : sender?.split(' ')[0],
    }
  }

  return {
    async listMessages(conversationId, query = {}) {
      const { after, before, around: target } = query
      // `after` and `before` win over `around`, so the target's time is looked up only when
      // neither is given.
      const around = target && !after && !before ? await timeOf(target) : null
      const read = climbDown(
        historyRungs(),
        select => readPage(conversationId, query, around, select),
        extras,
      )
      const rows: Row[] = await answerOf(read).catch(where(notAnId, []))
      return messageViews(remote, rows, 'polls')
    },

    async messagesByIds(conversationId, ids) {
      // Duplicates and empty ids go first; 120 ids are then read in chunks of 50, 50 and 20.
      // Deleted messages are missing from the rows, which are read without a set order.
      const wanted = [...new Set(ids.filter(Boolean))]
      const rows: Row[] = []
      for (const chunk of inChunks(wanted, COPIES_AT_ONCE)) {
        const read = climbDown(
          copyRungs(),
          select => shown(conversationId, select).in('id', chunk).limit(chunk.length),
          extras,
        )
        rows.push(...((await answerOf(read)) as Row[]))
      }
      return messageViews(remote, rows)
    },

    async listChanges(conversationId, since, oldest) {
      const changed: Row[] = []
      // Pages go by id, so each read starts just beyond the last row of the one before. 450
      // changes take reads of 200, 200 and 50, and the short one ends the loop. Exactly 400 take a
      // third, empty read.
      for (let last = ''; ; last = changed.at(-1)!.id) {
        // Not built from `shown`, since deleted messages must be reported too.
        const rows = db
          .from('messages')
          .select('id, body, edited_at, deleted_at')
          .eq('conversation_id', conversationId)
          .gte('created_at', oldest)
          .or(`deleted_at.gt.${since},edited_at.gt.${since}`)
          .order('id')
          .limit(CHANGES_AT_ONCE)
        const found = await answerOf(last ? rows.gt('id', last) : rows)
        changed.push(...found)
        if (found.length < CHANGES_AT_ONCE) break
      }
      return changed.map(row => ({
        id: row.id,
        body: row.body ?? '',
        editedAt: row.edited_at,
        deleted: Boolean(row.deleted_at),
      }))
    },

    async firstMessageFrom(conversationId, time, topic) {
      const rows = shown(conversationId, 'id, created_at', topic).gte('created_at', time)
      const [first] = (await answerOf(rows.order('created_at').order('id').limit(1))) as Row[]
      return first ? { id: first.id, createdAt: first.created_at } : null
    },

    async searchInChat(conversationId, query, { topic, before } = {}) {
      const pattern = patternOf(query)
      if (!pattern) return []
      function rows() {
        // The body of a sticker is its id.
        const found = shown(conversationId, 'id, created_at', topic)
          .ilike('body', pattern!)
          .neq('message_type', 'sticker')
        return before ? found.lt('created_at', before) : found
      }
      // Newest first, and more than the page size when times coincide at its end.
      const found: Row[] = await answerOf(wholePage(rows, false, SEARCH_IN_CHAT_PAGE))
      return found.map(row => ({ id: row.id, createdAt: row.created_at }))
    },

    async searchMessages(query, range) {
      const words = query.trim()
      if (words.length < 2) return []
      const asked = { p_query: words, p_limit: HITS }
      const within = range && { ...asked, p_kinds: range.kinds, p_chats: range.conversationIds }
      const forms = within ? [within, asked] : [asked]
      // A failed call gives null and leads to the table search below; an empty list is an answer
      // and ends here.
      const hits = await answerOfAny(form => db.rpc('search_messages', form), forms).catch(() => null)
      if (Array.isArray(hits)) {
        return hits.map(row => hitOf(row, row.conversation_title ?? row.sender_name ?? '', row.sender_name))
      }
      const pattern = patternOf(words)
      if (!pattern) return []
      const select =
        'id, body, created_at, conversation_id, sender_id, profiles:sender_id(display_name), ' +
        'conversations!inner(title, kind, avatar_path)'
      const all = db.from('messages').select(select).neq('message_type', 'sticker')
      const rows = all.ilike('body', pattern).is('deleted_at', null)
      const newest = rows.order('created_at', { ascending: false }).order('id', { ascending: false })
      const found = (await answerOf(newest.limit(HITS))) as unknown as Row[]
      return found.map(row => {
        const { title, kind, avatar_path } = only(row.conversations) ?? {}
        const sender = only(row.profiles)?.display_name
        const chat = { conversation_avatar: avatar_path, conversation_kind: kind }
        return hitOf({ ...row, ...chat }, title ?? sender ?? '', sender)
      })
    },
  } satisfies Partial<MessagesApi>
}
