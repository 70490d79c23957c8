/*
 * Tests which live changes make the list of conversations worth reloading, and what a new message
 * can tell it straight away. Each case of the table starts from the same shown chat, changes a few
 * of its fields and says whether the change matters.
 */
import { expect, it } from 'vitest'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import { type Change, changeCheck, quickPreviewOf } from './list-changes'

/**
 * A direct chat whose last message is mine and not yet read by the other, with two unread ones
 * besides. Cases override just the field they are about.
 */
const shown = {
  id: 'c',
  kind: 'dm',
  preview: 'Hello',
  previewType: 'text',
  previewMine: true,
  previewRead: false,
  unread: 2,
  updatedAt: '2026-05-01T10:00:00.123456+00:00',
} as ConversationRow
/**
 * Written in another form and with fewer digits than `updatedAt`. Cut to the millisecond both are
 * 10:00:00.123, so this counts as the last message shown and not as an older one.
 */
const last = {
  conversation_id: 'c',
  sender_id: 'ann',
  created_at: '2026-05-01 10:00:00.123+00',
  body: 'Hello',
}
/**
 * An hour before the last one, so an edit of it can't show in the list. Its deletion can, as it
 * lowers the count of unread ones: with 2 unread it matters, with 0 it doesn't.
 */
const older = { ...last, created_at: '2026-05-01T09:00:00Z' }
const gone = { deleted_at: '2026-05-01T11:00:00Z', body: '' }

const member = (event: Change['event'], user_id: string): Change => ({
  table: 'conversation_members',
  event,
  row: { conversation_id: 'c', user_id },
})
const message = (event: Change['event'], row: object): Change => ({ table: 'messages', event, row })
/**
 * Has the same title and picture as the row `chat` builds, so a case differs only in what it
 * passes itself.
 */
const group = { kind: 'group', title: 'Lake', avatarUrl: 'a.png', decoration: null } as const
const chat = (row: object): Change => ({
  table: 'conversations',
  event: 'UPDATE',
  row: { conversation_id: 'c', title: 'Lake', avatar_url: 'a.png', ...row },
})

// Null in the third place means that the chat isn't in the list.
it.each<[string, Change, Partial<ConversationRow> | null, boolean]>([
  ['my own place in it', member('UPDATE', 'me'), { kind: 'group' }, true],
  ['somebody joins a group', member('INSERT', 'ann'), { kind: 'group' }, false],
  ['the other one leaves a direct chat', member('DELETE', 'ann'), {}, true],
  ['they read my last message', member('UPDATE', 'ann'), {}, true],
  ['they had read it already', member('UPDATE', 'ann'), { previewRead: true }, false],
  ['a new message', message('INSERT', last), {}, true],
  ['an imported one', message('INSERT', { ...last, imported_from: 'telegram' }), {}, false],
  ['an edit of the last message', message('UPDATE', { ...last, body: 'Hi' }), {}, true],
  ['its reactions or links', message('UPDATE', last), {}, false],
  ['its end', message('UPDATE', { ...last, ...gone }), {}, true],
  ['an edit of an older one', message('UPDATE', { ...older, body: 'Hi' }), {}, false],
  ['an unread one that goes', message('UPDATE', { ...older, ...gone }), {}, true],
  ['a read one that goes', message('UPDATE', { ...older, ...gone }), { unread: 0 }, false],
  ['one that I deleted for myself', { ...message('INSERT', older), table: 'message_hidden' }, {}, true],
  ['an edit in a chat that isn’t listed', message('UPDATE', last), null, false],
  ['a group’s new name', chat({ title: 'Shore' }), group, true],
  ['its new picture', chat({ avatar_url: 'b.png' }), group, true],
  ['its description', chat({ description: 'Cold' }), group, false],
])('%s: %#', (_, change, row, matters) => {
  // Answers for 'c' alone, so a check that asked for the wrong conversation would find nothing.
  const rowOf = (id: string) => (row && id === 'c' ? { ...shown, ...row } : undefined)
  // The check is made from the change first and given the rows later, as the list may have moved
  // on in between.
  expect(changeCheck(change, 'me')(rowOf)).toBe(matters)
})

it('tells the list of a new message at once, but for imported and deleted ones', () => {
  const preview = (event: Change['event'], row: object) =>
    quickPreviewOf(message(event, row), 'me', id => (id === 'ann' ? 'Ann Lee' : undefined))
  // The message names no type and so counts as 'text'. Its time is passed on exactly as it came,
  // not in another form.
  expect(preview('INSERT', last)).toEqual({
    conversationId: 'c',
    mine: false,
    authorName: 'Ann Lee',
    body: 'Hello',
    messageType: 'text',
    createdAt: last.created_at,
  })
  // An edit, a message already deleted and an imported one give no preview.
  expect([
    preview('UPDATE', last),
    preview('INSERT', { ...last, ...gone }),
    preview('INSERT', { ...last, imported_from: 'whatsapp' }),
  ]).toEqual([undefined, undefined, undefined])
})
