/*
 * Brings together all that opens over one chat: the menu, the sheet, the quote picker and the
 * picker for forwarding. It also ends a forward begun here when its messages expire or the chat
 * becomes guarded, and it carries out a deletion asked for on another screen.
 */
import { useCallback, useEffect } from 'react'
import { peekDeleteRequest, takeDeleteRequest } from '@/lib/hand-off/delete-request'
import { useStore } from '@/lib/store'
import { useBody } from '@/ui/chat/chat-body'
import { messageNow } from '@/ui/chat/message-now'
import { QuotePicker } from '@/ui/chat/QuotePicker'
import { useCloseWhenGone } from '@/ui/chat/useCloseWhenGone'
import { replyTo } from '@/ui/chat/writing'
import { askDelete } from './deletion'
import { ForwardSheet } from './ForwardSheet'
import { dropForward, forwards } from './forwarding'
import { MessageActions } from './MessageActions'
import { MessageMenu } from './MessageMenu'
import { quotingIn } from './own-rows'

/** What opens over a chat to act on its messages. */
export function Sheets() {
  const body = useBody()
  useDeleteRequest()
  // The list of forwards is shared between views, so only a first one that began in this very body
  // counts here.
  const forwarded = useStore(forwards, ([first]) => (first?.from === body ? first.messages : undefined))
  // What others delete keeps its place here, or the comment would be lost with it.
  useCloseWhenGone(forwarded?.filter(({ expiresAt }) => expiresAt) ?? [], dropForward)
  const guarded = body.use(now => now.guarded)
  useEffect(() => {
    if (guarded && forwarded) dropForward()
  }, [guarded, forwarded])
  // The callback must stay the same between renders: ForwardSheet's effect depends on it and would
  // otherwise register the open picker again each time.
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
  // It only peeks here, as a selector may run many times. The request waits until loading is over
  // and the message is among those loaded; only then does the effect take it.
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
  const message = useStore(quoting)
  const close = () => quoting.set(null)
  useCloseWhenGone([message], close)
  return (
    <QuotePicker
      message={message}
      onClose={close}
      onQuote={(message, fragment) => {
        // The message comes from the picker as an argument, so it is still at hand after the store
        // has been emptied.
        close()
        replyTo(body, message, fragment)
      }}
    />
  )
}
