/*
 * Reads, watches and changes the conversations of one account through database functions, selects
 * and live channels. Reading a chat goes down a ladder of selects until the backend knows all the
 * columns, keeps the raw row in `answers` and makes a view of it. The member watcher compares
 * heard rows with that kept row, so a chat that hasn't been read yet leaves it only defaults to
 * compare with. Where a newer database function is missing, several methods turn to an older one
 * or give an empty answer.
 */
import type { ConversationsApi } from '@/lib/messenger/areas/conversations'
import { ownNews } from '@/lib/messenger/news'
import { forgetShown } from '@/lib/messenger/open-chats'
import type { ConversationView } from '@/lib/messenger/records/conversation'
import { asText } from '@/lib/messenger/untrusted'
import { deviceMark } from '@/lib/push/device-mark'
import { sameValue } from '@/lib/same-value'
import { contactName } from '@/providers/messenger/contact-names'
import { listRowOf, viewOf } from './conversation-records'
import { answerOf, where } from './core/answer'
import { knownAuthorName } from './core/authors'
import { avatarUrl } from './core/avatars'
import { flags } from './core/flags'
import { climbDown, type Extra, type Rung } from './core/ladder'
import { openLive, type Row, type RowWish } from './core/live'
import { missingFunction, notAnId, type Refusal, schemaError } from './core/refusals'
import type { Remote } from './core/remote'
import { type Change, changeCheck, goneMessage, quickPreviewOf } from './list-changes'

/**
 * Both arguments are glued to the end of a column list, so each is empty or begins with a comma.
 * The text has to end with "))", which the `membership` extra looks for.
 */
const members = (columns: string, profile: string) =>
  `conversation_members(user_id, role, last_read_at${columns}, profiles:user_id(id, velmo_id, display_name, avatar_color, last_seen_at${profile}))`
const own = 'id, kind, title, handle, updated_at'
const settings = `${own}, avatar_path, comments_off, is_public, adult, in_feed`
const everybody = members(', rights', ', avatar_path, decoration')

/**
 * The steps drop `is_bot`, then `description`, then settings, rights and decoration, and at last
 * the avatar paths. None of them has `needs` or `blames`, so no flag remembers a refused rung and
 * each read starts at the top again.
 */
const rungs: Rung[] = [
  `${settings}, description, ${members(', rights', ', avatar_path, decoration, is_bot')}`,
  `${settings}, description, ${everybody}`,
  `${settings}, ${everybody}`,
  `${own}, avatar_path, ${members('', ', avatar_path')}`,
  `${own}, ${members('', '')}`,
].map(select => ({ select }))

/**
 * A schema error alone doesn't tell which part is missing, so the message has to name the column
 * as well before its flag goes off.
 */
const column = (flag: Extra['flag'], columns: string, name: RegExp): Extra => ({
  flag,
  add: select => `${select}, ${columns}`,
  unknown: error => schemaError(error) && name.test(error!.message),
})

/** What a younger backend tells besides. */
const extras: Extra[] = [
  column('conversationDecor', 'decoration, language', /decoration|language/),
  column('suggestColumn', 'suggestions_on', /suggestions_on/),
  column('translateColumn', 'translate', /translate/),
  column('topicColumn', 'topics_on', /topics_on/),
  {
    // A large group has more members than an answer holds.
    flag: 'membership',
    // The lazy match ends at the first "))", which closes the profile and the member list
    // together: "id, conversation_members(user_id, profiles:user_id(id)), language" becomes "id,
    // membership, language".
    add: select => select.replace(/conversation_members\(.*?\)\)/, 'membership'),
    unknown: error => schemaError(error) && /membership/.test(error!.message),
  },
]

const events = ['INSERT', 'UPDATE', 'DELETE'] as const

/** Each message and each look into a chat changes its rows as well. */
const PASSING = ['updated_at', 'last_read_at']

/** Of most members an answer says nothing. */
const plainMember = { role: 'member', rights: null }

