/*
 * Pins down which entries the chat header's menu offers and in what order. Each case lays a few
 * fields over one shared input, and the keys that come back are joined with spaces, so a swapped
 * pair fails just like a missing entry.
 */
import { expect, it } from 'vitest'
import { en } from '@/i18n/en'
import { chatMenuItems } from './chat-menu-items'
import type { ChatMenuInput } from './menu-inputs'

const nothing = () => {}
/**
 * All handlers are present here, so an entry that is absent from a case was turned down by its
 * condition; only the last case takes the handlers away. `canPost` and `myRole` are left out and
 * count as unknown.
 */
const all: ChatMenuInput = {
  kind: 'dm',
  saved: false,
  peerId: null,
  hasNote: false,
  mayInfo: false,
  privacy: { protected: true, autoDeleteSeconds: null } as ChatMenuInput['privacy'],
  autoDeleteValue: 'Off',
  translate: { can: false, on: false },
  canCreateTopic: false,
  topicItems: [],
  on: {
    createTopic: nothing,
    autoDelete: nothing,
    protection: nothing,
    translate: nothing,
    postQueue: nothing,
    suggest: nothing,
    rename: nothing,
    note: nothing,
    importHistory: nothing,
    report: nothing,
    block: nothing,
    leave: nothing,
  },
}
const topicItems = [{ key: 'topic-rename', icon: 'pencil-outline', label: '', onPress: nothing }] as const

// The spread is shallow: `on: {}` replaces the whole set of handlers, which empties the menu
// although `peerId` is set. The two channel members differ in `canPost` alone: false brings
// `suggest`, undefined doesn't.
it.each<[string, Partial<ChatMenuInput>, string]>([
  ['a person', { peerId: 'anna' }, 'auto-delete protect rename note import report block'],
  ['one’s own bot', { peerId: 'bot', ownBot: true }, 'auto-delete protect rename note import'],
  ['one’s own chat', { saved: true }, 'auto-delete protect import'],
  ['a group’s member', { kind: 'group', myRole: 'member' }, 'report leave'],
  [
    'a forum’s admin in a topic',
    { kind: 'group', myRole: 'admin', mayInfo: true, canCreateTopic: true, topicItems, canPost: false },
    'topic-create topic-rename auto-delete protect report leave',
  ],
  [
    'a channel’s owner',
    { kind: 'channel', myRole: 'owner', canPost: true, translate: { can: true, on: false } },
    'translate post-queue report',
  ],
  [
    'a channel’s reader',
    { kind: 'channel', myRole: 'member', canPost: false, suggestionsOn: true },
    'suggest report leave',
  ],
  [
    'a channel that doesn’t say who may post',
    { kind: 'channel', myRole: 'member', suggestionsOn: true },
    'report leave',
  ],
  ['whoever can do nothing yet', { peerId: 'anna', on: {} }, ''],
])('offers %s', (_, part, keys) =>
  expect(
    chatMenuItems({ ...all, ...part }, en)
      .map(({ key }) => key)
      .join(' '),
  ).toBe(keys),
)
