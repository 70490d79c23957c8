import { useEffect, useEffectEvent } from 'react'
import type { MessageView } from '@/lib/messenger/records/message'
import { useBody } from './chat-body'
import { latestOf } from './message-now'

/** What is open about messages closes once they are deleted or their time is over: nothing of them stays in sight. */
export function useCloseWhenGone(messages: readonly (MessageView | null | undefined)[], close: () => void) {
  const body = useBody()
  const gone = body.use(({ session }) => {
    const asked = messages.filter(message => message !== null && message !== undefined)
    return asked.length > 0 && !session.loading && !asked.some(message => latestOf(body, message))
  })
  const closeNow = useEffectEvent(close)
  useEffect(() => {
    if (gone) closeNow()
  }, [gone])
}
