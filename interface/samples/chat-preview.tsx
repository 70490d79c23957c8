/*
 * Lists the conversations that the messenger provider holds and opens a preview of the one
 * pressed, so it shows real rows and not samples.
 */
import { useState } from 'react'
import { PreviewMessages } from '@/features/chat-preview/entry'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import { useConversations } from '@/providers/messenger/chat-list/chat-list'
import { ChatPreview } from '@/ui/chat-list/ChatPreview'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import css from './panel.module.css'

export const title = 'A look into a chat'

export default function ChatPreviews() {
  const { items } = useConversations()
  // Keeps the row as it was when pressed; null means no preview. Opening the chat from the preview
  // merely closes it, as onClose does.
  const [chat, look] = useState<ConversationRow | null>(null)
  const close = () => look(null)
  return (
    <div className={css.column}>
      <ListGroup>
        {items.map(each => (
          <ListRow key={each.id} title={each.title} onPress={() => look(each)} />
        ))}
      </ListGroup>
      <ChatPreview chat={chat} Messages={PreviewMessages} onClose={close} onOpen={close} />
    </div>
  )
}
