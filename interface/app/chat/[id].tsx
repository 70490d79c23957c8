/*
 * Turns the route's parameters into one `chat` object, shared by `useReturnToPane` and `ChatView`.
 */
import { textOf } from '@/router/params'
import { useParams } from '@/router/router'
import { ChatView } from '@/ui/chat/ChatView'
import { useReturnToPane } from '@/ui/chat/useReturnToPane'
import '../chat-parts'

export default function Chat() {
  const params = useParams()
  // An absent or empty parameter becomes undefined, so the view sees it as not given.
  const given = (name: string) => textOf(params[name]) || undefined
  const chat = {
    id: textOf(params.id),
    topic: given('topic'),
    focus: given('focus'),
    share: given('share'),
    openComments: given('comments'),
  }
  useReturnToPane(chat)
  return <ChatView {...chat} />
}
