import type { ChatViewProps } from './chat-props'
import { PlainChat } from './PlainChat'

/** One conversation, as a screen or in a pane beside the list. */
export const ChatView = ({ id, covered, onClose }: ChatViewProps) => (
  <PlainChat key={id} id={id} covered={covered} onClose={onClose} />
)