/** Whether a row says something else than the last answer did. */
const isNews = (row: Row, answer: Row = {}) =>
  Object.keys(row).some(
    name => name in answer && !PASSING.includes(name) && !sameValue(row[name], answer[name]),
  )

/**
 * The module is loaded only once a message has gone. A failed load rejects, so the caller has to
 * catch it.
 */
async function takeOut(chatId: string, messageId: string) {
  const { takeFromKept } = await import('@/providers/messenger/prefetch')
  takeFromKept(chatId, messageId)
}

/**
 * The maps below live as long as the object made here; another call for another account starts
 * with empty ones.
 */
export function conversations({ db, me }: Remote) {
  /** Rows as they were read last. */
  const answers = new Map<string, Row>()
  const isMine = ({ user_id }: Row) => user_id === me.id

  const call = (name: string, given: object = {}) => answerOf(db.rpc(name, given))

  // Awaiting lets a refusal reject the promise, while the function's own answer is dropped.
  async function change(name: string, given: object): Promise<void> {
    await call(name, given)
  }

  async function isMuted(conversationId: string): Promise<boolean> {
    const { data, error } = await db.rpc('my_member_flags', { p_conversation: conversationId })
    // The function may answer a list of rows or a single one, and `flat` brings both to the first
    // row: `[{ muted: true }]` and `{ muted: true }` give true. Null gives false, and so does any
    // failure but a missing function.
    if (!missingFunction(error)) return Boolean([data].flat()[0]?.muted)
    const mine = { conversation_id: conversationId, user_id: me.id }
    const older = await db.from('conversation_members').select('muted').match(mine).maybeSingle()
    return Boolean(older.data?.muted)
  }

  /** An older backend doesn't say who is a bot: what ends like one is asked. */
  async function isBot({ kind, peerId, peerKivId = '', peerIsBot }: ConversationView) {
    if (kind !== 'dm' || peerIsBot !== undefined || !/bot$/i.test(peerKivId)) return peerIsBot
    const { data } = await db.rpc('bot_info', { p_bot: peerId })
    // Never false: without data it stays open whether this is a bot.
    return data ? true : undefined
  }

  const ownChats = new Map<string, boolean>()

  /** Where nobody else is: one's own chat, or one whose other account is gone. Only the list tells them apart. */
  async function isOwnChat(id: string): Promise<boolean | undefined> {
    if (ownChats.has(id)) return ownChats.get(id)
    const rows: Row[] = await call('list_conversations').catch(() => [])
    const selfChat = rows.find(row => row.id === id)?.self_chat
    // Only a plain yes or no is kept. When the list failed, lacks this chat or doesn't say, the
    // next call asks again.
    if (typeof selfChat !== 'boolean') return undefined
    ownChats.set(id, selfChat)
    return selfChat
  }

  /** An older backend has chats open on no particular device. */
  async function tellScreen(name: 'chat_open' | 'chat_closed', conversationId: string) {
    const { error } = await db.rpc(name, { p_conversation: conversationId, p_device: deviceMark() })
    if (missingFunction(error)) await db.rpc(name, { p_conversation: conversationId })
  }

  return {
    async starMarks(userIds) {
      if (!userIds.length) return []
      const rows: Row[] = await call('star_marks', { p_ids: userIds }).catch(where(missingFunction, []))
      return rows.map(row => ({
        userId: row.user_id,
        litAt: row.lit_at ?? null,
        pioneer: row.pioneer ?? null,
      }))
    },
    async verifiedConversations() {
      const rows: unknown[] = await call('verified_conversations').catch(where(missingFunction, []))
      // A row may be a bare id or an object whose first value is the id, so "a" and `{ id: "a" }`
      // both give "a".
      return rows.map(row => String(typeof row === 'object' && row ? Object.values(row)[0] : row))
    },
    listConversations: async () => (await call('list_conversations')).map((row: Row) => listRowOf(db, row)),
    watchConversations(listener) {
      const readAt = new Map<string, unknown>()
      /** Reading moves the mark in my own row; whatever else is mine alone leaves the row as it was. */
      function hearMine({ conversation_id: id, last_read_at }: Row) {
        // With no mark known yet, reading can't be told from other changes, so the first row is
        // always news. After that a mark that moves from 10:00 to 10:05 stays quiet, and a further
        // row still at 10:05 is news again.
        if (!readAt.has(id) || readAt.get(id) === last_read_at) ownNews.emit(id)
        readAt.set(id, last_read_at)
      }
      const nameOf = (userId: string) => contactName(userId) ?? knownAuthorName(userId)
      // All that is heard passes here, whichever table or channel it came from. The listener comes
      // last and gets both what to check and a quick preview.
      const tell = (heard: Change) => {
        if (heard.table === 'conversation_members' && isMine(heard.row)) hearMine(heard.row)
        if (heard.row.imported_from && heard.event === 'INSERT') forgetShown(heard.row.conversation_id)
        const gone = goneMessage(heard)
        // Not awaited, so that loading the module doesn't hold up the listener; if it fails, the
        // listener is told all the same.
        if (gone) void takeOut(asText(heard.row.conversation_id), gone).catch(() => {})
        listener(changeCheck(heard, me.id), quickPreviewOf(heard, me.id, nameOf))
      }
      // `hear` gets rows but not the name of the event, so two tables with three events each make
      // six wishes, and each passes its own pair on to `tell`.
      const wishes = (['messages', 'conversation_members'] as const).flatMap(table =>
        events.map(
          (event): RowWish => ({
            event,
            table,
            hear: (row, old) => tell({ table, event, row: event === 'DELETE' ? old : row }),
          }),
        ),
      )
      const renamed: RowWish = {
        event: 'UPDATE',
        table: 'conversations',
        // Brought into the shape of the other tables' rows, with the chat under `conversation_id`
        // and a link in place of the path.
        hear: ({ id, avatar_path, ...row }) =>
          tell({
            table: 'conversations',
            event: 'UPDATE',
            row: { ...row, conversation_id: id, avatar_url: avatarUrl(db, avatar_path) },
          }),
      }
      const stops = [
        openLive(db, 'conversations', [...wishes, renamed], {
          // Which changes were lost isn't known, so the listener gets no change and `ownNews` gets
          // null in place of a chat's id.
          missed() {
            listener()
            ownNews.emit(null)
          },
        }),
      ]
      // On a channel of its own: a backend that can't hide messages refuses it.
      if (flags.hideMessages) {
        const table = 'message_hidden'
        const hear = (row: Row) => tell({ table, event: 'INSERT', row })
        const filter = `user_id=eq.${me.id}`
        // The flag is looked at once, when watching begins; if it goes off later, this channel
        // stays until the watcher stops.
        stops.push(
          openLive(db, 'list-hidden', [{ event: 'INSERT', table, filter, hear }], {
            missed: () => listener(),
          }),
        )
      }
      return () => {
        for (const stop of stops) stop()
      }
    },
    // The listener hears that something changed but not what, so it has to read the chat again.
    watchMembers(conversationId, listener) {
      const table = 'conversation_members'
      const filter = `conversation_id=eq.${conversationId}`
      const wishes: RowWish[] = [
        { event: 'INSERT', table, filter, hear: () => listener() },
        // Hosted backends can't filter deletions.
        { event: 'DELETE', table, hear: (_, old) => old.conversation_id === conversationId && listener() },
        {
          event: 'UPDATE',
          table,
          filter,
          hear(row) {
            const members: Row[] = answers.get(conversationId)?.conversation_members ?? []
            // Somebody the kept answer doesn't list is taken for a plain member: a row with role
            // "member", rights null and a new `last_read_at` stays quiet, while role "admin" is
            // news.
            if (isNews(row, members.find(({ user_id }) => user_id === row.user_id) ?? plainMember)) listener()
          },
        },
        {
          event: 'UPDATE',
          table: 'conversations',
          filter: `id=eq.${conversationId}`,
          // Only columns that the kept answer has are compared, so before the first read nothing
          // here counts as news.
          hear: row => isNews(row, answers.get(conversationId)) && listener(),
        },
      ]
      return openLive(db, `members:${conversationId}`, wishes, { missed: listener })
    },
    // Null means that there is no such row or, without `strict`, that reading failed. With
    // `strict`, failures are thrown except those that `notAnId` recognises. `quiet` turns off the
    // client's own retries.
    async getConversation(conversationId, { quiet = false, strict = false } = {}) {
      // Started before the row is read and awaited only for the view, so that both requests run
      // side by side.
      const muted = isMuted(conversationId)
      const read = (select: string) =>
        db.from('conversations').select(select).eq('id', conversationId).retry(!quiet).maybeSingle<Row>()
      try {
        const row = await answerOf(climbDown(rungs, read, extras))
        if (!row) return null
        // The `membership` column replaces the joined list; moving its members here gives the view
        // and `watchMembers` one shape to read.
        row.conversation_members ??= row.membership?.members
        row.frozen = row.membership?.frozen
        // Kept after the members are filled in, as `watchMembers` looks them up in this very row.
        answers.set(conversationId, row)
        const view = viewOf(db, me.id, row, await muted)
        if (view.kind === 'dm' && !view.peerId) return { ...view, selfChat: await isOwnChat(view.id) }
        if (view.kind === 'dm') return { ...view, peerIsBot: await isBot(view) }
        if (view.kind !== 'channel' || view.canManage || row.membership) return view
        // Plain members see a channel's admins alone.
        const { data: count } = await db.rpc('member_count', { p_conversation: conversationId })
        // If counting fails, the view keeps the number it already had.
        return typeof count === 'number' ? { ...view, membersCount: count } : view
      } catch (error) {
        if (strict && !notAnId(error as Refusal)) throw error
        return null
      }
    },
    // Answers the state that the backend reports, not the one that was asked for.
    setMuted: async (id, muted) => Boolean(await call('set_muted', { p_conversation: id, p_muted: muted })),
    archiveConversation: (id, archived) =>
      change('archive_conversation', { p_conversation: id, p_archived: archived }),
    pinConversation: (id, pinned) => change('pin_conversation', { p_conversation: id, p_pinned: pinned }),
    markUnread: id => change('mark_conversation_unread', { p_conversation: id }),
    async myReadAt(id) {
      // A failure isn't thrown: it looks the same as having no mark.
      const { data } = await db.rpc('my_read_at', { p_conversation: id })
      return data ?? null
    },
    // Arguments go by name, and this function's is `p_conversation_id`, unlike its neighbours'
    // `p_conversation`.
    markRead: id => change('mark_conversation_read', { p_conversation_id: id }),
    openDm: async userId => String(await call('open_dm', { p_other: userId })),
    savedChat: async () => String(await call('saved_chat')),
    chatOpen: id => tellScreen('chat_open', id),
    chatClosed: id => tellScreen('chat_closed', id),
    async createGroup(title, memberIds) {
      const given = { p_title: title, p_member_ids: memberIds }
      // Only a missing function leads on to the older one. After another failure the group might
      // exist already, and a second call could make it twice.
      const made = await call('create_group', given).catch(where(missingFunction, null))
      if (made) return { id: String(made.id), skipped: (made.skipped ?? []).map(String) }
      // The older function answers just an id, so nobody can be reported as skipped.
      return { id: String(await call('create_conversation', { ...given, p_kind: 'group' })), skipped: [] }
    },
    hideConversation: id => change('hide_conversation', { p_conversation: id }),
    deleteConversation: id => change('delete_conversation', { p_conversation: id }),
  } satisfies ConversationsApi
}
