import { isSavedChat } from '@/lib/messenger/chat-title'
import type { ChatPart } from '@/ui/chat/parts'
import { ReadOnlyBar } from './ReadOnlyBar'
import { SavedTabs } from './SavedTabs'
import { SayHi } from './SayHi'

// What stands around a chat by itself, without anybody having opened it.

export const part: ChatPart = {
  Strip: {
    tabs: {
      when: ({ conversation, layers }) =>
        conversation !== null && isSavedChat(conversation) && !layers.has('search'),
      View: SavedTabs,
    },
  },
  Foot: {
    readOnly: { when: ({ canCompose, view }) => !canCompose && view !== 'topics', View: ReadOnlyBar },
  },
  Bar: {
    sayHi: {
      when: ({ conversation, reply, editing }) => conversation?.kind === 'group' && !reply && !editing,
      View: SayHi,
    },
  },
}
