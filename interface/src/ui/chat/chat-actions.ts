/*
 * Builds the table of what a bubble can set off, for one chat. The callbacks take the message's id
 * first and, where they need the message, look it up at that moment, so one table serves every
 * row.
 */
import { haptics } from '@/lib/haptics'
import { isDraft } from '@/lib/messenger/ids'
import type { Store } from '@/lib/store'
import { openLink, openTag } from '@/router/open-link'
import { router } from '@/router/router'
import type { BubbleProps } from '@/ui/message/bubble-props'
import type { ChatBody } from './chat-body'
import { messageNow } from './message-now'
import { replyTo } from './writing'

/**
 * Keeps the names of the props that are functions: onReact stays, while conversationId becomes
 * never and drops out of the union.
 */
type CallbackName = {
  [Name in keyof BubbleProps]-?: NonNullable<BubbleProps[Name]> extends (...args: never) => unknown
    ? Name
    : never
}[keyof BubbleProps]

/**
 * Puts the id before the callback's own arguments: (url) becomes (messageId, url).
 */
type WithId<Callback> = Callback extends (...args: infer Args) => infer Answer
  ? (messageId: string, ...args: Args) => Answer
  : never

/**
 * What can be done with a message, by the name of the bubble's callback. Made once: each looks up the message and what
 * is allowed when it runs, and does nothing when the message has gone.
 */
export type ChatActions = { [Name in CallbackName]?: WithId<NonNullable<BubbleProps[Name]>> }

export function createActions(body: ChatBody, swiping: Store<boolean>) {
  function jump(id: string) {
    // A parent among the loaded rows is simply shown; otherwise the history has to be opened
    // around it.
    const row = body.now().rows.find(row => row.id === id)
    const parentId = messageNow(body, id)?.replyToId
    if (row?.kind !== 'message' || !parentId) return
    if (body.now().rows.some(row => row.id === parentId)) return body.showMessage(parentId)
    haptics.tap()
    // Only a view bound to a topic can find the parent elsewhere. A parent without a topic counts
    // as null, so it matches a topicId of null.
    const elsewhere =
      body.topicId !== undefined && row.parent && (row.parent.topicId ?? null) !== body.topicId
    if (elsewhere) body.move({ focus: parentId })
    else body.focusLocally(parentId)
  }

  return {
    onJump: jump,
    onLink: (_id, url) => openLink(url),
    onTag: (_id, tag) => openTag(tag),
    onSwipeHold: (_id, held) => swiping.set(held),
    onSwipeReply(id) {
      const message = messageNow(body, id)
      if (message) replyTo(body, message)
    },
    onReact(id, emoji, sticker) {
      const message = messageNow(body, id)
      if (!message || isDraft(message.id)) return
      haptics.tap()
      void body.now().session.toggleReaction(message.id, emoji, sticker)
    },
    onOpenAuthor(id) {
      const message = messageNow(body, id)
      if (message) router.push({ pathname: '/person/[id]', params: { id: message.senderId, from: body.id } })
    },
  } satisfies ChatActions
}
