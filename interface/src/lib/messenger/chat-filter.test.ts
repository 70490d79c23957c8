/*
 * Checks how the list of chats is filtered, counted, titled and laid out, all over one small set
 * of rows. Filtering gives the rows of a tab, folder, archive or search; `buildListRows` then adds
 * archive rows, labels, found channels and message hits around them. Results are compared as ids
 * or keys joined by spaces, so both the choice and the order are checked.
 */
import { expect, it } from 'vitest'
import type { MessageHit } from './areas/messages'
import {
  archiveSummary,
  buildListRows,
  countUnreadByTab,
  countUnreadInFolder,
  filterChats,
  rowsBeforeLabel,
  type ShownTab,
} from './chat-filter'
import { isUntouchedDm, savedChatTitle } from './chat-title'
import type { ConversationRow } from './records/conversation'

const text = {
  chat: { saved: 'Saved', fallbackTitle: 'Chat', peerGone: 'Account deleted' },
  chats: { sectionChats: 'Chats', sectionMessages: 'Messages' },
  channels: { featured: 'To explore', section: 'Channels', groupsSection: 'Groups' },
}
/**
 * By default a direct chat with one unread message and no `peerId`; a test names only what
 * differs.
 */
const row = (id: string, more: Partial<ConversationRow>): ConversationRow => ({
  id,
  kind: 'dm',
  title: id,
  preview: '',
  previewMine: false,
  avatarColor: '',
  muted: false,
  initials: '',
  unread: 1,
  updatedAt: '',
  membersCount: 2,
  pinned: false,
  archived: false,
  ...more,
})
/**
 * One row for each case: a person, one's own chat, a deleted account, a group, a channel and an
 * archived group. The order matters, as the expected ids follow it.
 */
const items = [
  row('ann', { peerId: 'p1', preview: 'See you at the Station', peerKivId: 'ann_lee' }),
  row('own', { unread: 0 }),
  row('gone', { title: '', selfChat: false }),
  row('team', { kind: 'group', unread: 2 }),
  row('news', { kind: 'channel', unread: 4 }),
  row('old', { kind: 'group', archived: true, preview: 'Station', unread: 8 }),
]
/**
 * Takes in chats by kind or by id. `old` is named here but archived, so it shows up neither in the
 * folder nor in its count.
 */
const folder = { kinds: ['channel' as const], conversationIds: ['ann', 'old'] }
const ids = (rows: { id: string }[]) => rows.map(({ id }) => id).join(' ')

// A folder overrules the tab: `news` is shown though the tab is `chats`. A search ignores case and
// the spaces around it.
it.each<[string, Partial<Parameters<typeof filterChats>[0]>, string]>([
  ['all', {}, 'ann own gone team news'],
  ['chats', { shownTab: 'chats' }, 'ann own gone team'],
  ['channels', { shownTab: 'channels' }, 'news'],
  ['the archive', { archive: true }, 'old'],
  ['a folder', { folder, shownTab: 'chats' }, 'ann news'],
  ['a search, which finds archived ones', { query: ' sTATION ' }, 'ann old'],
  ['a sign that nobody wrote, which begins a quote elsewhere', { query: '>' }, ''],
  ['by the person’s id', { query: 'ann_l' }, 'ann'],
  ['by a title that only the list gives', { query: 'deleted' }, 'gone'],
  ['by one’s own chat’s title', { query: 'saved' }, 'own'],
])('shows %s', (_name, filter, expected) => {
  expect(ids(filterChats({ items, query: '', shownTab: 'all', text, ...filter }))).toBe(expected)
})

it('counts what is unread outside the archive', () => {
  // Unread outside the archive: ann 1, gone 1 and team 2 make 4 for chats, news adds 4 for
  // channels. The 8 of `old` is left out.
  expect(countUnreadByTab(items)).toEqual({ all: 8, chats: 4, channels: 4 })
  expect(countUnreadInFolder(items, folder)).toBe(5)
  expect([archiveSummary(items), archiveSummary(items, { kinds: [], conversationIds: [] })]).toEqual([
    { count: 1, unread: 8 },
    { count: 0, unread: 0 },
  ])
})

