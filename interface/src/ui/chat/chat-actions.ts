import type { UiDictionary } from '@/i18n/dictionary'
import { notice } from '@/lib/dialogs'
import { errorText } from '@/lib/errors/errors'
import { haptics } from '@/lib/haptics'
import { isDraft } from '@/lib/messenger/ids'
import type { Store } from '@/lib/store'
import { openLink, openTag } from '@/router/open-link'
import { router } from '@/router/router'
import type { BubbleProps } from '@/ui/message/bubble-props'
import type { ChatBody } from './chat-body'
import { replyTo } from './writing'

type CallbackName = {
  [Name in keyof BubbleProps]-?: NonNullable<BubbleProps[Name]> extends (...args: never) => unknown
    ? Name
    : never
}[keyof BubbleProps]

type WithId<Callback> = Callback extends (...args: infer Args) => infer Answer
  ? (messageId: string, ...args: Args) => Answer
  : never

/**
 * What can be done with a message, by the name of the bubble's callback. Made once: each looks up the message and what
 * is allowed when it runs, and does nothing when the message has gone.
 */
export type ChatActions = { [Name in CallbackName]?: WithId<NonNullable<BubbleProps[Name]>> }

/** What the actions show over the chat. */
export type Shown = {
  /** A row has the finger: nothing else may follow it. */
  swiping: Store<boolean>
  /** The film or song that plays. */
  player: Store<{ embed: string; page: string } | null>
  /** The message that was not sent and is being looked at. */
  failed: Store<string | null>
}

export function createActions(
  getBody: () => ChatBody,
  { swiping, player, failed }: Shown,
  getText: () => UiDictionary,
) {
  const messageOf = (id: string) =>
    getBody()
      .now()
      .session.messages.find(message => message.id === id)

  function jump(id: string) {
    const body = getBody()
    const row = body.now().rows.find(row => row.id === id)
    const parentId = messageOf(id)?.replyToId
    if (row?.kind !== 'message' || !parentId) return
    if (body.now().rows.some(row => row.id === parentId)) return body.showMessage(parentId)
    haptics.tap()
    const elsewhere =
      body.topicId !== undefined && row.parent && (row.parent.topicId ?? null) !== body.topicId
    if (elsewhere) body.move({ focus: parentId })
    else body.focusLocally(parentId)
  }

  return {
    onJump: jump,
    onLink: (_id, url) => openLink(url),
    onTag: (_id, tag) => openTag(tag),
    onPlayLink: (_id, embed, page) => player.set({ embed, page }),
    onSwipeHold: (_id, held) => swiping.set(held),
    onFailed(id) {
      haptics.tap()
      failed.set(id)
    },
    onSwipeReply(id) {
      const message = messageOf(id)
      if (message) replyTo(getBody(), message)
    },
    async onVotePoll(id, choices) {
      haptics.select()
      try {
        await getBody().now().session.votePoll(id, choices)
      } catch (error) {
        notice(errorText(error, getText().polls.voteFailed))
      }
    },
    onReact(id, emoji, sticker) {
      if (!messageOf(id) || isDraft(id)) return
      haptics.tap()
      void getBody().now().session.toggleReaction(id, emoji, sticker)
    },
    onOpenAuthor(id) {
      const message = messageOf(id)
      if (message)
        router.push({ pathname: '/person/[id]', params: { id: message.senderId, from: getBody().id } })
    },
  } satisfies ChatActions
}
