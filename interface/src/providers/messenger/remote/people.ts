/*
 * Reads and changes what one person knows of others: profiles, private notes and names, blocks and
 * reports. Rows become a `Person` in three steps that build on each other, from the brief form for
 * lists to the full profile. Most calls go through `answerOf`, which turns a failed request into a
 * rejection; reports and the support contact look at the answer themselves. Searches and reports
 * have a second form for older backends.
 */
import type { PeopleApi } from '@/lib/messenger/areas/people'
import type { Person } from '@/lib/messenger/records/person'
import { serverNowIso } from '@/lib/server-time'
import { cutText } from '@/lib/text/cut'
import { cleanContactName } from '@/providers/messenger/contact-names'
import { colorForId, validNameColor } from '@/theme/tokens'
import { answerOf, answerOfAny, where } from './core/answer'
import { rememberAuthor } from './core/authors'
import { avatarUrl } from './core/avatars'
import type { Row } from './core/live'
import { notAnId } from './core/refusals'
import type { Remote } from './core/remote'

const NOTE_LENGTH = 80
const DETAILS_LENGTH = 1000

export function people({ db, me }: Remote) {
  const briefOf = (row: Row): Person => ({
    id: row.id,
    velmoId: row.velmo_id,
    displayName: row.display_name,
    avatarColor: row.avatar_color || colorForId(row.id),
    avatarUrl: avatarUrl(db, row.avatar_path),
  })

  // `isBot` is set when the row says yes or no. If the column is missing the field is left out, so
  // "unknown" isn't taken for "no".
  const foundOf = (row: Row): Person => ({
    ...briefOf(row),
    decoration: row.decoration ?? null,
    bio: row.bio || undefined,
    lastSeenAt: row.last_seen_at ?? null,
    ...(typeof row.is_bot === 'boolean' && { isBot: row.is_bot }),
  })

  const profileOf = (row: Row): Person => ({
    ...foundOf(row),
    nameColor: validNameColor(row.name_color),
    links: row.links ?? [],
    badge: row.badge ?? null,
  })

  /** One's own word for somebody; an empty one removes it. */
  async function keepWord(table: string, column: string, userId: string, word: string) {
    // The pair of owner and person marks the row: the upsert writes under it, and the delete
    // matches it. Removing a word that isn't there is no error.
    const row = { owner_id: me.id, person_id: userId }
    const change = word
      ? db.from(table).upsert({ ...row, [column]: word, updated_at: serverNowIso() })
      : db.from(table).delete().match(row)
    await answerOf(change)
  }

  async function wordsOf(table: string, column: string): Promise<Record<string, string>> {
    // The query names no owner, so the database's row rules decide whose words come back.
    const rows: Row[] = await answerOf(db.from(table).select(`person_id, ${column}`))
    return Object.fromEntries(
      rows.map(row => [row.person_id, row[column]]).filter(([id, word]) => id && word),
    )
  }

  return {
    async getPerson(userId) {
      const asked = db.from('profiles').select('*').eq('id', userId).maybeSingle()
      // An id the database can't read as one gives null, like a person who doesn't exist. Other
      // failures still reject.
      const row: Row | null = await answerOf(asked).catch(where(notAnId, null))
      return row && profileOf(row)
    },
    async getPeople(userIds) {
      const rows: Row[] = await answerOf(db.from('profiles').select('*').in('id', userIds))
      // Whoever is loaded here is also remembered as an author, which `getPerson` doesn't do.
      for (const row of rows) rememberAuthor(row)
      return rows.map(profileOf)
    },
    async searchPeople(query, { onlyBots } = {}) {
      const asked = { p_query: query }
      // The forms are tried in order, so a backend that doesn't know `p_only_bots` gets the plain
      // search. That one can bring people too, and `isBot` tells them apart.
      const forms = onlyBots ? [{ ...asked, p_only_bots: true }, asked] : [asked]
      return (await answerOfAny(form => db.rpc('search_profiles', form), forms)).map(foundOf)
    },
    async hidePerson(userId) {
      await answerOf(db.rpc('hide_person', { p_other: userId }))
    },
    async blockPerson(userId) {
      // An upsert, so blocking somebody twice leaves one row and no error.
      await answerOf(db.from('blocks').upsert({ blocker_id: me.id, blocked_id: userId }))
    },
    listBlocked: async () => (await answerOf(db.rpc('blocked_people'))).map(briefOf),
    async unblockPerson(userId) {
      await answerOf(db.from('blocks').delete().match({ blocker_id: me.id, blocked_id: userId }))
    },
    personNotes: () => wordsOf('person_notes', 'note'),
    // Trimmed before it is cut, so spaces at the front take none of the 80 places. A note of
    // nothing but spaces ends up empty and removes the row.
    setPersonNote: (userId, note) =>
      keepWord('person_notes', 'note', userId, cutText(note.trim(), 0, NOTE_LENGTH)),
    contactNames: () => wordsOf('contact_names', 'name'),
    setContactName: (userId, name) => keepWord('contact_names', 'name', userId, cleanContactName(name)),
    // The error is not looked at: a failed call and a backend without a contact both give null.
    async supportContact() {
      const { data } = await db.rpc('support_contact')
      return data?.[0] ? briefOf(data[0]) : null
    },
    async reportPerson(userId, conversationId, reason, details, messageId = null) {
      const copy = cutText(details, 0, DETAILS_LENGTH)
      const { error } = await db.rpc('report_content', {
        p_conversation: conversationId,
        p_message: messageId,
        p_user: userId,
        p_reason: reason,
        p_details: copy,
      })
      // Any refusal leads to the second try, not just a missing function, because the table has
      // rules of its own.
      if (!error) return
      // An older backend takes reports as rows.
      const second = await db.from('reports').insert({
        reporter_id: me.id,
        reported_user_id: userId,
        message_id: messageId,
        reason,
        details: copy || `conversation:${conversationId}`,
      })
      // Throws the first error, since it holds the reason the function gave, such as
      // 'self_report'.
      if (second.error) throw error
    },
  } satisfies PeopleApi
}
