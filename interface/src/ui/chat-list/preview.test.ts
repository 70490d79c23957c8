/*
 * Runs `previewOf` against the English texts, one table row per case. A row gives the fields that
 * differ from `base` and the line expected from them; author and words are joined into one string,
 * so a missing author shows as a missing prefix.
 */
import { expect, it } from 'vitest'
import { en } from '@/i18n/en'
import { config } from '@/lib/config'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import { STEMS } from '@/lib/reactions/objectionable-stems'
import { previewOf } from './preview'

/**
 * Takes a word from the list itself: the leading Latin letters of the first stem that starts with
 * at least four of them.
 */
const word = /^[a-z]{4,}/.exec(STEMS.find(stem => /^[a-z]{4,}/.test(stem))!)![0]
const base = { kind: 'dm', peerId: 'ann', preview: '', previewMine: false } as ConversationRow

it.each<[string, Partial<ConversationRow>, string]>([
  ['marked text', { preview: '**Hi** ||secret||' }, 'Hi ▒▒▒'],
  ['my words in a group', { kind: 'group', preview: 'Hi', previewMine: true }, 'You: Hi'],
  ['my words to a person', { preview: 'Hi', previewMine: true }, 'Hi'],
  ['words in a group', { kind: 'group', preview: 'Hi', previewAuthor: 'Ann' }, 'Ann: Hi'],
  ['a photo in a group', { kind: 'group', previewType: 'image', previewAuthor: 'Ann' }, 'Photo'],
  ['a photo with words', { previewType: 'image', preview: 'Sea' }, 'Photo · Sea'],
  ['an unknown sticker', { previewType: 'sticker', preview: 'u/1' }, 'Sticker'],
  ['a place', { preview: `📍 https://${config.webHost}/l/43.238900,76.889700` }, '📍 Location'],
  ['a score', { preview: `Beat me! ${config.appHost}/g/pong?s=12` }, 'Heart Pong: 12'],
  ['a game', { preview: `Up for it? https://${config.appHost}/g/chess?id=ab12cd` }, 'Chess — game'],
  ['who joined', { previewType: 'system', preview: 'x', previewAuthor: 'Ann' }, 'Ann joined the group'],
  ['a screenshot', { previewType: 'system', preview: '📸' }, '📸 Screenshot'],
  ['a word that is masked', { preview: `What ${word}` }, 'What •••'],
  ['my own', { preview: `What ${word}`, previewMine: true }, `What ${word}`],
  ['nothing yet', {}, en.chats.noMessages],
  ['nothing saved yet', { peerId: undefined, selfChat: true }, en.chat.savedCopy],
])('names the last message: %s', (_, row, words) => {
  // The case wins over `base`, also with undefined, which is how the last one takes `peerId` away.
  const preview = previewOf({ ...base, ...row }, en)
  expect([preview.author, preview.words].filter(Boolean).join(': ')).toBe(words)
})
