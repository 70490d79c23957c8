/*
 * Decides which rows the menu of a message gets, from the rights in the conversation, what the
 * messenger can do and whether the chat is protected. A row that isn't allowed is left out by
 * spreading a falsy value, so its handler is missing rather than idle. The handlers take the
 * message as it is at the press, while rights and pin are those of the moment the rows were made.
 */
import { copyPressed } from '@/lib/clipboard'
import { postLink } from '@/lib/links/invite'
import { isClosedChannel } from '@/lib/messenger/closed-channel'
import { canDo } from '@/lib/messenger/not-ready'
import type { MessageView } from '@/lib/messenger/records/message'
import { may, mayPin } from '@/lib/messenger/rights'
import { shareLink } from '@/lib/share-sheet'
import { createStore } from '@/lib/store'
import { pinnedNow } from '@/providers/messenger/pins'
import type { ChatBody } from '@/ui/chat/chat-body'
import type { MessageActionOptions } from '@/ui/chat/menu-inputs'
import { perChat } from '@/ui/chat/parts'
import { replyTo } from '@/ui/chat/writing'
import { askRemovePhoto, removablePhoto } from './album-photo'
import { askDelete, commonRights } from './deletion'
import { startForward } from './forwarding'
import { pinKey, setPinned } from './pinning'
import { startSelection } from './selection'

/** The message of which a part is to be quoted. */
export const quotingIn = perChat(() => createStore<MessageView | null>(null))

/** What every message offers. */
export function ownRows(
  message: MessageView,
  body: ChatBody,
  heldPhoto: number | null,
): Partial<MessageActionOptions> {
  const { chat, invite } = body.text()
  const { conversation, canCompose, guarded } = body.now()
  const { forAll, forMe } = commonRights(body, [message])
  // Depends on the right to delete for all, hence after `commonRights`.
  const photo = removablePhoto(message, heldPhoto, forAll)
  const pinnedId = pinnedNow(pinKey(body, conversation))?.id
  const { kind, handle } = conversation ?? {}
  // Only a channel with a handle that isn't closed has a post link to share. The `!` holds because
  // `kind` came from the conversation.
  const isPublic = kind === 'channel' && handle && !isClosedChannel(conversation!)
  return {
    canCompose,
    canDelete: forAll || forMe,
    canEdit: kind === 'channel' && may(conversation, 'edit'),
    onReply: message => replyTo(body, message),
    onQuote: message => quotingIn(body).set(message),
    onEdit: message => body.set({ editing: message, reply: null, quote: null }),
    // Here `body` is the message's text and hides the chat of the same name.
    onCopy: ({ body }) => void copyPressed(body, chat.copied),
    pinnedId,
    ...(mayPin(conversation) &&
      canDo(body.api(), 'pinMessage') && {
        // The wish is fixed by the pin known when the rows were made: a row that offered to unpin
        // never pins, even if somebody else has unpinned meanwhile. `setPinned` then finds nothing
        // to do.
        onTogglePin: now => setPinned(body, now, pinnedId !== message.id),
      }),
    ...(canDo(body.api(), 'forwardMessage') && { onForward: message => startForward(body, [message]) }),
    ...(photo &&
      canDo(body.api(), 'removeMessagePhoto') && {
        onRemovePhoto: message => askRemovePhoto(body, message, photo),
      }),
    onDelete: message => askDelete(body, [message]),
    // What is selected could be carried out of a protected chat.
    ...(!guarded && { onSelect: message => startSelection(body, message) }),
    ...(isPublic && { onShareLink: ({ id }) => void shareLink(postLink(handle, id), invite.copied) }),
  }
}
