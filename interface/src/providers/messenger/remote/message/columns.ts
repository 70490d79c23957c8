import { flags } from '@/providers/messenger/remote/core/flags'
import type { Extra, Rung } from '@/providers/messenger/remote/core/ladder'
import type { Refusal } from '@/providers/messenger/remote/core/refusals'

const PLAIN_MEDIA = 'storage_path, mime_type, width, height, duration_ms'
const ALL_MEDIA = `${PLAIN_MEDIA}, file_name, poster_path, size_bytes`

const attachmentColumns = () => (flags.srvColumns ? ALL_MEDIA : PLAIN_MEDIA)

/** The backend doesn't know a column of such a name. */
export const names =
  (pattern: RegExp) =>
  (error: Refusal | null): boolean =>
    ['42703', 'PGRST204', 'PGRST200'].includes(error?.code ?? '') && pattern.test(error!.message)

export const withNameColors = (select: string) =>
  select
    .replaceAll(
      '(display_name, avatar_color, avatar_path)',
      '(display_name, avatar_color, avatar_path, name_color)',
    )
    .replace('forwarded:forwarded_from(display_name)', 'forwarded:forwarded_from(display_name, name_color)')

/** What a backend may lack as a whole: the last one's columns are looked for first. */
export const extras: readonly Extra[] = [
  {
    flag: 'botColumns',
    add: select => `${select}, reply_markup, via_bot, via:via_bot(velmo_id), forward_comment, stickers`,
    unknown: names(/reply_markup|via_bot|\bvia\b|forward_comment|stickers/),
  },
  {
    flag: 'importColumns',
    add: select => `${select}, imported_from, imported_author, imported_mine, imported_as`,
    unknown: names(/imported_/),
  },
  {
    flag: 'colorEffects',
    add: select => `${withNameColors(select)}, effect`,
    unknown: names(/name_color|effect/),
  },
  {
    // The reactions themselves may be more than an answer holds.
    flag: 'reactionCounts',
    add: select => select.replace(/message_reactions\([^)]*\)/, 'reaction_counts'),
    unknown: names(/reaction_counts/),
  },
]

const author = 'profiles:sender_id(display_name, avatar_color, avatar_path)'
const page = `id, body, sender_id, created_at, message_type, reply_to, edited_at, ${author}`
const forward = ', forwarded_from, forwarded_name, forwarded:forwarded_from(display_name)'
const comments = ', comments_count, comments_off'
const views = ', message_stats(views)'

const media = (columns: string, reactions = 'emoji, user_id') =>
  `, message_attachments(${columns}), message_reactions(${reactions})`

/** Each of these columns came later than those after it, so a backend that lacks one lacks all before it. */
const newest: [columns: string, ...blames: NonNullable<Rung['blames']>][] = [
  [', sticker_sound', 'stickerSound', /^42703|sticker_sound/],
  [', reply_quote', 'quoteColumn', /^42703|reply_quote/],
  [', expires_at, view_once', 'lifetimeColumns', /^42703|expires_at|view_once/],
  [', suggested_name', 'suggestColumn', /^42703|suggested/],
  [', topic_id', 'topicColumn', /^42703|topic/],
  ['', 'stickerReactions', /^42703|sticker/],
]

/** From the fullest select of a chat's history to one that any backend answers. */
export function historyRungs(): Rung[] {
  const placed = `${attachmentColumns()}, position`
  const rich = `${page}${media(placed, 'emoji, user_id, sticker')}${forward}${comments}${views}, sticker_emoji`
  const full = newest.map(([, flag, named], at): Rung => {
    const left = newest.slice(at)
    const columns = left.map(([text]) => text).reverse()
    return { select: rich + columns.join(''), needs: left.map(([, each]) => each), blames: [flag, named] }
  })
  const older = [forward + comments + views, forward + comments, forward, '']
  const withMedia = (columns: string, without?: Rung['without']) =>
    older.map((more): Rung => ({ select: `${page}${media(columns)}${more}`, without }))
  const rungs = [
    ...full,
    { select: `${page}${media(placed)}${forward}${comments}${views}, sticker_emoji` },
    ...withMedia(placed),
  ]
  // The last of them fails for nothing but the columns of the media themselves.
  rungs.push({ ...rungs.pop()!, blames: ['srvColumns', /./] })
  if (flags.srvColumns) rungs.push(...withMedia(`${PLAIN_MEDIA}, position`, 'srvColumns'))
  return [...rungs, ...withMedia(PLAIN_MEDIA), { select: page }]
}

/** For messages by their ids: quotes and late media need less. */
export function copyRungs(): Rung[] {
  const base = `id, body, sender_id, created_at, message_type, reply_to, ${author}`
  const placed = `${base}, message_attachments(${attachmentColumns()}, position)`
  return [
    {
      select: `${placed}${comments}, sticker_emoji, topic_id, view_once`,
      needs: ['lifetimeColumns', 'topicColumn', 'stickerReactions'],
    },
    { select: `${placed}, sticker_emoji`, needs: ['stickerReactions'] },
    { select: placed },
    { select: `${base}, message_attachments(${PLAIN_MEDIA})` },
    { select: base },
  ]
}

/** For the media of one message. */
export const attachmentRungs = (): Rung[] => [
  { select: `${attachmentColumns()}, position` },
  { select: attachmentColumns(), blames: ['srvColumns', /./] },
  { select: PLAIN_MEDIA, without: 'srvColumns' },
]
