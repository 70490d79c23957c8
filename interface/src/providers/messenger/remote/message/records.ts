/*
 * Builds the view of a message from its database row, the records embedded in it and the
 * attachments prepared for it. `toMessageView` is where everything meets: the helpers settle the
 * author, the bot and the reactions, and fields an older backend doesn't send fall back to null or
 * undefined. Imported messages need the most care, since whoever sent the row need not be whoever
 * wrote the words.
 */
import { importedView } from '@/lib/media-kinds/imported'
import { validEffect } from '@/lib/messenger/effects'
import type { Attachment, MessageView, Reaction } from '@/lib/messenger/records/message'
import { parseReplyMarkup } from '@/lib/messenger/reply-markup'
import { avatarUrl } from '@/providers/messenger/remote/core/avatars'
import { knownBotHandle, rememberBotHandle } from '@/providers/messenger/remote/core/bot-handles'
import type { Row } from '@/providers/messenger/remote/core/live'
import type { Remote } from '@/providers/messenger/remote/core/remote'
import { colorForId, validNameColor } from '@/theme/tokens'

/** An embedded record may come as a list of one. */
export const only = (embedded: Row | Row[] | null | undefined): Row | undefined =>
  (Array.isArray(embedded) ? embedded[0] : embedded) ?? undefined

/**
 * For these types `toMessageView` expects at least one attachment, and `heardView` looks the
 * attachments up.
 */
export const isMedia = (row: Row) => ['image', 'audio', 'video', 'file'].includes(row.message_type)

/** Where the backend doesn't count them: in the order of each one's first row. */
function groupReactions(rows: Row[] | null | undefined, myId: string): Reaction[] | undefined {
  // A sticker is its own key, so two stickers with the same emoji stay apart. Rows of 👍 by me, 👍
  // by another and ❤️ by another give 👍 with count 2 and `mine` true, then ❤️ with count 1.
  const groups = new Map<string, Reaction>()
  for (const { emoji, sticker = null, user_id } of rows ?? []) {
    const key = sticker ?? emoji
    const group = groups.get(key) ?? { emoji, sticker, count: 0, mine: false }
    groups.set(key, { ...group, count: group.count + 1, mine: group.mine || user_id === myId })
  }
  // A Map keeps the order in which its keys were first set, and setting one again doesn't move it.
  return groups.size ? [...groups.values()] : undefined
}

function botOf({ via_bot, via }: Row): string | undefined {
  if (!via_bot) return undefined
  // A handle that comes with the row wins and is remembered, so a later row that names only the
  // bot's id can still show it.
  const handle = only(via)?.velmo_id ?? knownBotHandle(via_bot)
  if (handle) rememberBotHandle(via_bot, handle)
  return handle
}

function authorOf({ db, me }: Remote, mine: boolean, profile: Row | undefined) {
  // One's own name and colours come from the session, so one's own rows need no profile.
  return mine
    ? { senderName: me.displayName, senderColor: me.avatarColor, senderNameColor: me.nameColor ?? null }
    : {
        senderName: profile?.display_name,
        senderColor: profile?.avatar_color,
        senderNameColor: validNameColor(profile?.name_color),
        senderAvatarUrl: avatarUrl(db, profile?.avatar_path),
      }
}

/** A stored message as the chat's views draw it, with the links of its media. */
export function toMessageView(remote: Remote, row: Row, attachments?: Attachment[]): MessageView {
  // Whether the row was sent from this account. `mine` can differ for an import, where it tells
  // whose words they are; only a message sent here and not imported gets a status.
  const sentByMe = row.sender_id === remote.me.id
  const imported = importedView(row as Parameters<typeof importedView>[0], remote.me.id)
  const mine = imported?.mine ?? sentByMe
  const forwarded = only(row.forwarded)
  // One embedded record counts as 1, a list of three as 3, none as 0. The view asks for at least
  // one, so a photo without any rows is missing its media just like one with two attachments for
  // three rows.
  const files = [row.message_attachments ?? []].flat().length
  // Order matters here: the author's fields of an import come last, because they have to replace
  // those that `authorOf` put in.
  return {
    id: row.id,
    body: row.body,
    senderId: row.sender_id ?? '',
    ...authorOf(remote, mine, only(row.profiles)),
    effect: validEffect(row.effect),
    createdAt: row.created_at,
    commentsCount: row.comments_count,
    commentsOff: row.comments_off,
    views: only(row.message_stats)?.views,
    mine,
    status: sentByMe && !imported ? 'sent' : undefined,
    system: row.message_type === 'system',
    sticker: row.message_type === 'sticker',
    stickerEmoji: row.sticker_emoji,
    stickerSound: row.sticker_sound,
    replyToId: row.reply_to ?? null,
    replyQuote: row.reply_quote ?? null,
    topicId: row.topic_id ?? null,
    editedAt: row.edited_at ?? null,
    forwardedFrom: row.forwarded_from ?? null,
    forwardedName: row.forwarded_name ?? forwarded?.display_name,
    forwardedNameColor: validNameColor(forwarded?.name_color),
    forwardComment: row.forward_comment || undefined,
    stickers: row.stickers?.length ? row.stickers : undefined,
    suggestedName: row.suggested_name,
    replyMarkup: parseReplyMarkup(row.reply_markup) ?? undefined,
    viaBot: botOf(row),
    expiresAt: row.expires_at ?? null,
    viewOnce: row.view_once === true || undefined,
    attachment: attachments?.[0],
    attachments,
    mediaMissing:
      (isMedia(row) && (attachments?.length ?? 0) < Math.max(1, files) && !row.deleted_at) || undefined,
    reactions: row.reaction_counts ?? groupReactions(row.message_reactions, remote.me.id),
    ...(imported && { imported: imported.mark }),
    // Whoever did the import sent the row, and wrote only their own.
    ...(imported &&
      !mine &&
      (imported.mark.as === null || imported.mark.as !== row.sender_id) && {
        senderName: imported.mark.author ?? undefined,
        senderColor: colorForId(`imp:${imported.mark.author ?? ''}`),
        senderNameColor: null,
        senderAvatarUrl: undefined,
      }),
  }
}
