import { useEffect, useRef } from 'react'
import { notice } from '@/lib/dialogs'
import { disarmShare, shareArmed, takeShared } from '@/lib/hand-off/shared'
import { isFrozen } from '@/lib/messenger/rights'
import { router } from '@/router/router'
import { type ChatBody, useBody } from '@/ui/chat/chat-body'
import { deliver } from './deliver'

/** What was shared stays where it is, for another chat. */
function refuse(body: ChatBody) {
  const { share, topics, dbErrors } = body.text()
  disarmShare()
  const { conversation } = body.now()
  const why = conversation?.kind === 'channel' ? share.readOnly : topics.closedBar
  notice(share.failed, isFrozen(conversation) ? dbErrors.cannot_post : why)
  router.replace({ pathname: '/share', params: { again: '1' } })
}

function takeIn(body: ChatBody, token: string) {
  const { view, canCompose } = body.now()
  // A group's list of topics has no place for it.
  if (view === 'topics')
    router.replace({ pathname: '/chat/[id]', params: { id: body.id, topic: 'general', share: token } })
  else if (canCompose) void deliver(body, takeShared(token))
  else refuse(body)
}

/** Takes what was shared into this chat, once for each token that its screen is given. */
export function Intake() {
  const body = useBody()
  const { token, ready } = body.use(({ share, conversation, session }) => ({
    token: share,
    ready: conversation !== null || !session.loading,
  }))
  const handled = useRef<string>(undefined)
  useEffect(() => {
    if (!token || !ready || token === handled.current || !shareArmed(token)) return
    handled.current = token
    takeIn(body, token)
  }, [body, token, ready])
  return null
}
