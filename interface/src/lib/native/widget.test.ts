/*
 * Checks which chats reach the home screen widget, in what order, and how odd colours, initials,
 * counts and dates are repaired.
 */
import { expect, it } from 'vitest'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import { widgetPayload } from './widget'

/**
 * The day comes from the length of the id, so a longer id is a newer chat: 'dd' is January 2.
 */
const row = (id: string, more: Partial<ConversationRow> = {}) =>
  ({
    id,
    kind: 'group',
    title: id,
    initials: id,
    avatarColor: '#1b6',
    unread: 1,
    updatedAt: `2026-01-0${id.length}T00:00:00Z`,
    preview: 'Hello',
    ...more,
  }) as ConversationRow
const words = { saved: 'Saved', fallback: 'Chat', gone: 'Gone' }
const input = (items: ConversationRow[]) => ({ items, total: 7, totalLabel: '7 new', words })

it('shows the newest four chats between people, and none behind a lock', () => {
  // 'cccccc' would be the newest but is a channel. 'ffff' has an unreadable time and sorts last,
  // which leaves 'a' in fifth place, just cut off.
  const items = [
    row('a'),
    row('bbbbb', { avatarColor: 'red', initials: '🦊🐼🐻', unread: -1 }),
    row('cccccc', { kind: 'channel' }),
    row('dd'),
    row('eee', { initials: ' ', title: 'ёлка' }),
    row('ffff', { updatedAt: 'never' }),
    row('gggg'),
  ]
  const { chats } = widgetPayload(input(items), false)
  expect(chats.map(({ id }) => id)).toEqual(['bbbbb', 'gggg', 'eee', 'dd'])
  expect(chats[0]).toMatchObject({ color: '#2B4EFF', initials: '🦊🐼', unread: 0 })
  expect(chats[2]).toMatchObject({ color: '#11BB66', initials: 'Ё' })
  // With a lock the total stays and only the chats go.
  expect(widgetPayload(input(items), true)).toEqual({
    total: 7,
    totalLabel: '7 new',
    title: 'Velmo',
    chats: [],
  })
})
