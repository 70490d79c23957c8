/*
 * Turns stored messages into the views that screens show, from the standpoint of one profile. A
 * plain view is built first: authors are looked up, missing fields get their defaults, and polls,
 * reactions and attachments are converted. Where the message carries an import mark, a second step
 * then lays the original author over that view.
 */
import { importedView } from '@/lib/media-kinds/imported'
import type { MessageView, Poll, Reaction } from '@/lib/messenger/records/message'
import type { Profile } from '@/lib/messenger/records/person'
import { colorForId } from '@/theme/tokens'
import { withLiveAddresses } from './kept-media'
import { type DemoPerson, type DemoPoll, ME, type StoredMessage } from './records'

/**
 * Gives away the right answer of a quiz only once it is closed, voted in, or written by `ME`.
 * Until then `correct` is null, as it is for a plain poll.
 */
export function pollViewOf(messageId: string, poll: DemoPoll, authorId: string): Poll {
  const open = poll.quiz && (poll.closed || poll.mine !== null || authorId === ME)
  return { ...poll, id: messageId, authorId, correct: open ? poll.correct : null }
}

const reactionOf = (key: string): Reaction => {
  // 'a|b' gives emoji 'a' with sticker 'b'; a bare 'a' has no second part, so its sticker is null.
  const [emoji = '', sticker = null] = key.split('|')
  return { emoji, sticker, count: 1, mine: true }
}

type Author = { name?: string; color?: string; nameColor: number | null }

/** Messages as screens get them, seen by the person of this profile. */
export function createMessageViews(profile: Profile, personOf: (id: string) => DemoPerson | undefined) {
  // An id that `personOf` doesn't know leaves name and colour undefined instead of failing.
  function authorOf(id: string): Author {
    if (id === ME)
      return { name: profile.displayName, color: profile.avatarColor, nameColor: profile.nameColor ?? null }
    const person = personOf(id)
    return { name: person?.displayName, color: person?.avatarColor, nameColor: person?.nameColor ?? null }
  }

  function plainViewOf(message: StoredMessage): MessageView {
    const { id, senderId, forwardedFrom = null, reactions, stickers } = message
    const mine = senderId === ME
    const attachment = message.attachment && withLiveAddresses(message.attachment)
    // One form fills in for the other below: a lone attachment also becomes a list of one, and a
    // list also gives its first item as the lone attachment.
    const attachments = message.attachments?.map(withLiveAddresses)
    const author = authorOf(senderId)
    // A name kept with the message wins over the one looked up here, but the name colour comes
    // from this lookup alone.
    const firstAuthor = forwardedFrom === null ? null : authorOf(forwardedFrom)
    return {
      id,
      body: message.body,
      senderId,
      senderName: author.name,
      senderColor: author.color,
      senderNameColor: author.nameColor,
      createdAt: message.createdAt,
      mine,
      status: mine ? (message.read ? 'read' : 'sent') : undefined,
      effect: message.effect ?? null,
      replyToId: message.replyToId ?? null,
      replyQuote: message.replyQuote ?? null,
      topicId: message.topicId ?? null,
      editedAt: message.editedAt ?? null,
      expiresAt: message.expiresAt ?? null,
      forwardedFrom,
      forwardedName: message.forwardedName ?? firstAuthor?.name,
      forwardedNameColor: firstAuthor?.nameColor ?? null,
      suggestedName: message.suggestedName ?? undefined,
      commentsOff: message.commentsOff,
      replyMarkup: message.replyMarkup,
      viaBot: message.viaBot,
      stickers: stickers?.length ? stickers : undefined,
      attachment: attachment ?? attachments?.[0],
      attachments: attachments ?? (attachment && [attachment]),
      sticker: message.sticker || undefined,
      stickerEmoji: message.stickerEmoji ?? undefined,
      stickerSound: message.stickerSound ?? undefined,
      system: message.system || undefined,
      viewOnce: message.viewOnce || undefined,
      viewOnceSeconds: message.viewOnceSeconds,
      poll: message.poll && pollViewOf(id, message.poll, senderId),
      reactions: reactions?.length ? reactions.map(reactionOf) : undefined,
    }
  }

  return (message: StoredMessage): MessageView => {
    const view = plainViewOf(message)
    const { imported } = message
    const from = importedView(
      {
        sender_id: message.senderId,
        imported_from: imported?.source,
        imported_author: imported?.author,
        imported_mine: imported?.mine,
        imported_as: imported?.as,
      },
      ME,
    )
    if (!from) return view
    const { mine, mark } = from
    // The colour is keyed by the imported author's name, because `senderId` only tells whose
    // message it is here. Imports without an author share the key 'imp:'.
    const theirs = {
      senderName: mark.author ?? undefined,
      senderColor: colorForId(`imp:${mark.author ?? ''}`),
      senderNameColor: null,
    }
    // Order matters: the later parts replace fields of the plain view. An imported message shows
    // no delivery status, even one's own, and spreading `false` adds nothing, so one's own keeps
    // the profile's name and colours.
    return { ...view, mine, status: undefined, imported: mark, ...(!mine && theirs) }
  }
}
