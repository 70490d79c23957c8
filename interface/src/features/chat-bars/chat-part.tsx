/*
 * Declares what a chat shows around itself in its strip, foot and bar. Each entry pairs a `when`
 * test on the chat's state with the view to draw, and the views fetch what else they need from the
 * chat body.
 */
import { useI18n } from '@/i18n/i18n'
import { useComposerInsets } from '@/lib/layout'
import { isSavedChat } from '@/lib/messenger/chat-title'
import type { ConversationView } from '@/lib/messenger/records/conversation'
import { isFrozen } from '@/lib/messenger/rights'
import { ClosedBar } from '@/ui/chat/ClosedBar'
import { useBody } from '@/ui/chat/chat-body'
import { chatPart } from '@/ui/chat/parts'
import type { IconName } from '@/ui/kit/glyphs'
import { SavedTabs } from './SavedTabs'
import { SayHi } from './SayHi'

// What stands around a chat by itself, without anybody having opened it.

function useWhyClosed(conversation: ConversationView | null): [IconName, string] {
  const { channels, chat, dbErrors, topics } = useI18n().text
  // Asked before the kind, so a frozen channel says that nobody can post rather than that it is
  // read-only. The topic text at the end is left for whatever matched nothing above.
  if (isFrozen(conversation)) return ['lock-closed-outline', dbErrors.cannot_post]
  if (conversation?.kind === 'channel') return ['megaphone-outline', channels.readOnly]
  if (conversation?.kind === 'dm') return ['person-outline', chat.peerGone]
  return ['lock-closed-outline', topics.closedBar]
}

function ReadOnly() {
  const body = useBody()
  const [icon, words] = useWhyClosed(body.use(({ conversation }) => conversation))
  const { barPad, composerEdge } = useComposerInsets(body.embedded)
  return <ClosedBar icon={icon} words={words} pad={barPad} edge={composerEdge} />
}

export const part = chatPart({
  Strip: {
    tabs: {
      // The tabs give way while the search layer is open.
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
