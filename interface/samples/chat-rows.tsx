/*
 * Shows chat rows that cover the awkward cases: long titles, large unread counts, empty previews,
 * missing names and right-to-left text. The chat helper fills in a complete row and each sample
 * overrides what it needs. Row actions are written to a log line, and a switch turns on selecting,
 * where picks are kept in a list of ids. Below the rows come a skeleton and a search hit.
 */
import { useState } from 'react'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import { ChatRow, ChatSkeleton } from '@/ui/chat-list/ChatRow'
import { HitRow } from '@/ui/chat-list/HitRow'
import { ListHeader } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import css from './panel.module.css'

export const title = 'Chats in a list'

const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString()

/**
 * Counts the rows made so far; each call to chat takes the next number, so the order of the
 * samples decides their ids, colours and times.
 */
let ids = 0
/**
 * The id is evaluated first and raises the counter, so the colour and time below it see the next
 * value. Anna gets sample-0, the second colour and a time 250 minutes back; the fourth row wraps
 * round to the first colour. An empty title gives empty initials. The overrides come last and win.
 */
const chat = (title: string, preview: string, more: Partial<ConversationRow> = {}): ConversationRow => ({
  id: `sample-${ids++}`,
  kind: 'dm',
  peerId: 'somebody',
  title,
  preview,
  initials: title.slice(0, 1),
  avatarColor: ['#1B6EF3', '#12B0A0', '#E0603C', '#8A5CF6'][ids % 4]!,
  muted: false,
  unread: 0,
  updatedAt: minutesAgo(ids * 250),
  membersCount: 2,
  previewMine: false,
  pinned: false,
  archived: false,
  ...more,
})

const LONG = 'Alexandra-Maximiliana Konstantinopolskaya-Vereshchagina, MD PhD'
const WORDS = 'The **long** way round takes an hour and a half, so we had better leave before it gets dark'

/**
 * Built once when the module loads, so ids stay the same between renders and picks keep matching
 * their rows.
 */
const chats = [
  chat('Anna', 'See you at seven', {
    peerLastSeenAt: minutesAgo(1),
    unread: 1,
    pinned: true,
    decoration: 'comet',
  }),
  chat('Team', WORDS, { kind: 'group', previewAuthor: 'Boris', unread: 150, muted: true }),
  chat(LONG, WORDS, { unread: 150, muted: true, pinned: true, previewMine: true, previewRead: true }),
  chat('Helper', 'Ask me', { peerIsBot: true, previewMine: true }),
  chat('News', '', { kind: 'channel', previewType: 'image', decoration: 'crown' }),
  chat('Family', 'Lake', { kind: 'group', previewType: 'video', previewMine: true }),
  chat('Moon', '', { kind: 'group', previewType: 'system', preview: '', previewAuthor: 'Mia' }),
  chat('', '', { peerId: undefined, selfChat: true }),
  chat('', 'Bye', { peerId: undefined, selfChat: false }),
  chat('سارة', 'أراك غدًا في المكتبة', { unread: 3 }),
]

export default function ChatRows() {
  const [log, setLog] = useState('nothing yet')
  const [picking, setPicking] = useState(false)
  // Not cleared when selecting is switched off: rows then get undefined for picked instead of
  // false, and the earlier picks return when it is switched on again.
  const [picked, setPicked] = useState<readonly string[]>([])
  const say = (what: string) => (id: string) => setLog(`${what} ${id}`)
  // Toggles: an id already in the list is taken out, a new one goes to the end.
  const pick = (id: string) =>
    setPicked(ids => (ids.includes(id) ? ids.filter(other => other !== id) : [...ids, id]))
  return (
    <div className={css.column}>
      <p>Last: {log}. Press, hold, right-click or swipe to the left.</p>
      <ListRow title="Selecting" toggle={{ value: picking, onChange: setPicking }} />
      <div>
        {chats.map(item => (
          <ChatRow
            key={item.id}
            item={item}
            active={item.title === 'Helper'}
            picked={picking ? picked.includes(item.id) : undefined}
            onOpen={say('opened')}
            onPeek={say('peeked at')}
            onRemove={say('removed')}
            onPick={pick}
          />
        ))}
        <ChatSkeleton />
        <ListHeader band>Found</ListHeader>
        <HitRow
          query="dark"
          hit={{
            id: 'hit',
            conversationId: 'none',
            conversationTitle: 'Hiking',
            initials: 'H',
            color: '#12B0A0',
            kind: 'group',
            body: WORDS,
            createdAt: minutesAgo(3000),
            mine: false,
            authorName: 'Boris',
          }}
          onOpen={({ id }) => say('found')(id)}
        />
      </div>
    </div>
  )
}
