import { useStore } from '@/lib/store'
import { useBody } from '@/ui/chat/chat-body'
import { QuotePicker } from '@/ui/chat/QuotePicker'
import { replyTo } from '@/ui/chat/writing'
import { MessageActions } from './MessageActions'
import { MessageMenu } from './MessageMenu'
import { quotingIn } from './own-rows'

/** What opens over a chat to act on its messages. */
export const Sheets = () => (
  <>
    <MessageMenu />
    <MessageActions />
    <Quoting />
  </>
)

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
