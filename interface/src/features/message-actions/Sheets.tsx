import { useCallback, useEffect } from 'react'
import { peekDeleteRequest, takeDeleteRequest } from '@/lib/hand-off/delete-request'
import { useStore } from '@/lib/store'
import { useBody } from '@/ui/chat/chat-body'
import { messageNow } from '@/ui/chat/message-now'
import { QuotePicker } from '@/ui/chat/QuotePicker'
import { replyTo } from '@/ui/chat/writing'
import { askDelete } from './deletion'
import { ForwardSheet } from './ForwardSheet'
import { MessageActions } from './MessageActions'
import { MessageMenu } from './MessageMenu'
import { quotingIn } from './own-rows'

/** What opens over a chat to act on its messages. */
export function Sheets() {
  const body = useBody()
  useDeleteRequest()
  return (
    <>
      <MessageMenu />
      <MessageActions />
      <Quoting />
      <ForwardSheet onOpen={useCallback((close: () => void) => body.open('forward', close), [body])} />
    </>
  )
}

/** Another screen has shown the message and sent the person here to delete it. */
function useDeleteRequest() {
  const body = useBody()
  const asked = body.use(({ session }) => {
    const id = session.loading ? null : peekDeleteRequest(body.id)
    return id !== null && session.messages.some(message => message.id === id)
  })
  useEffect(() => {
    const id = asked && takeDeleteRequest(body.id)
    const message = id && messageNow(body, id)
    if (message) askDelete(body, [message])
  }, [body, asked])
}

function Quoting() {
  const body = useBody()
  const quoting = quotingIn(body)
  return (
    <QuotePicker
      message={useStore(quoting)}
      onClose={() => quoting.set(null)}
      onQuote={(message, fragment) => {
        quoting.set(null)
        replyTo(body, message, fragment)
      }}
    />
  )
}
