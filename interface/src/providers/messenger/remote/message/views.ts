/*
 * Turns message rows into views, whether they were read as a page or heard one at a time.
 * `messageViews` does the work for both, fetching polls and attachments for all rows together.
 * `heardView` first gathers what a live row lacks, then passes it on as a page of one. Authors met
 * on either way are remembered, which saves lookups for rows heard later.
 */
import type { MessageView } from '@/lib/messenger/records/message'
import { knownAuthor, rememberAuthor } from '@/providers/messenger/remote/core/authors'
import { knownBotHandle } from '@/providers/messenger/remote/core/bot-handles'
import type { Row } from '@/providers/messenger/remote/core/live'
import type { Remote } from '@/providers/messenger/remote/core/remote'
import { readPolls } from '@/providers/messenger/remote/polls'
import { heardMedia, pageAttachments } from './attachments'
import { isMedia, only, toMessageView } from './records'

const isPoll = ({ message_type }: Row) => message_type === 'poll'

/** Stored messages as the chat's views draw them, from their rows with all that these bring along; polls when asked. */
export async function messageViews(remote: Remote, rows: Row[], polls?: 'polls'): Promise<MessageView[]> {
  // Unless polls are asked for, no ids are collected and a poll's view gets `poll: null`.
  const pollIds = rows.flatMap(row => (polls && isPoll(row) ? row.id : []))
  const [states, attachments] = await Promise.all([
    readPolls(remote.db, pollIds),
    pageAttachments(remote, rows),
  ])
  return rows.map(row => {
    const profile = only(row.profiles)
    if (profile && row.sender_id) rememberAuthor({ ...profile, id: row.sender_id })
    const view = toMessageView(remote, row, attachments.get(row.id))
    return isPoll(row) ? { ...view, poll: states.get(row.id) ?? null } : view
  })
}

/** A row that was heard comes alone. What a read one brings along is looked up, or the two would differ. */
export async function heardView(remote: Remote, row: Row): Promise<MessageView> {
  const { db, me } = remote

  async function read(id: string): Promise<Row | undefined> {
    const { data } = await db.from('profiles').select('*').eq('id', id).maybeSingle()
    if (data) rememberAuthor(data)
    return data ?? undefined
  }
  // Asks the database only for people not met before.
  const personOf = (id: string | null) => (id ? (knownAuthor(id) ?? read(id)) : undefined)

  // Lookups run side by side, and those not needed give undefined. One's own profile is left out
  // because the view takes the sender's name from the session.
  const [profiles, forwarded, via, message_attachments] = await Promise.all([
    row.sender_id === me.id ? undefined : personOf(row.sender_id),
    personOf(row.forwarded_from),
    row.via_bot && !knownBotHandle(row.via_bot) ? read(row.via_bot) : undefined,
    isMedia(row) ? heardMedia(remote, row.id) : undefined,
  ])
  const [view] = await messageViews(
    remote,
    [{ ...row, profiles, forwarded, via, message_attachments }],
    'polls',
  )
  // One row in gives one view out, so it is there.
  return view!
}
