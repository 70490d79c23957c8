/*
 * Shows the settings of a group or channel as rows of switches, for one sample conversation at a
 * time. The chosen id goes to useConversation, and the record that comes back decides which rows
 * appear and where each switch stands. A press calls a handler from useConversationActions, which
 * is also given reload; the switches keep no state of their own here.
 */
import { useState } from 'react'

import type { ConversationView } from '@/lib/messenger/records/conversation'
import { useConversation } from '@/ui/conversation/useConversation'
import { useConversationActions } from '@/ui/conversation/useConversationActions'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import panel from './panel.module.css'

export const title = 'Switches of groups and channels'

const chats = ['c-product', 'c-velmo', 'c-almaty']

type Props = { conversation: ConversationView; reload: () => Promise<unknown> }

function Switches({ conversation, reload }: Props) {
  const { on, primary, busy, toggleApproval, link } = useConversationActions(conversation, reload)
  // Without handlers nothing is drawn. The check has to stay below the hook, because React needs
  // hooks to run on each render.
  if (!on) return null
  const { kind, isPublic, adult, topicsOn, inFeed, commentsOff, suggestionsOn, language } = conversation
  // A row shows as loading while busy equals its mark, which is the row's name unless another is
  // passed. An undefined value counts as off.
  const row = (name: string, value: boolean | undefined, change: () => unknown, mark = name) => (
    <ListRow
      key={name}
      title={name}
      loading={busy === mark}
      toggle={{ value: Boolean(value), onChange: () => void change() }}
    />
  )
  // Feed is on unless inFeed is exactly false, and comments is the reverse of commentsOff, so both
  // stand on when the record leaves them undefined. Language goes from en to ru, and from anything
  // else, none included, to en.
  return (
    <ListGroup header={conversation.title} footer={link || 'No link'}>
      {kind === 'group' && row('public', isPublic, on.togglePublic)}
      {row('adult', adult, on.toggleAdult)}
      {kind === 'group' && row('topics', topicsOn, on.toggleTopics)}
      {kind === 'channel' && [
        row('feed', inFeed !== false, on.toggleFeed),
        row('comments', !commentsOff, on.toggleComments),
        row('suggestions', suggestionsOn, on.toggleSuggestions),
      ]}
      {primary && row('approval', primary.needsApproval, toggleApproval)}
      {kind === 'channel' && (
        <ListRow
          title="Language"
          value={language ?? 'None'}
          onPress={() => void on.setLanguage(language === 'en' ? 'ru' : 'en')}
        />
      )}
      <ListRow title="Add a picture" loading={busy === 'avatar'} onPress={() => void on.changeAvatar()} />
    </ListGroup>
  )
}

export default function ConversationSwitches() {
  // The row steps through chats and wraps round: from index 2, (2 + 1) % 3 gives 0. The key makes
  // React mount Switches anew for each id, so no hook state inside it passes from one conversation
  // to the next.
  const [id, choose] = useState(chats[0]!)
  const { conversation, reload } = useConversation(id)
  return (
    <div className={panel.column}>
      <ListGroup>
        <ListRow title="Another one" onPress={() => choose(chats[(chats.indexOf(id) + 1) % chats.length]!)} />
      </ListGroup>
      {conversation && <Switches key={id} conversation={conversation} reload={reload} />}
    </div>
  )
}
