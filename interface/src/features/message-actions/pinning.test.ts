/*
 * Checks the line that `pinnedLine` makes of a pinned message, with the English dictionary.
 */
import { expect, it } from 'vitest'
import { en } from '@/i18n/en'
import { locationBody } from '@/lib/location'
import { pinnedLine } from './pinning'

// A caption goes before the name of the medium, an unknown sticker loses just its emoji, and an
// empty text becomes '…'.
it.each([
  ['text', '**At seven**\nBring a coat', 'At seven'],
  ['text', locationBody({ lat: 43.2, lng: 76.9 }), '📍 Location'],
  ['text', 'Let’s play! https://app.velmo.example/g/ttt?id=3b0fb436-bf11', 'Tic-tac-toe — game'],
  ['sticker', 'velmi-cloud/like', '👍 Sticker'],
  ['sticker', 'u/unknown.webp', 'Sticker'],
  ['image', '', 'Photo'],
  ['image', 'The sea', 'The sea'],
  ['audio', '', en.chats.previewVoice],
  ['text', '', '…'],
])('says in a line what is pinned: %s %s', (type, body, line) => {
  expect(pinnedLine({ type, body }, en)).toBe(line)
})
