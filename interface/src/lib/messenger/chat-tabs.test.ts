/*
 * Pins which tab is shown and which is highlighted, given the stored choice, the hidden tabs, the
 * folders and whether there are channels. A choice that can't be met falls back to 'all'.
 */
import { expect, it } from 'vitest'
import { folderKey, hiddenTabs, tabsOf } from './chat-tabs'

const work = { id: 'w', title: 'Work', position: 0, kinds: [], conversationIds: ['c'] }
/**
 * Each case overrides only what it is about.
 */
const base = { chosen: 'all', hidden: [], folders: [], channels: true } as const

// With a folder the two results part: the tab stays 'all' while the folder's key is highlighted.
it.each([
  ['a folder that is there', { chosen: folderKey('w'), folders: [work] }, 'all', 'folder:w', true],
  ['a folder that has not loaded yet', { chosen: folderKey('w'), folders: null }, 'all', 'all', true],
  ['channels', { chosen: 'channels' }, 'channels', 'channels', true],
  ['channels before the first one', { chosen: 'channels', channels: false }, 'all', 'all', false],
  ['a tab that was taken away', { chosen: 'chats', hidden: ['chats'] }, 'all', 'all', true],
  ['all, with folders but no channels', { channels: false, folders: [work] }, 'all', 'all', true],
] as const)('shows %s', (_, change, shownTab, highlighted, strip) => {
  expect(tabsOf({ ...base, ...change })).toMatchObject({ shownTab, highlighted, strip })
})

it('offers a tab again only while there are channels', () => {
  const hidden = ['chats'] as const
  expect(tabsOf({ ...base, hidden })).toMatchObject({ tabs: ['all', 'channels'], missing: ['chats'] })
  expect(tabsOf({ ...base, hidden, channels: false })).toMatchObject({ tabs: ['all'], missing: [] })
})

it('remembers as hidden only what can be hidden', () => {
  // The cast lets 'all' past the types. It is dropped, and the rest comes back with 'chats' first,
  // whatever order was set.
  hiddenTabs.set(['channels', 'all', 'chats'] as never)
  expect(hiddenTabs.get()).toEqual(['chats', 'channels'])
})
