import { useComposerInsets } from '@/lib/layout'
import { isSavedChat } from '@/lib/messenger/chat-title'
import { useBody } from '@/ui/chat/chat-body'
import { chatPart } from '@/ui/chat/parts'
import { ReadOnlyBar } from './ReadOnlyBar'
import { SavedTabs } from './SavedTabs'
import { SayHi } from './SayHi'

// What stands around a chat by itself, without anybody having opened it.

function ReadOnly() {
  const body = useBody()
  const kind = body.use(({ conversation }) => conversation?.kind)
  const { barPad, composerEdge } = useComposerInsets(body.embedded)
  return <ReadOnlyBar kind={kind} pad={barPad} edge={composerEdge} />
}

export const part = chatPart({
  Strip: {
    tabs: {
      when: ({ conversation, layers }) =>
        conversation !== null && isSavedChat(conversation) && !layers.has('search'),
      View: SavedTabs,
    },
  },
  Foot: {
    readOnly: { when: ({ canCompose, view }) => !canCompose && view !== 'topics', View: ReadOnly },
  },
  Bar: {
    sayHi: {
      when: ({ conversation, reply, editing }) => conversation?.kind === 'group' && !reply && !editing,
      View: SayHi,
    },
  },
})
