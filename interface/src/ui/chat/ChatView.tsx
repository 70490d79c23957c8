import { useState } from 'react'
import { useAuth } from '@/providers/auth/auth'
import { useTypeAhead } from '@/ui/kit/lazy-view'
import { ComingRows } from '@/ui/kit/Skeleton'
import { ComingScreen } from '@/ui/shell/ComingScreen'
import { ChatViewBody } from './ChatViewBody'
import type { ChatPlace, ChatViewProps } from './chat-props'

/** One conversation, as a screen or in a pane beside the list. Another account, chat or topic is another view. */
export function ChatView(props: ChatViewProps) {
  const account = useAuth().profile?.id
  useTypeAhead(!account)
  // What is begun in a chat that is nobody's yet, as a menu or a recording, would go once its person arrives.
  if (!account) return props.embedded ? <ComingRows /> : <ComingScreen />
  const key = [account, props.id].join('|')
  if (props.embedded) return <Pane key={key} {...props} />
  return <ChatViewBody key={[key, props.topic || '-'].join('|')} {...props} />
}

/** In a pane the chat goes from place to place by itself, each time as a fresh view. */
function Pane({ onMoved, ...props }: ChatViewProps) {
  const [place, setPlace] = useState<ChatPlace>({ topic: props.topic, focus: props.focus })
  const move = (next: ChatPlace) => {
    setPlace(next)
    onMoved?.(next)
  }
  const { topic, focus } = place
  return (
    <ChatViewBody
      key={[topic ?? '-', focus ?? '-'].join('|')}
      {...props}
      topic={topic}
      focus={focus}
      onPlace={move}
    />
  )
}