// Without `selfChat`, a direct chat that has no `peerId` counts as one's own. With `selfChat:
// false` the missing peer means a deleted account, even if a title is stored.
it.each<[Partial<ConversationRow>, string]>([
  [{ selfChat: true, peerId: 'me' }, 'Saved'],
  [{}, 'Saved'],
  [{ selfChat: false }, 'Account deleted'],
  [{ selfChat: false, peerId: 'p', title: '' }, 'Chat'],
  [{ kind: 'group' }, 'x'],
])('calls a chat with %j "%s"', (more, title) => {
  expect(savedChatTitle(row('x', more), { saved: 'Saved', fallback: 'Chat', gone: 'Account deleted' })).toBe(
    title,
  )
})

it('knows a direct chat in which nobody has written', () => {
  // It takes a known peer and neither a preview nor a preview type: an image without words is a
  // message too.
  const untouched = [
    { peerId: 'p' },
    {},
    { peerId: 'p', previewType: 'image' },
    { peerId: 'p', preview: 'Hi' },
  ]
  expect(untouched.map(more => isUntouchedDm(row('x', more)))).toEqual([true, false, false, false])
})

const channel = (id: string, kind = 'channel') => ({ id, kind }) as never
const hit = (id: string, conversationId: string, kind?: string) =>
  ({ id, conversationId, kind }) as MessageHit
/**
 * The list shows `ann` alone, while `items` still holds all chats. That difference decides what
 * may be offered or found besides.
 */
const build = (more: Partial<Parameters<typeof buildListRows>[0]>) =>
  buildListRows({
    items,
    filtered: items.slice(0, 1),
    query: '',
    text,
    shownTab: 'all',
    aloneHere: false,
    found: [],
    hits: [],
    featured: [channel('news'), channel('art')],
    ...more,
  })
const keys = (more: Parameters<typeof build>[0]) =>
  build(more)
    .map(({ key }) => key)
    .join(' ')

it('puts the archive above the chats and offers channels below them', () => {
  expect(keys({ archived: { count: 1, unread: 8 } })).toBe('archive ann')
  expect(keys({ archive: true, archived: { count: 1, unread: 8 } })).toBe('archive-back ann')
  // `news` is already among the chats, so only `art` is offered.
  expect(keys({ aloneHere: true })).toBe('ann label-featured ft-art')
  expect(keys({ shownTab: 'channels', folder })).toBe('ann')
  // Once `news` is left out nothing remains to offer, and the label goes too.
  expect(keys({ shownTab: 'channels', featured: [channel('news')] })).toBe('ann')
})

it('sorts what a search finds into sections of the shown tab', () => {
  const search = {
    query: 'a',
    found: [channel('ann'), channel('club', 'group'), channel('art')],
    hits: [hit('1', 'news'), hit('2', 'team'), hit('3', 'elsewhere', 'channel')],
  }
  const found = (shownTab: ShownTab) => keys({ ...search, shownTab })
  const chats = 'label-chats ann label-channels ch-art label-groups ch-club'
  // The tab narrows only the message hits: 1 and 3 lie in channels, 2 in a group.
  expect(found('all')).toBe(`${chats} label-messages hit-1 hit-2 hit-3`)
  expect(found('channels')).toBe(`${chats} label-messages hit-1 hit-3`)
  expect(found('chats')).toBe(`${chats} label-messages hit-2`)
  // With no chats listed, `ann` appears among the found channels. The folder takes channels, so
  // the hit in `team` drops out.
  expect(keys({ ...search, folder, filtered: [] })).toBe(
    'label-channels ch-ann ch-art label-groups ch-club label-messages hit-1 hit-3',
  )
  // These are the last rows of their sections. `label-chats` adds none, as it comes first.
  expect([...rowsBeforeLabel(build(search))]).toEqual(['ann', 'ch-art', 'ch-club'])
})
