/*
 * Ties comments into the chat: the action that opens them, the rule for when it is offered, the
 * row that turns them on or off for a post, and the opening that happens by itself when a chat was
 * entered for them. Both ways to the screen hand over the post beforehand if it is at hand, so it
 * can be shown without being fetched first.
 */
import { useEffect, useRef } from 'react'
import { attempt } from '@/lib/attempt'
import { rememberPost } from '@/lib/feed/post-hand-off'
import { isDraft } from '@/lib/messenger/ids'
import type { MessageView } from '@/lib/messenger/records/message'
import { router } from '@/router/router'
import { type ChatBody, useBody } from '@/ui/chat/chat-body'
import { messageNow } from '@/ui/chat/message-now'
import { chatPart } from '@/ui/chat/parts'

const toScreen = (body: ChatBody, id: string) =>
  router.push({ pathname: '/comments/[id]', params: { id, conv: body.id } })

function openComments(body: ChatBody, post: MessageView) {
  const { onOpenComments } = body.pane()
  // Beside the list the pane may show the comments itself. Otherwise the post is remembered before
  // the route changes, as the new screen gets only ids.
  if (body.embedded && onOpenComments) return onOpenComments(post)
  rememberPost(post)
  toScreen(body, post.id)
}

async function setComments(body: ChatBody, { id, commentsOff }: MessageView) {
  const { comments, common } = body.text()
  const words = { title: comments.toggleFailed, otherwise: common.retry }
  // The current setting is turned round, and messages are reloaded only if the server took it.
  if (await attempt(() => body.api().setPostComments(id, !commentsOff), words))
    body.now().session.reloadMessages()
}

/** Whoever came for the comments of a post sees them at once, over its channel. */
function OpenAtOnce() {
  const body = useBody()
  // Opens once per mount. Without it, coming back to the chat could push the screen again.
  const opened = useRef(false)
  const wanted = body.use(({ openComments: id, session, view }) => {
    const isThere = session.messages.some(message => message.id === id)
    // Waits until the post is among the messages or loading is over, so that it can be handed
    // over. A post that never turns up is still opened, by its id alone.
    return id && !body.embedded && (isThere || view !== 'loading') ? id : null
  })
  useEffect(() => {
    if (!wanted || opened.current) return
    opened.current = true
    const post = messageNow(body, wanted)
    if (post) rememberPost(post)
    toScreen(body, wanted)
  }, [body, wanted])
  return null
}

export const part = chatPart({
  actions: body => ({
    onComments(id) {
      const post = messageNow(body, id)
      if (post) openComments(body, post)
    },
  }),
  allowed: {
    onComments: ({ message }, { conversation }) =>
      conversation?.kind === 'channel' &&
      !conversation.commentsOff &&
      !message.commentsOff &&
      !message.system &&
      !isDraft(message.id),
  },
  messageRows: (_, body) => {
    const { conversation } = body.now()
    // Only an explicit false withholds the row; an undefined canPost counts as allowed.
    const offers = conversation?.kind === 'channel' && conversation.canPost !== false
    return offers ? { onToggleComments: post => void setComments(body, post) } : {}
  },
  Over: OpenAtOnce,
})
