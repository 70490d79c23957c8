import { type ComponentType, Suspense, use } from 'react'
import type { ChatViewProps } from './chat-props'

type View = ComponentType<ChatViewProps>

let loading: Promise<View> | undefined

const load = () => {
  loading ??= import('./ChatView').then(({ ChatView }) => ChatView)
  return loading
}

/** Before a chat that didn't load is tried once more. */
export async function loadChatAgain() {
  const before = loading
  await before?.catch(() => {
    if (loading === before) loading = undefined
  })
}

function Loaded(props: ChatViewProps) {
  const View = use(load())
  return <View {...props} />
}

/** The chat for panes: its large module loads when the first one opens. */
export const ChatView = (props: ChatViewProps) => (
  <Suspense>
    <Loaded {...props} />
  </Suspense>
)
